const KINDS = ['youtube', 'link', 'doc', 'play'];

/** An outline as in books.ts. Its lessons are of the kinds that need no stored file. */
function drills(id: string, code: string, units: number, lessonsInUnit: number): string {
  const numbers = (length: number) => Array.from({ length }, (_, index) => index + 1);
  const lesson = (a: number, b: number) =>
    `${id}-${a}x${b} | ${KINDS[b % KINDS.length]} | ${a} Times ${b} | Lay ${a} rows of ${b} seeds and count them. | ` +
    `What is ${a} times ${b}? | ${a * b}; ${a * b + 1}; ${a * b + 10}`;
  return [
    `== ${id} | Tables up to ${units} | vasantpur-board | english | class5 | mathematics | ${code}`,
    ...numbers(units).flatMap((a) => [`-- The Table of ${a}`, ...numbers(lessonsInUnit).map((b) => lesson(a, b))]),
  ].join('\n');
}

/** To measure with: books of 1,200 lessons, of a hundred, and of ten. Only their identifiers lead to them. */
export const LONG_BOOKS = [
  drills('tables60', 'TB6E', 60, 20),
  drills('tables5', 'TB5E', 5, 20),
  drills('tables2', 'TB2E', 2, 5),
].join('\n');
