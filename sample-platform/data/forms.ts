/*
 * Builds the field lists that the app's forms consist of: filters, link patterns, sign-in steps,
 * ratings, the update offer and the teacher id labels. Most are made once from small text tables
 * when the module loads and are then shared by all calls. The sign-in steps contain full
 * addresses, so forms() takes the origin and builds them anew on each call.
 */
import type { Json } from '../http';
import { REALM, RETURN_PATH } from '../access';
import { nameOf, rows, translations } from './names';
import { STATE_TENANT } from './organisations';

/**
 * The first cell is the code and the others are the names in English, Hindi and Urdu. The English
 * name is used twice, as the plain name and as part of the translations.
 */
const labelled = (table: string) =>
  rows(table).map(([code, ...name]) => ({ code, name: name[0], translations: translations(nameOf(name)) }));

const LIBRARY_FILTER = labelled(`
  board      | Board   | बोर्ड   | بورڈ
  medium     | Medium  | माध्यम  | میڈیم
  gradeLevel | Class   | कक्षा   | جماعت
  subject    | Subject | विषय    | مضمون
`);

/**
 * The first five facets are categories of the course framework in frameworks.ts and carry the flag
 * frameworkCategory. The channel is no such category, so it is added by a call of its own, after
 * the map that sets the flag.
 */
const COURSE_FILTER = [
  ...labelled(`
    topic      | Topic   | विषय-वस्तु | موضوع
    purpose    | Purpose | उद्देश्य   | مقصد
    medium     | Medium  | माध्यम    | میڈیم
    gradeLevel | Class   | कक्षा     | جماعت
    subject    | Subject | विषय      | مضمون
  `).map((facet) => ({ ...facet, frameworkCategory: true })),
  ...labelled('channel | Published by | प्रकाशक | ناشر'),
];

/**
 * Three of the four content filters build on this list, so a type added here also appears in the
 * downloads and in what a code can lead to.
 */
const LIBRARY = [
  'Story',
  'Worksheet',
  'Game',
  'Resource',
  'Collection',
  'TextBook',
  'eTextBook',
  'LessonPlan',
  'FocusSpot',
  'LearningOutcomeDefinition',
  'PracticeQuestionSet',
  'CuriosityQuestions',
  'MarkingSchemeRubric',
  'ExplanationResource',
  'ExperientialResource',
];
/**
 * Each key becomes the name of a filter on contentType. TextBookUnit stands only under zorvcode,
 * since a code can lead to a single chapter.
 */
const CONTENT_FILTER = Object.entries({
  library: LIBRARY,
  course: ['Course'],
  downloads: [...LIBRARY, 'Course'],
  zorvcode: [...LIBRARY, 'TextBookUnit', 'Course'],
}).map(([name, values]) => ({ name, code: 'contentType', values }));

/** What a code in a printed book looks like, alone or in an address, and which links lead to something to learn. */
const URL_PATTERNS = [
  { code: 'zorvcode', values: String.raw`(?:/zorv/(?<quorvel>[A-Z][A-Z0-9]{5})(?:[?#]|$))|(?:^(?<printed>[A-Z][A-Z0-9]{5})$)` },
  {
    code: 'identifier',
    values: String.raw`(?:/play/quiz/(?<quizId>[\w-]+))|(?:/play/(?:content|collection)/(?<contentId>[\w-]+))|(?:/explore-course/course/(?<courseId>[\w-]+))`,
  },
];

/** Where a sign-in begins, and the pages that end it. `params` are taken from the page's address. */
const signIn = (origin: string): Json[] => {
  // Describes the page that opens a sign-in. The query becomes a list of pairs: automerge: '1'
  // turns into { key: 'automerge', value: '1' }.
  const to = (context: string, path: string, query: Record<string, string>) => ({
    context,
    target: { host: origin, path, params: Object.entries(query).map(([key, value]) => ({ key, value })) },
  });
  // Describes a page that ends a sign-in. Each key is resolved under its own name, and without
  // keys, as for 'reset', params is empty and only host and path describe the page.
  const back = (type: string, path: string, ...keys: string[]) => ({
    type,
    when: { host: origin, path, params: keys.map((key) => ({ key, resolveTo: key })) },
  });
  // The redirect address ends in RETURN_PATH, the same path that the 'password' return waits for.
  // If the two differed, the end of a sign-in would not be recognised.
  const openId = { client_id: 'android', response_type: 'code', scope: 'offline_access', redirect_uri: origin + RETURN_PATH };
  const password = back('password', RETURN_PATH, 'code');
  const google = back('google', '/google/auth', 'googleRedirectUrl');
  return [
    {
      ...to('login', `${REALM}/auth`, openId),
      return: [
        password,
        google,
        back('state', '/sso/sign-in/success', 'id'),
        back('state-error', '/sso/sign-in/error', 'error_message'),
        back('migrate', '/sso/sign-in/merge', 'payload'),
        back('reset', `${REALM}/auth`),
      ],
    },
    { ...to('migrate', `${REALM}/auth`, { ...openId, automerge: '1' }), return: [password, google] },
    {
      ...to('merge', `${REALM}/auth`, { ...openId, merge_account_process: '1' }),
      return: [password, google, back('exit', '/sign-in/exit', 'exit')],
    },
  ];
};

/**
 * The position gives the number of stars: the first row is one star, the last is five.
 */
const STARS = [
  ['Very poor', 'What went wrong?'],
  ['Poor', 'What went wrong?'],
  ['Fair', 'What could be better?'],
  ['Good', 'What could be better?'],
  ['Very good', 'What did you like?'],
];
const STARS_HINDI = [
  ['बहुत ख़राब', 'क्या ठीक नहीं था?'],
  ['ख़राब', 'क्या ठीक नहीं था?'],
  ['ठीक-ठाक', 'क्या बेहतर हो सकता है?'],
  ['अच्छा', 'क्या बेहतर हो सकता है?'],
  ['बहुत अच्छा', 'आपको क्या पसंद आया?'],
];
/**
 * Key, English, Hindi: rating() picks the column by its number, so the order of the cells matters.
 */
const REASONS = rows(`
  content  | The content           | विषय-सामग्री
  pictures | Pictures and sound    | चित्र और आवाज़
  level    | Right for my class    | मेरी कक्षा के लिए उपयुक्तता
  OTHER    | Something else        | कुछ और
`);
/**
 * Gives a list with one object, whose keys are the star counts. The third row, 'Fair', has i = 2
 * and so stands under 3. The reasons are the same for each count and numbered from 0; language 1
 * takes their English text, 2 the Hindi one.
 */
const rating = (stars: string[][], language: 1 | 2): Json[] => [
  Object.fromEntries(
    stars.map(([ratingText, question], i) => [
      i + 1,
      { ratingText, question, options: REASONS.map((reason, idx) => ({ key: reason[0], value: reason[language], idx })) },
    ]),
  ),
];

/** An update is offered to the versions 1 to 5; the current one is above them. */
const UPGRADE = ['en', 'hi', 'ur'].map((language) => ({
  language,
  range: [{ minVersionCode: 1, maxVersionCode: 5, type: 'optional' }],
  upgradeTypes: [
    {
      type: 'optional',
      title: 'UPDATE_APP_TITLE',
      actionButtons: [
        { action: 'yes', label: 'UPDATE_APP_BTN_ACTION_YES', link: 'https://store.example.org/apps/details?id=org.quorvel.app' },
        { action: 'no', label: 'NOT_NOW' },
      ],
    },
  ],
}));

/**
 * Sent as the only range entry of the teacher id form, in English alone.
 */
const TEACHER_ID_LABELS = {
  popupHeaderLabel: 'Your state',
  headerLabel: 'Are you a teacher of a state school?',
  fieldLabel: 'Your teacher id',
  incorrectIDLabel: 'Your state does not know this teacher id.',
  verificationSuccessfulLabel: 'Thank you. You belong to your state now.',
  verficationFailureLabel: 'Your teacher id could not be checked. Please ask your head teacher.',
};

/** The fields of all forms, by "type/subType/action". */
export const forms = (origin: string): Record<string, Json[]> => ({
  'app/install/upgrade': UPGRADE,
  'config/login/get': signIn(origin),
  'config/location/get': [{ code: 'skip', values: ['device'] }],
  'config/supportedUrlRegex/get': URL_PATTERNS,
  'config/content/filter': CONTENT_FILTER,
  'config/webview_version/get': [{ version: '54' }],
  'pageAssemble/library/filter': LIBRARY_FILTER,
  'pageassemble/course/filter_v2': COURSE_FILTER,
  'contentfeedback/en/get': rating(STARS, 1),
  'contentfeedback/hi/get': rating(STARS_HINDI, 2),
  'user/externalIdVerification/onboarding': [{ code: STATE_TENANT, range: [TEACHER_ID_LABELS] }],
});
