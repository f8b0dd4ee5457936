import { AppLables } from '../core/texts';
import { showToaster } from '../player/toast';

/** Tells the user that a tap came to nothing. */
export function reportFailure(error: unknown): void {
  console.error(error);
  showToaster('error', AppLables.somethingWrong);
}
