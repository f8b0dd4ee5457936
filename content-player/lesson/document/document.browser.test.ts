import { expect, it } from 'vitest';
import { flagOf, numberOf } from './attributes';
import { lessonFile, themeOf } from './files';

it('reads the same theme from markup and from both forms of JSON', () => {
  const markup = `\n<?xml version="1.0"?><theme id="t"><stage id="s1">
    <text x="5"> पानी &amp; <event type="click"/></text><image/><text/><div><![CDATA[<b>hi</b>]]></div></stage></theme>`;
  const text = [{ x: '5', event: { type: 'click' }, __text: 'पानी &' }, {}];
  const theme = { id: 't', stage: { id: 's1', text, image: {}, div: { __cdata: '<b>hi</b>' } } };
  // As text, since the order of the fields is the order of drawing.
  for (const source of [markup, JSON.stringify({ theme }), theme]) {
    expect(JSON.stringify(themeOf(source))).toBe(JSON.stringify(theme));
  }
});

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
  expect(['0', ' 1.5', 3, '2em', '', true].map((value) => numberOf(value, -1))).toEqual([0, 1.5, 3, -1, -1, -1]);
});

it.each([
  ['/lesson', '/assets/a b.png', '/lesson/assets/a%20b.png'],
  ['https://cdn.test/lesson/', 'x/../a.png', 'https://cdn.test/lesson/a.png'],
  ['/lesson', '//other.test/a.png', '/lesson/other.test/a.png'],
  ['/lesson', '../../a.png', undefined],
  ['/lesson', '%2e%2e\\a.png', undefined],
  ['/lesson', '..%2Fa.png', undefined],
])('finds in %s the file %s at %s', (folder, path, address) => expect(lessonFile(folder, path)).toBe(address));
