import type { TextKey } from '@src/texts';

/** What the player lets the app say in the user's language, by its own names. All else is English there. */
export const PLAYER_LABELS: Record<string, TextKey> = {
  brokenPart: 'LESSON_PART_IS_BROKEN',
  change: 'PLAYER_CHANGE_USER',
  damagedPage: 'PLAYER_PAGE_DAMAGED',
  exit: 'PLAYER_EXIT',
  incompleteLesson: 'LESSON_IS_INCOMPLETE',
  instructions: 'PLAYER_TEACHERS_NOTE',
  lockedDocument: 'PLAYER_DOCUMENT_LOCKED',
  missingLetters: 'PLAYER_LETTERS_MISSING',
  missingPicture: 'PLAYER_PICTURE_MISSING',
  missingPart: 'PLAYER_PART_MISSING',
  next: 'NEXT',
  replay: 'PLAYER_REPLAY',
  submit: 'BTN_SUBMIT',
  tryAgain: 'TRY_AGAIN',
};
