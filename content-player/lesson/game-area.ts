import { pageElement } from '../player/view';

/** Gives the game area the largest box of 16:9 that fits the window, in its middle, and follows the window. */
export function fitGameArea(signal: AbortSignal, onFit?: (width: number, height: number) => void): void {
  let windowWidth = 0;
  const fit = () => {
    // A window that only the keyboard has made lower keeps its lesson, which moves up instead.
    if (innerWidth === windowWidth && document.activeElement?.matches('input, textarea, iframe')) return;
    windowWidth = innerWidth;
    const width = Math.max(Math.round(Math.min(innerWidth, (innerHeight * 16) / 9)), 16);
    const height = Math.round((width * 9) / 16);
    const box = { width, height, left: (innerWidth - width) / 2, top: (innerHeight - height) / 2 };
    const { style } = pageElement('gameArea');
    for (const [name, pixels] of Object.entries(box)) style.setProperty(name, `${Math.floor(pixels)}px`);
    onFit?.(width, height);
  };
  pageElement('gameArea').classList.add('pc-lesson');
  addEventListener('resize', fit, { signal });
  fit();
}

/** Leaves the area as it was before the lesson. */
export function releaseGameArea(): void {
  pageElement('gameArea').classList.remove('pc-lesson');
  pageElement('gameArea').removeAttribute('style');
}
