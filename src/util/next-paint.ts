/** Resolves when what has changed so far is on the screen. While the app is hidden, that is when it comes back. */
export const nextPaint = (): Promise<void> =>
  new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
