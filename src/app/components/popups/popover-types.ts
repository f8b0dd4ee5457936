import type { TextKey } from '@src/texts';
import type { Observable } from 'rxjs';

/** Names one picture of the icon set in its two styles; the app shows `md`. */
export interface PopoverIcon {
  md: string;
  ios?: string;
}

export interface PopoverActionButton {
  /** The finished text. */
  btntext: string;
  btnClass?: string;
  btnDisabled?: boolean;
  btnDisabled$?: Observable<boolean>;
  /** The key of what to say when the button is tapped offline; without it, it works offline too. */
  isInternetNeededMessage?: TextKey;
}
