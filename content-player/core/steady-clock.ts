/** How long the clock has stood still, and since when it does, in milliseconds. */
let [stoodStill, stoppedAt]: [number, number?] = [0];

/** It stands still while nobody sees the page, as the lesson does: a phone call is no part of an answer's time. */
export function runClock(isSeen: boolean): void {
  const now = performance.now();
  if (stoppedAt !== undefined) stoodStill += now - stoppedAt;
  stoppedAt = isSeen ? undefined : now;
}

/**
 * Milliseconds since the epoch, as the clock stood when the page was loaded. Use it for what is subtracted: a phone that sets
 * its clock meanwhile, as many do when they find a network, would make hours of a play's seconds, or less than nothing.
 */
export const steadyNow = (): number =>
  Math.round(performance.timeOrigin + (stoppedAt ?? performance.now()) - stoodStill);
