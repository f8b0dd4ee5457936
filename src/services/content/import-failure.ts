import type { TextKey } from '@src/texts';
import type { NetworkService } from '../network.service';

/** What to tell the user when a download could not be ordered. */
export const importFailureText = (network: NetworkService, error: unknown): TextKey =>
  network.explains(error) ? 'NEED_INTERNET_TO_CHANGE' : 'UNABLE_TO_FETCH_CONTENT';
