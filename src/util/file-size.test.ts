/*
 * Checks the size text on a left-to-right page by its exact characters, and on a right-to-left one
 * by where its parts are laid out.
 */
import { placeOf } from '@src/testing/place-of';
import { afterEach, expect, it } from 'vitest';
import { fileSizeText } from './file-size';

afterEach(() => document.documentElement.removeAttribute('dir'));

it('is plain text on a page written from the left', () => {
  document.dir = 'ltr';
  // 1,572,864 bytes are 1536 KB, which is divided once more by 1024 to give 1.5 MB.
  expect(fileSizeText(1_572_864)).toBe('1.50 MB');
});

it('keeps its number before its unit among words written from the right', ({ onTestFinished }) => {
  document.dir = 'rtl';
  const line = document.body.appendChild(document.createElement('p'));
  onTestFinished(() => line.remove());
  const text = line.appendChild(new Text(`کل سائز: ${fileSizeText(1_572_864)}`));
  const leftOf = (part: string) => placeOf(part, text).left;
  expect(leftOf('1.50')).toBeLessThan(leftOf('MB'));
  expect(leftOf('MB')).toBeLessThan(leftOf('سائز'));
});
