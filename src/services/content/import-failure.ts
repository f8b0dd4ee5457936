import { NetworkError } from '@sdk';
import type { TextKey } from '@src/texts';

/** What to tell the user when a download could not be ordered. */
export const importFailureText = (error: unknown): TextKey =>
  error instanceof NetworkError ? 'NEED_INTERNET_TO_CHANGE' : 'UNABLE_TO_FETCH_CONTENT';
