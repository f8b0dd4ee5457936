import { expect, test } from 'vitest';
import { isOversized } from './pictures';

const LEVELS = [...'abcdefghi'];

/** Each level draws the one before it ten times. */
const nested = (draw: (level: string) => string) =>
  LEVELS.map((level, index) => `<g id="${level}">${draw(LEVELS[index - 1] ?? 'dot').repeat(10)}</g>`).join('');

test.each([
  ['a map of many paths', '<path d="M0 0L9 9z"/>'.repeat(50_000), false],
  ['a leaf that is repeated', `<g id="leaf"><path/><path/></g>${'<use xlink:href="#leaf"/>'.repeat(5000)}`, false],
  ['what an editor leaves', '<!-- <g> --><style>.a > .b { fill: url(#c) }</style><g id="c" fill="url(#c)"></g>', false],
  ['repetitions of repetitions', nested((level) => `<use href='#${level}'/>`), true],
  ['masks of masks', nested((level) => `<g style="mask: url(#${level})"/>`), true],
  [
    'a filter whose steps double',
    LEVELS.concat(LEVELS.map((level) => level + level))
      .map((level, index, all) => `<feBlend in="${all[index - 1]}" in2="${all[index - 1]}" result="${level}"/>`)
      .join(''),
    true,
  ],
  ['a name without an end', `<${'a'.repeat(300_000)}`, false],
  ['more than can be counted', '<g>'.repeat(50_000), true],
])('whether a browser can draw %s', async (_, parts, isTooMuch) => {
  const start = '<?xml version="1.0"?><!DOCTYPE svg [<!ENTITY ns "http://www.w3.org/2000/svg">]><svg xmlns="&ns;">';
  expect(await isOversized(new Blob([start, parts, '</svg>']), 'image/svg+xml')).toBe(isTooMuch);
});

test('a drawing that hides its parts behind a word is not shown', async () => {
  const drawing = `<!DOCTYPE svg [<!ENTITY more "<use href='#a'/>">]><svg><g id="a"/>&more;</svg>`;
  expect(await isOversized(new Blob([drawing]), 'image/svg+xml')).toBe(true);
});
