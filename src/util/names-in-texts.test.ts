/*
 * Compares where the parts of a sentence are drawn, as the order of characters in the string
 * doesn't show how mixed directions are laid out.
 */
import { placeOf } from '@src/testing/place-of';
import { expect, it } from 'vitest';
import { NamesInTexts } from './names-in-texts';

it.each([
  ['what follows it', 'Results for “{{%s}}”: 12', ['زویا', '12']],
  ['its own mark', 'Delete the group {{%s}}?', ['!', 'زویا']],
])('among English words, an Urdu name has %s on the right side', (_, text, [left, right]) => {
  const line = document.body.appendChild(document.createElement('p'));
  line.textContent = new NamesInTexts().interpolate(text, { '%s': 'زویا!' })!;
  const places = [left, right].map((part) => placeOf(part, line.firstChild!).left);
  // Removed before the check, so that a failure leaves no paragraph behind.
  line.remove();
  expect(places[0]).toBeLessThan(places[1]);
});
