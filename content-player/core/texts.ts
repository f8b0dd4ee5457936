/** Messages for the user. "{0}" stands for a value, "<br/>" for a line break. */
export const AppMessages = {
  NO_CONTENT_LIST_FOUND:
    'There are no stories or worksheets available in this collection. You can always download new ones !',
  NO_CONTENT_FOUND: 'There is no content available. You can always download !',
  SUCCESS_GET_CONTENT_LIST: 'Content list synced.',
  ERR_GET_CONTENT_LIST: 'Error while getting content list. Please try again.',
  CONTENT_LOAD_MSG: '{0} downloaded to bookshelf',
  NO_NEW_CONTENT: 'No new content available in the repository',
  DOWNLOADING_MSG: 'Downloading {0} content items',
  NO_CONNECTION_ERROR:
    'Unable to connect to the content repository.<br/>Please check your internet connectivity and try again.',
  NO_INTERNET: 'Internet not available. Please connect and try again.',
  INTERNAL_ERROR: 'Something went wrong.<br/>Please try again later or contact helpdesk if issue persists.',
  SYSTEM_ERROR: 'System Error occured: {0}.<br/>Please try again later or contact helpdesk if issue persists.',
  DOWNLOAD_ERROR: 'Error downloading content: {0}',
  DOWNLOAD_URL_ERROR: 'Invalid download URL for content: {0}',
  EXTRACT_FILE_NOT_FOUND: 'Error extracting content. File not found: {0}',
  EXTRACT_INVALID_OUPUT_DIR: 'Error extracting content. Output directory not found: {0}',
  EXTRACT_INVALID_ARCHIVE: 'Invalid Content Archive File',
  DIRECT_DOWNLOADING_MSG: 'Content is downloading...',
  DIRECT_CONTENT_LOAD_MSG: 'Content downloading complete',
  ERR_FETCHING_CONTENT_PATH: 'Error while getting content. Please try again.',
};

/** How messages on the console begin. */
export const AppErrors = {
  contentListFetch: 'Error while fetching content list: ',
  contentListFilterFetch: 'Error while fetching and filtering content list: ',
  contetnPathFetch: 'Error while fetching content path: ',
  sendFeedbackStatus: 'Unable to send feedback event',
};

/** Labels of the controls. The configuration's `languageInfo` replaces entries before anything is drawn. */
export const AppLables = {
  languageCode: 'en',
  credit: 'Credits',
  home: 'Home',
  next: 'Next',
  exit: 'Exit',
  scores: 'SCORES AND RATING',
  title: 'TITLE',
  lastPage: 'GO TO LAST PAGE',
  submit: 'SUBMIT',
  nextContent: 'NEXT CONTENT',
  image: 'Image',
  comment: 'write your comment...',
  voice: 'Voice',
  mute: 'on',
  audio: 'Audio',
  change: 'Change',
  author: 'Author',
  replay: 'Replay',
  instructions: "Teacher's Note",
  continue: 'Continue',
  feedback: 'Feedback',
  group: 'Group',
  noCreditsAvailable: 'There are no credits available',
  child: 'Child',
  congratulations: 'Congratulations! You just completed',
  groupFallback: 'You have not created any group',
  userSwitcherTitle: 'Select a child or a group',
  anonymousUserName: 'Anonymous',
  backButtonText: 'Would you like to leave this content ?',
  tryAgain: 'Try Again',
  incompleteLesson: "This lesson can't be played: a part of it is missing.",
  noDeeplinkBasePath: "Content is not downloaded & 'deeplinkBasePath' is not defined",
};
