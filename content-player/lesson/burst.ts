/** So much no real stage holds, and no tap sets off. */
export const MOST_AT_ONCE = 3000;
/** Well before the browser's own limit, which would fail each step on the way back. */
const DEEPEST = 250;

/**
 * Runs steps that can set off others of their kind. When these don't come to an end, one throws, and the rest is skipped: a
 * template that shows itself twice would keep not only the lesson from answering, but the whole app.
 */
export function burst(): <Result>(step: () => Result) => Result | undefined {
  let [open, count, isEndless] = [0, 0, false];
  return (step) => {
    if (!open) [count, isEndless] = [0, false];
    if (isEndless) return undefined;
    isEndless = ++count > MOST_AT_ONCE || open === DEEPEST;
    if (isEndless) throw new Error('This part of the lesson has no end.');
    open++;
    try {
      return step();
    } finally {
      open--;
    }
  };
}
