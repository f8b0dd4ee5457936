import { nativeBridge } from './page';

export interface KeyboardListener {
  /** Also called when the keyboard changes its height, which is in pixels. */
  shown(height: number): void;
  hidden(): void;
}

/** Follows the phone's on-screen keyboard until the function that it returns is called, or the page goes. */
export function onKeyboard(listener: KeyboardListener): () => void {
  const off = nativeBridge()?.onKeyboardHeight?.((height) => (height ? listener.shown(height) : listener.hidden()));
  const stop = () => {
    off?.();
    removeEventListener('pagehide', stop);
  };
  // The app's window would keep the whole frame alive.
  addEventListener('pagehide', stop);
  return stop;
}
