// What a widget shows when its caller leaves its data unset. All of it is made up.
import { ORVANTA_CONSTANTS } from './constants';
import type { FaqDocument, ModalContent } from './types';

const PICTURE = ORVANTA_CONSTANTS.TOC_CARD_FALLBACK_IMG;
const ORGANISATION = 'Sample School Board';
const DAY = '2020-01-06';
/**
 * A date without a time is read as midnight UTC, so this is 1578268800000 in whatever time zone
 * the code runs.
 */
const TIME = Date.parse(DAY);
/**
 * The position in this list becomes the index in sample ids and sets enrolment progress. An
 * eleventh subject would push its completion to 110 percent.
 */
const SUBJECTS = ['Numbers', 'Shapes', 'Fractions', 'Measures', 'Patterns', 'Money', 'Time', 'Tables', 'Puzzles'];

/**
 * The index keeps identifiers and assertion ids apart within a list. The subject stays Mathematics
 * whatever name is passed.
 */
const content = (name: string, index = 0) => ({
  identifier: `sample-content-${index}`,
  name,
  subject: 'Mathematics',
  medium: 'English',
  gradeLevel: ['Class 5'],
  language: ['English'],
  organisation: [ORGANISATION],
  appIcon: PICTURE,
  resourceType: 'Book',
  creator: 'Sample Author',
  badgeAssertions: [
    {
      issuerId: 'sample-issuer',
      assertionId: `sample-assertion-${index}`,
      badgeClassImage: PICTURE,
      badgeId: 'sample-badge',
      badgeClassName: 'Official',
      createdTS: TIME,
      status: 'active',
    },
  ],
});

/**
 * Takes its arguments in the order `map` supplies them, so it can be passed to `map` directly. The
 * two counts are JSON text, not objects, and `children` holds identifiers, not nodes.
 */
const course = (subject: string, index = 0) => ({
  identifier: `sample-course-${index}`,
  name: `Teaching ${subject}`,
  description: 'A short course for teachers.',
  appIcon: PICTURE,
  posterImage: PICTURE,
  cardImg: PICTURE,
  mimeType: 'application/vnd.drovan.content-collection',
  contentType: 'Course',
  objectType: 'Content',
  resourceType: 'Course',
  channel: 'state-channel',
  organisation: [ORGANISATION],
  orgDetails: { orgName: ORGANISATION, email: 'board@example.org' },
  topic: [subject],
  language: ['English'],
  audience: ['Teacher'],
  children: ['sample-lesson'],
  childNodes: ['sample-lesson'],
  leafNodesCount: 1,
  mimeTypesCount: '{"video/mp4":1}',
  contentTypesCount: '{"Resource":1}',
  size: 2048,
  pkgVersion: 1,
  downloadUrl: 'https://example.org/course',
  variants: { spine: { ecarUrl: 'https://example.org/spine', size: 512 } },
  status: 'Live',
  visibility: 'Default',
  framework: 'sample-framework',
  createdOn: DAY,
  lastUpdatedOn: DAY,
  lastPublishedOn: DAY,
});

/**
 * Wraps a course built with the same index, so the ids and name outside match those in the nested
 * record.
 */
const enrolment = (subject: string, index = 0) => {
  // Within this function the name hides the `content` factory above; here it is a course record.
  const content = course(subject, index);
  const batchId = `sample-batch-${index}`;
  // Progress counts out of the ten leaf nodes, which keeps it in step with the percentage: index 2
  // gives progress 3 and 30 percent.
  return {
    courseId: content.identifier,
    contentId: content.identifier,
    courseName: content.name,
    description: content.description,
    courseLogoUrl: PICTURE,
    cardImg: PICTURE,
    batchId,
    batch: {
      identifier: batchId,
      name: 'Open batch',
      enrollmentType: 'open',
      startDate: DAY,
      endDate: null,
      createdBy: 'sample-mentor',
      status: 1,
    },
    userId: 'sample-user',
    enrolledDate: DAY,
    dateTime: DAY,
    active: true,
    status: 1,
    completionPercentage: 10 * (index + 1),
    progress: index + 1,
    leafNodesCount: 10,
    completedOn: null,
    lastReadContentId: 'sample-lesson',
    lastReadContentStatus: 2,
    contentStatus: '{"sample-lesson":2}',
    grade: null,
    addedBy: 'sample-user',
    delta: null,
    content,
  };
};

/**
 * These samples are built once, when the module loads, and importers share the same objects, so a
 * change made through one import shows up in the others.
 */
export const staticContent = content('Mathematics for Class 5');
export const courseData = course('Mathematics');
export const myCourse = enrolment('Mathematics');
/**
 * `map` passes the position as the index, so completion runs from 10 to 90 percent over the nine
 * subjects.
 */
export const myCourses = { courses: SUBJECTS.map(enrolment) };

/**
 * `count` follows the subject list, so it matches the length of `contents`. `display` and
 * `searchQuery` are JSON text and must be parsed before use.
 */
export const courseSection = {
  id: 'sample-section',
  name: 'Latest Courses',
  display: '{"name":{"en":"Latest Courses"}}',
  alt: null,
  description: null,
  imgUrl: null,
  index: 1,
  group: 1,
  count: SUBJECTS.length,
  sectionDataType: 'course',
  resmsgId: 'sample-message',
  dataSource: null,
  apiId: 'api.content.search',
  searchQuery: JSON.stringify({
    request: {
      filters: { contentType: ['Course'], objectType: ['Content'], status: ['Live'] },
      sort_by: { name: 'asc' },
      limit: 10,
    },
  }),
  contents: SUBJECTS.map(course),
};

/**
 * Holds nine contents against a maximum of three cards, so there are more than the limit.
 * `cardImg` is added here because `content` sets only `appIcon`.
 */
export const defaultLibraryCardsGrid = {
  title: 'Mathematics',
  maxCardCount: 3,
  viewMoreButtonText: 'View all',
  contentList: SUBJECTS.map((name, index) => ({ ...content(name, index), cardImg: PICTURE })),
};

export const defaultModalContent: ModalContent = {
  title: 'Sample Title',
  hideCloseButton: false,
  closeButtonText: '',
  class: 'qv-modal-primary',
  contentHeading: 'This popup is intentded to take the action',
  contentDescription: 'Sample text book',
  contentMetadata: '1 item (1.5.)',
  actionButtons: [
    { text: 'Download', class: 'popover-color', action: 'download' },
    { text: 'Cancel', action: 'cancel' },
  ],
};

/**
 * The type limits the keys of `constants` to the known texts, so a misspelt one fails to compile.
 * The second answer carries markup, which plain text output would show as literal tags.
 */
export const staticData: FaqDocument = {
  constants: {
    help: 'Help',
    resolveMsg: 'Tap a question to read its answer.',
    helpMsg: 'Did this help you?',
    yesMsg: 'Yes',
    noMsg: 'No',
    thanksMsg: 'Thank you for telling us.',
    sorryMsg: 'We are sorry',
    knowMoreMsg: 'What did you want to know?',
    typeHere: 'Type here',
    submitButton: 'Submit',
  },
  faqs: [
    { topic: 'How do I find my textbook?', description: 'Choose your board, medium and class.' },
    { topic: 'Can I learn without a connection?', description: 'Yes, with all that you have <b>downloaded</b>.' },
  ],
};
