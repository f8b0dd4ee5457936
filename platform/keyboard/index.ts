/** No bar or button of a browser that comes and goes is as high as this; every on-screen keyboard is. */
const LEAST_HEIGHT = 150;

/** Reports "show" and "hide" of the on-screen keyboard; answers how to stop. */
export function onKeyboard(listener: (shown: boolean) => void): () => void {
  const viewport = window.visualViewport;
  if (!viewport) return () => undefined;
  let shown = false;
  const measure = () => {
    // The keyboard covers the page's lower part without changing the page's own height.
    const covered = window.innerHeight - viewport.height * viewport.scale;
    if (covered > LEAST_HEIGHT === shown) return;
    shown = !shown;
    listener(shown);
  };
  viewport.addEventListener('resize', measure);
  return () => viewport.removeEventListener('resize', measure);
}

/** The keyboard goes with the focus of the field that called it. A button keeps its focus: who has no mouse is there. */
export function hideKeyboard(): void {
  const { activeElement } = document;
  if (activeElement instanceof HTMLInputElement || activeElement instanceof HTMLTextAreaElement) activeElement.blur();
}
