/*
 * Checks how a lesson document becomes a theme, whatever its form or encoding. Bytes pass through
 * `textIn`, which decodes them, and the text through `themeOf`, which parses it and fills in the
 * text fields. The readers of typed values and the addresses of lesson files are checked on their
 * own.
 */
import { expect, it } from 'vitest';
import { flagOf, numberOf } from './attributes';
import { lessonFile, textIn, themeOf } from './files';

it('reads the same theme from markup and from both forms of JSON', () => {
  // `themeOf` trims the source first: with the line break in front, neither the test for "<" nor
  // the XML declaration would hold.
  const markup = `\n<?xml version="1.0"?><theme id="t"><stage id="s1">
    <text x="5"> पानी &amp; <event type="click"/></text><image/><text/><div><![CDATA[<b>hi</b>]]></div></stage></theme>`;
  const text = [{ x: '5', event: { type: 'click' }, __text: 'पानी &', __cdata: 'पानी &' }, {}];
  const theme = { id: 't', stage: { id: 's1', text, image: {}, div: { __cdata: '<b>hi</b>', __text: '<b>hi</b>' } } };
  // As text, since the order of the fields is the order of drawing.
  for (const source of [markup, JSON.stringify({ theme }), theme]) {
    expect(JSON.stringify(themeOf(source))).toBe(JSON.stringify(theme));
  }
});

// In the last row `__text` holds only line breaks. That counts as blank, so `__cdata` is copied
// over it instead of the other way round.
it.each([
  ['CDATA', '<a><![CDATA[{"n":"<"}]]></a>'],
  ['escaped text', '<a>{"n":"&lt;"}</a>'],
  ['both', '<a>{"n":"<![CDATA[<]]>"}</a>'],
  ['JSON', '{"a":{"__cdata":"{\\"n\\":\\"<\\"}"}}'],
  ['JSON that was markup', '{"a":{"__text":"{\\"n\\":\\"<\\"}"}}'],
  ['JSON of a tool that keeps line breaks', '{"a":{"__text":"\\n\\n","__cdata":"{\\"n\\":\\"<\\"}"}}'],
])('finds a text that is saved as %s', (_, source) => {
  // The markup needs a root around it. The JSON has no `theme` member, so the whole record is
  // taken as the theme.
  const { a } = themeOf(source.startsWith('{') ? source : `<theme>${source}</theme>`);
  expect(a).toMatchObject({ __text: '{"n":"<"}', __cdata: '{"n":"<"}' });
});

it('keeps the lines of a text, but not the indentation of its markup', () => {
  const { a } = themeOf('<theme><a>\n    One\n      two\n\n    three  \n  </a></theme>');
  expect(a).toMatchObject({ __text: 'One\ntwo\n\nthree' });
});

/**
 * One 16-bit unit for each sign, which is enough for the signs used here. `setUint16` asks whether
 * the order is little-endian, hence the negation.
 */
const twoBytes = (text: string, isBigEndian = false) => {
  const view = new DataView(new ArrayBuffer(text.length * 2));
  [...text].forEach((sign, index) => view.setUint16(index * 2, sign.charCodeAt(0), !isBigEndian));
  return view;
};
const declared = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?><theme id="पé"/>`;

it.each([
  ['a mark in front', `\ufeff${declared('UTF-8')}`, 'पé'],
  ['UTF-16', twoBytes(`\ufeff${declared('UTF-16')}`), 'पé'],
  ['UTF-16 the other way round', twoBytes(`\ufeff${declared('UTF-16')}`, true), 'पé'],
  ['UTF-16 without a mark', twoBytes(declared('UTF-16')), 'पé'],
  ['UTF-16 in name only', declared('UTF-16'), 'पé'],
  ['an encoding that nobody knows', declared('x-mine'), 'पé'],
  ['ISO-8859-1', Uint8Array.from(declared('ISO-8859-1').replace('प', ''), (sign) => sign.charCodeAt(0)), 'é'],
  ['JSON in UTF-16', twoBytes('\ufeff{"id":"पé"}'), 'पé'],
  ['JSON with a mark in front', '\ufeff{"id":"पé"}', 'पé'],
])('reads a document in %s', async (_, file, id) => {
  // A Blob stores strings as UTF-8 and views as they are, so "UTF-16 in name only" has a
  // declaration that its bytes contradict.
  expect(themeOf(await textIn(new Blob([file]))).id).toBe(id);
});

// The empty text does not start with "<", so it goes to `JSON.parse`, which throws. "[]" parses,
// but is no record.
it.each(['<theme><stage></theme>', '', '[]'])('refuses the document %j', (source) => {
  expect(() => themeOf(source)).toThrow();
});

it('reads texts and typed values alike', () => {
  expect(['false', false, '0', 'TRUE', 1, '', null].map((value) => flagOf(value, true))).toEqual([
    false,
    false,
    false,
    true,
    true,
    true,
    true,
  ]);
  // "2em" is refused as a whole and not read as 2.
  expect(['0', ' 1.5', 3, '2em', '', true].map((value) => numberOf(value, -1))).toEqual([0, 1.5, 3, -1, -1, -1]);
});

// "?" begins a query only after an extension, and only if no further extension ends the path:
// "a.png?v=1.2" keeps its query, while "v1.2?#3.jpg" is all name.
it.each([
  ['/lesson', '/assets/a b.png', '/lesson/assets/a%20b.png'],
  ['https://cdn.test/lesson/', 'x/../a.png', 'https://cdn.test/lesson/a.png'],
  ['/lesson', '//other.test/a.png', '/lesson/other.test/a.png'],
  ['/lesson', 'no#1.jpg', '/lesson/no%231.jpg'],
  ['/lesson', 'v1.2?#3.jpg', '/lesson/v1.2%3F%233.jpg'],
  ['/lesson', '100% कमल.png', '/lesson/100%25%20%E0%A4%95%E0%A4%AE%E0%A4%B2.png'],
  ['/lesson', 'a%20b%23.png', '/lesson/a%20b%23.png'],
  ['/lesson', 'a.png?v=1.2', '/lesson/a.png?v=1.2'],
  ['/lesson', 'a.mp4#t=10,20', '/lesson/a.mp4#t=10,20'],
  ['/lesson', '%252e%252e/a.png', '/lesson/%252e%252e/a.png'],
  ['/lesson', '../../a.png', undefined],
  ['/lesson', '%2e%2e\\a.png', undefined],
  ['/lesson', '..%2Fa.png', undefined],
])('finds in %s the file %s at %s', (folder, path, address) => expect(lessonFile(folder, path)).toBe(address));
