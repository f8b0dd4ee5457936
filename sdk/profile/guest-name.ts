/** The names that the app gives. Who has chosen another one is no guest any more. */
const GUEST_NAME = /^Guest\d+$/;

/** Of a fresh install's own user. */
export const FIRST_GUEST = 'Guest1';

export const isGuestName = (name: unknown): boolean => GUEST_NAME.test(String(name));

/** The first such name that none of these has. */
export function freeGuestName(taken: ReadonlySet<unknown>): string {
  let number = 1;
  while (taken.has(`Guest${number}`)) number++;
  return `Guest${number}`;
}
