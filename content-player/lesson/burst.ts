/** So much no real stage holds, and no tap sets off. */
export const MOST_AT_ONCE = 3000;
/** Well before the browser's own limit, which would fail each step on the way back. */
const DEEPEST = 250;
/** Milliseconds for which a lesson can keep the whole app from answering. */
const LONGEST = 5000;
/** So many come back for each in which it rests: a lively lesson on a slow phone has hardly more. */
const REST = 4;
/** Less than this is no time to begin anything. */
const SHORTEST = 50;

/** All bursts of the page share its time: what was left when the outermost step began or ended, at `since`. */
const time = { open: 0, left: LONGEST, since: 0, isUp: false };

/**
 * Runs steps that can set off others of their kind. When these don't come to an end, or take too long, one throws, and the
 * rest is skipped: a template that shows itself twice would keep not only the lesson from answering, but the whole app.
 */
export function burst(): <Result>(step: () => Result) => Result | undefined {
  let [open, count, isEndless] = [0, 0, false];
  return (step) => {
    if (!open) [count, isEndless] = [0, false];
    const now = performance.now();
    if (!time.open) {
      const left = Math.min(time.left + REST * (now - time.since), LONGEST);
      Object.assign(time, { left, since: now, isUp: time.isUp && left < SHORTEST });
    }
    if (isEndless || time.isUp) return undefined;
    time.isUp = now - time.since > time.left - SHORTEST;
    isEndless = ++count > MOST_AT_ONCE || open === DEEPEST;
    if (isEndless || time.isUp) throw new Error('This part of the lesson has no end.');
    open++;
    time.open++;
    try {
      return step();
    } finally {
      open--;
      if (!--time.open) {
        const end = performance.now();
        Object.assign(time, { left: Math.max(time.left - (end - time.since), 0), since: end });
      }
    }
  };
}
