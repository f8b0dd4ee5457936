/*
 * Plays a small lesson of two stages and calls the API by operation name, as a plugin would. The
 * steps build on each other: what is set first is read back in the table, then the lesson moves on
 * and is taken down.
 */
import { expect, it } from 'vitest';
import { FOLDER, playLesson, stageXml, themeXml } from '../testing/lesson';

/**
 * Two questions, both drawn and not shuffled, so `q1` is sure to come first.
 */
const items = ['q1', 'q2'].map((identifier) => ({ identifier, type: 'ftb', answer: {} }));
const data = JSON.stringify({ item_sets: [{ id: 'a', count: 2 }], items: { a: items }, shuffle: false });
const square = (id: string) => ({ id, type: 'rect', w: 50, h: 50, fill: '#f00' });

it('reaches into the running lesson', async () => {
  const lesson = await playLesson(
    themeXml(`<manifest><media id="sun" src="sun.png" type="image"/></manifest>
      <controller name="q" type="items" id="q"><![CDATA[${data}]]></controller>
      ${stageXml('s1', '<g id="group" x="50" w="50" h="100"/>', 'iterate="q" var="item"')} ${stageXml('s2')}`),
  );
  for (const scope of ['app', 'stage', 'theme']) lesson.api('setParam', scope, 'where', scope);
  lesson.api('setState', 'Answer', [1], true);
  lesson.api('invokeChildren', 'group', { shape: square('first') });
  lesson.api('instantiatePlugin', 'shape', square('second'), lesson.element('group'));
  lesson.api('addShadow', 'first');
  // Both squares cover the same place, so the second must be hidden for the pixels to tell about
  // the first alone.
  lesson.api('hide', 'second');

  // Rows run from top to bottom. `toggleShadow` answers false because `addShadow` had already put
  // a shadow there.
  const answers: [operation: string, args: unknown[], answer: unknown][] = [
    ['getParam', ['app', 'where'], 'app'],
    ['getParam', ['stage', 'where'], 'stage'],
    ['getParam', ['theme', 'where'], 'theme'],
    ['getState', ['answer'], [1]],
    ['getBaseURL', [], FOLDER],
    ['getAsset', ['sun'], expect.objectContaining({ src: `${FOLDER}/sun.png` })],
    ['getController', ['items', 'q'], lesson.stage._stageController],
    ['currentItem', [], expect.objectContaining({ identifier: 'q1' })],
    ['previousItem', [], 'Item not available'],
    ['dimensions', ['second'], expect.objectContaining({ w: 160, h: 180 })],
    ['toggleShadow', ['first'], false],
  ];
  for (const [operation, args, answer] of answers) expect(lesson.api(operation, ...args), operation).toEqual(answer);
  expect(lesson.pixel('first')).toEqual([255, 0, 0, 255]);
  lesson.api('removeChild', 'group', lesson.element('first'));
  expect(lesson.pixel({ x: 60, y: 25 })).toEqual([0, 0, 0, 0]);

  // The same call twice: the first only moves `s1` from `q1` to `q2`, since the stage iterates
  // over its items. The second reaches `s2`, which has no controller.
  await lesson.turn(() => lesson.api('tansitionTo', 's2'));
  expect(lesson.api('previousItem')).toMatchObject({ identifier: 'q1' });
  await lesson.turn(() => lesson.api('tansitionTo', 's2'));
  expect([lesson.api('getCurrentStageId'), lesson.api('getStageItems')]).toEqual(['s2', 'Item not available.']);
  lesson.api('cleanRenderer');
  expect([lesson.api('getCurrentStage'), lesson.element('s2')]).toEqual(['', undefined]);
});
