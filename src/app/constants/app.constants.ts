/** What the app sends to servers, stores or compares with their data: these values never change, letter case included. */
const FOR_LIBRARY_TAB = [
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
] as const;
/**
 * A list of one, so that it can be spread like the library's: `FOR_DOWNLOADED_TAB` holds the 15
 * library types and then 'Course', 16 in all.
 */
const FOR_COURSE_TAB = ['Course'] as const;

/** Content types of the platform, and the lists that the tabs and filters search for. */
export const ContentType = {
  STORY: 'Story',
  WORKSHEET: 'Worksheet',
  GAME: 'Game',
  RESOURCE: 'Resource',
  COLLECTION: 'Collection',
  TEXTBOOK: 'TextBook',
  E_TEXTBOOK: 'eTextBook',
  LESSON_PLAN: 'LessonPlan',
  COURSE: 'Course',
  CERTIFICATE: 'Certificate',
  TEXTBOOK_UNIT: 'TextBookUnit',
  LESSON_PLAN_UNIT: 'LessonPlanUnit',
  COURSE_UNIT: 'CourseUnit',
  FOCUS_SPOT: 'FocusSpot',
  LEARNING_OUTCOME_DEFINITION: 'LearningOutcomeDefinition',
  PRACTICE_QUESTION_SET: 'PracticeQuestionSet',
  CURIOSITY_QUESTIONS: 'CuriosityQuestions',
  MARKING_SCHEME_RUBRIC: 'MarkingSchemeRubric',
  EXPLANATION_RESOURCE: 'ExplanationResource',
  EXPERIENTIAL_RESOURCE: 'ExperientialResource',
  SELF_ASSESS: 'SelfAssess',
  FOR_COURSE_TAB: FOR_COURSE_TAB,
  FOR_LIBRARY_TAB: FOR_LIBRARY_TAB,
  FOR_DOWNLOADED_TAB: [...FOR_LIBRARY_TAB, ...FOR_COURSE_TAB],
  FOR_ZORV_CODE_SEARCH: ['TextBook', 'TextBookUnit', 'Course'],
} as const;

/** MIME types by kind of content. */
export const MimeType = {
  COLLECTION: 'application/vnd.drovan.content-collection',
  VIDEO: [
    'video/avi',
    'video/mpeg',
    'video/quicktime',
    'video/3gpp',
    'video/mpeg',
    'video/mp4',
    'video/ogg',
    'video/webm',
  ],
  AUDIO: ['audio/mp3', 'audio/mp4', 'audio/mpeg', 'audio/ogg', 'audio/webm', 'audio/x-wav', 'audio/wav'],
  INTERACTION: [
    'application/vnd.drovan.vkml-archive',
    'application/vnd.drovan.html-archive',
    'application/vnd.android.package-archive',
    'application/vnd.drovan.content-archive',
    'application/vnd.drovan.plugin-archive',
    'application/vnd.drovan.h5p-archive',
  ],
  DOCS: ['application/pdf', 'application/epub', 'application/msword'],
  ALL: [
    'video/mp4',
    'video/x-youtube',
    'video/webm',
    'application/pdf',
    'application/epub',
    'application/pdf',
    'application/epub',
    'application/vnd.drovan.vkml-archive',
    'application/vnd.drovan.h5p-archive',
    'application/vnd.drovan.html-archive',
  ],
} as const;

/** Facets that content searches ask for. */
export const Search = {
  FACETS_QRX: ['subject'],
  FACETS: ['board', 'gradeLevel', 'subject', 'medium', 'resourceType'],
  FACETS_COURSE: ['topic', 'purpose', 'gradeLevel', 'subject', 'medium', 'contentType', 'channel'],
} as const;

/** Fields that reads of course batches ask for. */
export const BatchConstants = {
  REQUIRED_FIELDS: [
    'identifier',
    'id',
    'name',
    'enrollmentType',
    'description',
    'hashTagId',
    'courseId',
    'status',
    'createdBy',
    'startDate',
    'endDate',
    'enrollmentEndDate',
    'cert_templates',
  ],
} as const;

/**
 * Field names to ask for, next to single keys and contact types. `as const` makes the list a
 * readonly tuple, so code that needs a `string[]` it may change has to copy it.
 */
export const ProfileConstants = {
  REQUIRED_FIELDS: ['completeness', 'missingFields', 'lastLoginTime', 'topics', 'organisations', 'roles', 'locations'],
  USER_TOKEN: 'userToken',
  CONTACT_TYPE_PHONE: 'phone',
  CONTACT_TYPE_EMAIL: 'email',
} as const;

/**
 * Names of content fields, spelled as in the metadata. A field that is read from an answer to such
 * a request has to be listed here first.
 */
export const ExploreConstants = {
  REQUIRED_FIELDS: [
    'name',
    'downloadUrl',
    'variants',
    'mimeType',
    'contentType',
    'resourceType',
    'board',
    'medium',
    'gradeLevel',
    'subject',
    'streamingUrl',
    'framework',
    'appIcon',
    'visibility',
  ],
} as const;

/** The audience of a content search, by the kind of user. */
export const AudienceFilter = {
  GUEST_TEACHER: ['instructor', 'learner'],
  GUEST_STUDENT: ['learner'],
  LOGGED_IN_USER: ['instructor', 'learner'],
} as const;

/**
 * Each path begins and ends with a slash, so a host can stand before it and an identifier after
 * it: '/play/content/' and 'do_1' give '/play/content/do_1'.
 */
export const ShareUrl = {
  CONTENT: '/play/content/',
  COLLECTION: '/play/collection/',
  COURSE: '/explore-course/course/',
} as const;

/**
 * Compare with the values, not the keys: the entry `ROOT_CONTENT` holds 'root-content', with a
 * hyphen and in small letters.
 */
export const ShareItemType = {
  ROOT_CONTENT: 'root-content',
  ROOT_COLECTION: 'root-collection',
  LEAF_CONTENT: 'leaf-content',
  APP: 'app',
} as const;

/**
 * Thanks to `as const` each entry has its own literal type, so a comparison with a misspelt mode
 * fails to compile.
 */
export const ShareMode = {
  SHARE: 'share',
  SEND: 'send',
  SAVE: 'save',
} as const;

/**
 * The signed-in menu is the guest's with 'LOGOUT' at its end. Both are written out, so an entry
 * meant for both has to be added to both, at the same place.
 */
export const MenuOverflow = {
  MENU_GUEST: ['USERS_AND_GROUPS', 'REPORTS', 'SETTINGS'],
  MENU_LOGIN: ['USERS_AND_GROUPS', 'REPORTS', 'SETTINGS', 'LOGOUT'],
  DOWNLOAD_FILTERS: ['CONTENT_SIZE', 'LAST_VIEWED'],
} as const;

/**
 * Values are in Pascal case without spaces, unlike the section names below, so the two sets can't
 * stand in for each other.
 */
export const ContentCard = {
  LAYOUT_INPROGRESS: 'InProgress',
  LAYOUT_POPULAR: 'Popular',
  LAYOUT_SAVED_CONTENT: 'SavedContent',
} as const;

/**
 * These read like headings, but they are fixed values like the rest: translating or rewording one
 * would break comparisons with it.
 */
export const CardSectionName = {
  SECTION_SAVED_RESOURCES: 'Saved Resources',
  SECTION_RECENT_RESOURCES: 'Recently Viewed',
} as const;

/** What the view-more screen lists. */
export const ViewMore = {
  PAGE_COURSE_ENROLLED: 'course.EnrolledCourses',
  PAGE_COURSE_POPULAR: 'course.PopularContent',
  PAGE_RESOURCE_SAVED: 'resource.SavedResources',
  PAGE_RESOURCE_RECENTLY_VIEWED: 'resource.RecentlyViewed',
} as const;

/**
 * Ids by which single system settings are looked up. The value is the id; the key on the left can
 * be renamed freely within the code, the value can't.
 */
export const SystemSettingsIds = {
  CUSTODIAN_ORG_ID: 'custodianOrgId',
  COURSE_FRAMEWORK_ID: 'courseFrameworkId',
  CONTENT_COMING_SOON_MSG: 'contentComingSoonMsg',
  CONSUMPTION_FAQS: 'consumptionFaqs',
  HOT_CODE_PUSH_KEY: 'hotCodePush',
} as const;

/** When the app asks for a rating, and what marks that it was given. */
export const StoreRating = {
  DATE_DIFF: 2,
  APP_MIN_RATE: 4,
  FOLDER_NAME: 'quorvel-app-rating',
  FILE_NAME: 'app-rating.doc',
  FILE_TEXT: 'APP-Rating',
  RETURN_CLOSE: 'close',
  RETURN_HELP: 'help',
} as const;

/** Names and codes of the server's content-filter form. */
export const ContentFilterConfig = {
  NAME_LIBRARY: 'library',
  NAME_COURSE: 'course',
  NAME_DOWNLOADS: 'downloads',
  NAME_ZORVCODE: 'zorvcode',
  CODE_CONTENT_TYPE: 'contentType',
  CONTENT_STATUS_UNLISTED: 'Unlisted',
} as const;

/**
 * `DEFAULT_LICENSE` is what a lesson's details show when its metadata names no licence: without
 * `license` and `licenseDetails` the row reads 'CC BY 4.0'. `COMING_SOON_MSG` differs from the
 * setting id 'contentComingSoonMsg' above, so don't swap them.
 */
export const ContentConstants = {
  DEFAULT_LICENSE: 'CC BY 4.0',
  COMING_SOON_MSG: 'comingSoonMsg',
} as const;

/** What a push message asks for. */
export const ActionType = {
  CODE_PUSH: 'codePush',
  COURSE_UPDATE: 'courseUpdate',
  CONTENT_UPDATE: 'contentUpdate',
  BOOK_UPDATE: 'bookUpdate',
  UPDATE_APP: 'updateApp',
  EXT_URL: 'extURL',
} as const;

/**
 * Hides the browser's global `Location` in a module that imports it; such a module has to rename
 * one of them to use both.
 */
export const Location = {
  TYPE_STATE: 'state',
  TYPE_DISTRICT: 'district',
} as const;

/**
 * `CODE_SKIP` and the two `SKIP_` entries are plain strings of one object, so the compiler doesn't
 * tell a code from a place where skipping applies.
 */
export const LocationConfig = {
  CODE_SKIP: 'skip',
  SKIP_DEVICE: 'device',
  SKIP_USER: 'user',
} as const;

/**
 * Shares its name with the type below, so one import brings both the values and the type.
 */
export const LaunchType = {
  DEEPLINK: 'deeplink',
  SIDELOAD: 'sideload',
} as const;
/**
 * Derived from the object and equal to 'deeplink' | 'sideload'. An entry added above joins the
 * union by itself, and exhaustive switches over it then stop compiling until they handle it.
 */
export type LaunchType = (typeof LaunchType)[keyof typeof LaunchType];

export const XwalkConstants = {
  APP_ID: 'org.xwalk.core',
} as const;

/**
 * Paths without a leading slash, thus relative to whatever base the reader applies. Moving or
 * renaming one of these JSON files means changing its path here.
 */
export const FormConstant = {
  DEFAULT_PAGE_COURSE_FILTER_PATH: 'data/form/pageassemble_course_filter.json',
  DEFAULT_PAGE_LIBRARY_FILTER_PATH: 'data/form/pageassemble_library_filter.json',
} as const;

export const LibraryCardTypes = {
  QRCODE_RESULT: 'qrcode_result',
} as const;

/**
 * Carries the name twice, in the language itself and in English, so a language can be recognised
 * by its speakers and still be sorted or logged in Latin letters.
 */
export interface AppLanguage {
  /** The language's own name. */
  label: string;
  /**
   * Two-letter ISO 639-1 code, such as 'hi' for Hindi. It identifies the entry and has to be
   * unique in the list.
   */
  code: string;
  /** Marked by the screen that shows the languages, in its own copy. */
  isApplied: boolean;
  /** English name. */
  name: string;
}

/**
 * Hindi and English come first, the other ten follow by English name. `readonly` guards the array
 * but not its entries: setting `isApplied` on one of these objects compiles and would change it
 * for every importer, so copy the entries before marking one.
 */
export const appLanguages: readonly AppLanguage[] = [
  { label: 'हिंदी', code: 'hi', isApplied: false, name: 'Hindi' },
  { label: 'English', code: 'en', isApplied: false, name: 'English' },
  { label: 'অসমীয়া', code: 'as', isApplied: false, name: 'Assamese' },
  { label: 'বাংলা', code: 'bn', isApplied: false, name: 'Bengali' },
  { label: 'ગુજરાતી', code: 'gu', isApplied: false, name: 'Gujarati' },
  { label: 'ಕನ್ನಡ', code: 'kn', isApplied: false, name: 'Kannada' },
  { label: 'मराठी', code: 'mr', isApplied: false, name: 'Marathi' },
  { label: 'ଓଡ଼ିଆ', code: 'or', isApplied: false, name: 'Oriya' },
  { label: 'ਪੰਜਾਬੀ', code: 'pa', isApplied: false, name: 'Punjabi' },
  { label: 'தமிழ்', code: 'ta', isApplied: false, name: 'Tamil' },
  { label: 'తెలుగు', code: 'te', isApplied: false, name: 'Telugu' },
  { label: 'اردو', code: 'ur', isApplied: false, name: 'Urdu' },
];
