/** A browser draws the status bar itself: there is nothing to style. */
export async function setStatusBarStyle(_style: 'default' | 'black-translucent'): Promise<void> {
  // Nothing to do.
}

/** Rejects where the browser doesn't let a page turn the screen; most allow it only in full screen. */
export async function lockOrientation(orientation: 'portrait' | 'landscape'): Promise<void> {
  // Not every browser has it, so the types leave it out.
  const turnable = screen.orientation as ScreenOrientation & { lock?(orientation: string): Promise<void> };
  if (!turnable.lock) throw new Error("This browser doesn't let the app turn the screen.");
  await turnable.lock(orientation);
}

export function unlockOrientation(): void {
  screen.orientation.unlock();
}
