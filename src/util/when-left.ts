import { whileShown } from './while-shown';

/**
 * Answers a function that tells whether the user has left the page. Unlike a page that isn't shown, one that is still on
 * its way to the front hasn't been left. Call it while the page is created.
 */
export function whenLeft(): () => boolean {
  let isLeft = false;
  whileShown((visit) => {
    isLeft = false;
    visit.add(() => (isLeft = true));
  });
  return () => isLeft;
}
