/*
 * Opens lessons whose content would keep a browser busy for far too long, and checks that the
 * player still answers. Each case puts its content into the stage, the theme or both, then takes
 * the same path: enter, find the Next button, tap it and reach the end. The count of ERROR events
 * must match too, so work that is cut short has to be reported once, not once per step.
 */
import { expect, test } from 'vitest';
import { oneStage, openLesson, picture } from '../testing/lesson';

/**
 * Two copies on each level double the work: 2, 4, 8, and over a million after twenty levels.
 */
const twice = (part: string) => part + part;

/**
 * Nine levels of ten make 10^9 shapes once the first pattern is unfolded.
 */
const LEVELS = [...'abcdefghi'];
/** Each pattern paints ten things with the next. */
const drawing = `<svg>${LEVELS.map((id, i) => `<pattern id="${id}">${`<path fill="url('#${LEVELS[i + 1]}')"/>`.repeat(10)}</pattern>`).join('')}
  <rect fill="url(#a)"/></svg>`;

// The fourth value is the number of ERROR events to expect; a row without it expects none. The
// refresh row would draw 3000 * 2500 = 7.5 million pictures if it ran in full.
test.each<[string, string, string, number?]>([
  [
    'a template that shows itself twice',
    '<embed template-name="t"/>',
    `<template id="t">${twice('<g><embed template-name="t"/></g>')}</template>`,
    1,
  ],
  [
    'an event that fires itself twice',
    `<events><event type="enter"><action command="event" value="again"/></event>
      <event type="again">${twice('<action command="event" value="again"/>')}</event></events>`,
    '',
    1,
  ],
  [
    'thousands of pictures, drawn anew thousands of times',
    `<placeholder id="p" type="gridLayout" count="3000" asset="drop" w="50" h="50"/>
      <events><event type="enter">${'<action command="refresh" asset="p"/>'.repeat(2500)}</event></events>`,
    '<manifest><media id="drop" src="drop.svg" type="image"/></manifest>',
    1,
  ],
  ['a drawing that unfolds without end', `<div w="50" h="50"><![CDATA[${drawing}]]></div>`, '', 1],
  [
    'a style that never closes its brackets',
    `<div w="50" h="50" style="background: url(${' '.repeat(50_000)}x">Hello</div>`,
    '',
  ],
  [
    'thousands of stages that extend each other',
    '',
    Array.from({ length: 5000 }, (_, i) => `<stage id="b${i}" extends="b${i + 1}"/>`).join(''),
  ],
  [
    'a billion pictures',
    '<placeholder type="gridLayout" count="1000000000" asset="drop" w="50" h="50"/>',
    '<manifest><media id="drop" src="drop.svg" type="image"/></manifest>',
  ],
])('%s does not keep the player from answering', async (_, inner, inTheme, failures = 0) => {
  const lesson = await openLesson(oneStage(inner, inTheme), { files: { 'drop.svg': picture('blue') } });
  await expect.poll(() => lesson.entries).toBe(1);
  await expect.poll(() => lesson.button('Next')).toBeTruthy();
  await lesson.tap('Next');
  await expect.poll(() => lesson.events('END').length).toBe(1);
  // Not one for each step on the way back.
  await expect.poll(() => lesson.events('ERROR').length).toBe(failures);
});
