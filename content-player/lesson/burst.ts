/** So much no real stage holds, and no tap sets off. */
export const MOST_AT_ONCE = 3000;

/**
 * Runs steps that can set off others of their kind, and throws when these don't come to an end: a template that shows itself
 * twice would keep not only the lesson from answering, but the whole app.
 */
export function burst(): <Result>(step: () => Result) => Result {
  let [open, count] = [0, 0];
  return (step) => {
    if (!open) count = 0;
    if (++count > MOST_AT_ONCE) throw new Error('This part of the lesson has no end.');
    open++;
    try {
      return step();
    } finally {
      open--;
    }
  };
}
