/**
 * For loads that can overlap. Each call of the result begins a turn, and answers a function that tells whether a later
 * turn has begun since: its answer is then to be dropped.
 */
export function newestOnly(): () => () => boolean {
  let newest = 0;
  return () => {
    const turn = ++newest;
    return () => turn !== newest;
  };
}
