/** Resolves when what has changed so far is on the screen. While the app is hidden, that is when it comes back. */
export const nextPaint = (): Promise<void> =>
  new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** The same for a page that Ionic may still keep invisible. */
export async function pageDrawn(page: Element): Promise<void> {
  while (page.isConnected && page.matches('.ion-page-invisible')) await nextPaint();
  await nextPaint();
}
