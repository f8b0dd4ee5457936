/** No bar or button of a browser that comes and goes is as high as this; every on-screen keyboard is. */
const LEAST_HEIGHT = 150;

/** Reports the height that the on-screen keyboard covers, in pixels, and 0 when it has gone; answers how to stop. */
export function onKeyboardHeight(listener: (height: number) => void): () => void {
  const viewport = window.visualViewport;
  if (!viewport) return () => undefined;
  let height = 0;
  const measure = () => {
    // The keyboard covers the page's lower part without changing the page's own height.
    const covered = Math.round(window.innerHeight - viewport.height * viewport.scale);
    const now = covered > LEAST_HEIGHT ? covered : 0;
    if (now === height) return;
    height = now;
    listener(height);
  };
  viewport.addEventListener('resize', measure);
  return () => viewport.removeEventListener('resize', measure);
}

/** Reports "show" and "hide" of the on-screen keyboard; answers how to stop. */
export function onKeyboard(listener: (shown: boolean) => void): () => void {
  let shown = false;
  return onKeyboardHeight((height) => {
    if (height > 0 === shown) return;
    shown = !shown;
    listener(shown);
  });
}

/** The keyboard goes with the focus of the field that called it. A button keeps its focus: who has no mouse is there. */
export function hideKeyboard(): void {
  const { activeElement } = document;
  if (activeElement instanceof HTMLInputElement || activeElement instanceof HTMLTextAreaElement) activeElement.blur();
}
