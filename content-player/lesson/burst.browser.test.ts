import { expect, test } from 'vitest';
import { oneStage, openLesson, picture } from '../testing/lesson';

const twice = (part: string) => part + part;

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
  expect(lesson.events('ERROR')).toHaveLength(failures);
});
