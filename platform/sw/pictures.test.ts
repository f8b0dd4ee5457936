/*
 * Hands SVG text to `isOversized` and checks its verdict; nothing is drawn. For this type the
 * function reads the blob as text and leaves the judgement to `isEndless`, so the cases here are
 * about references that multiply, not about pixels. The helpers build drawings in which each level
 * refers to the one before it, by `use`, mask, pattern or style rule. The table sets them beside
 * drawings that are long or look circular, and still have to pass.
 */
import { expect, test } from 'vitest';
import { isOversized } from './pictures';

/**
 * Nine levels of ten repetitions each: `b` stands for 100 dots, `c` for 1,000, and `i` for 10^9,
 * from a few kilobytes of text.
 */
const LEVELS = [...'abcdefghi'];

/** Each level draws the one before it ten times. */
const nested = (draw: (level: string) => string) =>
  LEVELS.map((level, index) => `<g id="${level}">${draw(LEVELS[index - 1] ?? 'dot').repeat(10)}</g>`).join('');

/**
 * The first level refers to `dot`, which no element here defines. The verdict has to come from the
 * references alone, not from what stands at their end.
 */
const REPETITIONS = nested((level) => `<use href='#${level}'/>`);

/** Patterns of ten things each, and for each level a rule that fills them with the pattern before it. */
const patterns = (rule: (level: string, fill: string) => string) =>
  `<style>${LEVELS.map((level, index) => rule(level, `fill: url(#${LEVELS[index - 1]})`)).join('')}</style>
    ${LEVELS.map((level) => `<pattern id="${level}">${`<path class="${level}"/>`.repeat(10)}</pattern>`).join('')}`;

// Each row has a name, the markup between the `svg` tags, and the verdict. The rows with `false`
// guard against too much caution: 50,000 paths in a row, or 5,000 uses of a leaf of two paths,
// which makes 10,000, are long but flat. Several rows with `true` hide the same nesting behind
// syntax that a simple reader of tags or style rules would stumble over, so a change to the
// parsing has to keep them all.
test.each([
  ['a map of many paths', '<path d="M0 0L9 9z"/>'.repeat(50_000), false],
  ['a leaf that is repeated', `<g id="leaf"><path/><path/></g>${'<use xlink:href="#leaf"/>'.repeat(5000)}`, false],
  ['what an editor leaves', '<!-- <g> --><style>.a > .b { fill: url(#c) }</style><g id="c" fill="url(#c)"></g>', false],
  ['repetitions of repetitions', REPETITIONS, true],
  ['them behind a tag in another alphabet', `<चित्र/>${REPETITIONS}`, true],
  ['them behind what looks like a comment', `<?a > <!-- ?>${REPETITIONS}<!-- -->`, true],
  ['masks of masks', nested((level) => `<g style="mask: url(#${level})"/>`), true],
  [
    'repetitions in a drawing that stands inside an address',
    `<image href="data:image/svg+xml,${encodeURIComponent(nested((level) => `<use href="#${level}"/>`))}"/>`,
    true,
  ],
  [
    'one there that is written out, with quotation marks',
    `<image href="data:image/svg+xml,&lt;svg width='100%'>${nested((level) => `<use href='#${level}'/>`)
      .replaceAll('"', "'")
      .replaceAll('<', '&lt;')}"/>`,
    true,
  ],
  ['a small one there', `<image href="data:image/svg+xml;base64,${btoa('<svg><path id="a"/></svg>')}"/>`, false],
  [
    'patterns of patterns, by a style sheet',
    `<style>@media all { ${LEVELS.map((level, index) => `g > .${level}, #x { fill: url("#${LEVELS[index - 1]}") }`).join('')} }</style>
      ${LEVELS.map((level) => `<pattern id="${level}">${`<path class="cls ${level}"/>`.repeat(10)}</pattern>`).join('')}`,
    true,
  ],
  [
    'patterns that the things in a group take from it',
    LEVELS.map(
      (level, i) => `<pattern id="${level}" fill="url(#${LEVELS[i - 1]})">${'<path/>'.repeat(10)}</pattern>`,
    ).join(''),
    true,
  ],
  [
    'patterns that repeated things take from their repetition',
    `<g id="ten">${'<path/>'.repeat(10)}</g>
      ${LEVELS.map((level, i) => `<pattern id="${level}"><use href="#ten" fill="url(#${LEVELS[i - 1]})"/></pattern>`).join('')}`,
    true,
  ],
  ['patterns behind a bracket in quotation marks', patterns((level, fill) => `.${level} { --a: "}"; ${fill} }`), true],
  ['patterns around other rules', patterns((level, fill) => `.${level} { ${fill}; a { color: red } }`), true],
  [
    'patterns at the end of an animation',
    patterns((level, fill) => `@keyframes ${level} { to { ${fill} } } .${level} { animation: ${level} 1s }`),
    true,
  ],
  ['masks by escaped names', nested((level) => `<g style="mask: url(&#34;\\23 ${level}&quot;)"/>`), true],
  ['rules that look into each element', '<style>*:has(~ * ~ .a) { fill: red }</style><path/>', true],
  [
    'what another editor leaves',
    `<style>${LEVELS.map((level) => `.${level}{fill:url(#gradient-${level});clip-path:url(#clip)}`).join('')}</style>
      ${LEVELS.map((level) => `<linearGradient id="gradient-${level}">${'<stop/>'.repeat(9)}</linearGradient>`).join('')}
      <clipPath id="clip"><path/></clipPath><g fill="url(#gradient-a)">${'<path class="a"/>'.repeat(10_000)}</g>`,
    false,
  ],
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
  // The name space comes from an entity, so each row also shows that an entity as such doesn't
  // condemn a drawing.
  const start = '<?xml version="1.0"?><!DOCTYPE svg [<!ENTITY ns "http://www.w3.org/2000/svg">]><svg xmlns="&ns;">';
  expect(await isOversized(new Blob([start, parts, '</svg>']), 'image/svg+xml')).toBe(isTooMuch);
});

// Here the entity holds an element, not a plain value. Unfolded it would be a single `use`, so it
// is the hiding that counts, not the size.
test('a drawing that hides its parts behind a word is not shown', async () => {
  const drawing = `<!DOCTYPE svg [<!ENTITY more "<use href='#a'/>">]><svg><g id="a"/>&more;</svg>`;
  expect(await isOversized(new Blob([drawing]), 'image/svg+xml')).toBe(true);
});
