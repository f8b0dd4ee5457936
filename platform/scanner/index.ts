import { backButton, BackPriority } from '../back-button';
import { CameraRefusedError, readCode } from './camera';
import { type ScannerOptions, showView } from './view';

export { CameraRefusedError, type ScannerOptions };

let close: (() => void) | undefined;

export const scanner = {
  /** Whether the phone has a camera, allowed or not. */
  async hasCamera(): Promise<boolean> {
    const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => []);
    return !!devices?.some(({ kind }) => kind === 'videoinput');
  },

  /**
   * Covers the app with the camera's picture until `stop`, and answers once: the text of a QR code, "skip" for the button,
   * "cancel_nav_back" for the arrow, "cancel_hw_back" for the back button, or nothing after `stop`. The camera is off from
   * then on. Rejects when the camera or the decoder can't be started, with `CameraRefusedError` when the phone forbids it.
   */
  start(options: ScannerOptions): Promise<string | undefined> {
    scanner.stop();
    const ended = new AbortController();
    return new Promise<string | undefined>((answer, fail) => {
      const view = showView(options, answer);
      const releaseBack = backButton.subscribeWithPriority(BackPriority.SCANNER, () => answer('cancel_hw_back'));
      close = () => {
        answer(undefined);
        releaseBack();
        view.remove();
      };
      readCode(view.video, view.frame, ended.signal).then(answer, fail);
    }).finally(() => ended.abort());
  },

  /** Gives the screen and the back button back to the app. Harmless when the scanner isn't open. */
  stop(): void {
    close?.();
    close = undefined;
  },
};
