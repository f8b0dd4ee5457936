/*
 * Checks the id taken from embed, watch, short, older and picture links, and from a bare id in
 * angle brackets.
 */
import { expect, test } from 'vitest';
import { getYouTubeID } from './video-id';

// An address with two markers is cut at both; the part after the first counts.
test.each([
  ['https://www.youtube.com/embed/abc_12-3?t=5', 'abc_12-3'],
  ['https://www.youtube.com/watch?v=abc&list=x', 'abc'],
  ['<https://youtu.be/abc>', 'abc'],
  ['https://www.youtube.com/v/abc/embed/other', 'abc'],
  ['https://img.youtube.com/vi/abc/0.jpg', 'abc'],
  ['<abc>', 'abc'],
])('the id in %s is %s', (link, id) => expect(getYouTubeID(link)).toBe(id));
