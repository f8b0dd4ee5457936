/** A browser draws the status bar itself: there is nothing to style. */
export async function setStatusBarStyle(_style: 'default' | 'black-translucent'): Promise<void> {
  // Nothing to do.
}

/** Gives the app the whole screen. A browser grants that only soon after a tap; a refusal is no failure. */
export async function hideStatusBar(): Promise<void> {
  if (!document.fullscreenEnabled) return;
  await document.documentElement.requestFullscreen({ navigationUI: 'hide' }).catch(() => undefined);
}

export async function showStatusBar(): Promise<void> {
  if (document.fullscreenElement) await document.exitFullscreen().catch(() => undefined);
}

/** Does nothing where the browser doesn't let a page turn the screen: on a desktop, and mostly outside full screen. */
export async function lockOrientation(orientation: 'portrait' | 'landscape'): Promise<void> {
  // Not every browser has it, so the types leave it out.
  const turnable = screen.orientation as ScreenOrientation & { lock?(orientation: string): Promise<void> };
  await turnable.lock?.(orientation).catch(() => undefined);
}

export function unlockOrientation(): void {
  try {
    screen.orientation.unlock();
  } catch {
    // Where a page can't lock it, it can't unlock it either.
  }
}
