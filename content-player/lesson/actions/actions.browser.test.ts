/*
 * Plays small lessons in a real browser and checks what their declared actions do: in which order
 * they run, what is reported of them, what becomes of waiting ones when the stage changes, and
 * what each command does to its target. The lessons are put together as XML from `square` and
 * `count`, and actions are fired by a touch, by an event or straight through `lesson.run`.
 * Counters in the content's parameters show how often an action has run. Effects that take time
 * are polled, while those due at once are compared right after the firing.
 */
import { beforeAll, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { oneStage, PATIENCE, playLesson, silence, stageXml, themeXml, type LessonPlay } from '../../testing/lesson';
import type { Action } from './action';

const square = (id: string, more = '', inner = '') =>
  `<shape id="${id}" type="rect" w="20" h="20" fill="#f00" ${more}>${inner}</shape>`;
/**
 * Raises a counter by one at each run. `more` takes the condition under test, such as
 * `after="move"`.
 */
const count = (name: string, more = '') =>
  `<action command="set" scope="content" param="${name}" param-incr="1" ${more}/>`;
/**
 * Keeps the numbers among the content's parameters. A counter whose action never ran has no entry,
 * so comparing the whole object also shows what must not have run.
 */
const counts = (lesson: LessonPlay) =>
  Object.fromEntries(Object.entries(lesson.theme._contentParams).filter(([, value]) => typeof value === 'number'));
const interactions = (lesson: LessonPlay) =>
  lesson.events('INTERACT').map(({ edata }) => `${edata['type']} ${edata['id']}`);

// A page may play sound only after a real tap.
beforeAll(() => userEvent.click(document.documentElement));

// The chain is ring, then move, then last, though `last` is declared first. `with` starts together
// with ring. `orphan` names a partner that doesn't exist and runs all the same. `never` asks for
// an `orphan` of 9, which gets no further than 2 here.
it('runs actions with and after one another, at every firing', async () => {
  const lesson = await playLesson(
    oneStage(
      `<manifest><media assetId="bell"/></manifest>
      ${square(
        'button',
        '',
        `<event type="click">
          ${count('last', 'after="move"')} ${count('with', 'with="ring"')} ${count('orphan', 'with="nobody"')}
          ${count('never', 'ev-if="content.orphan == 9"')}
          <action id="ring" command="play" asset="bell"/>
          <action id="move" type="animation" after="ring"><tween><to duration="20"><![CDATA[{"x":0,"y":0,"w":20,"h":20}]]></to></tween></action>
        </event>`,
      )}`,
      '<manifest><media id="bell" src="bell.wav" type="audio"/></manifest>',
    ),
    { files: { 'bell.wav': silence(50) } },
  );
  lesson.touch('button');
  // The bell lasts 50 ms and the movement another 20, so `last` can't have run yet.
  expect(counts(lesson)).toEqual({ with: 1, orphan: 1 });
  await expect.poll(() => counts(lesson), PATIENCE).toEqual({ with: 1, orphan: 1, last: 1 });
  // A second firing must go through the whole chain again. If the first one had used up the
  // waiting actions, `last` would stay at 1.
  lesson.touch('button');
  await expect.poll(() => counts(lesson), PATIENCE).toEqual({ with: 2, orphan: 2, last: 2 });
});

// The tap shows the star, and both are reported. Showing `own` and hiding the star come from
// `lesson.run` and an event instead, and must leave no report.
it('reports taps and what they show, but not what other events do', async () => {
  const lesson = await playLesson(
    oneStage(`${square('button', '', '<event type="click"><action command="toggleShow" asset="star"/></event>')}
      ${square('star', 'x="50" visible="false"')}
      ${square('own', 'y="50" visible="false"', `<event type="show">${count('asked')}</event>`)}
      <events><event type="conceal"><action command="hide" asset="star"/></event></events>
      <events><event type="conceal" ev-if="content.asked">${count('unwired')}</event></events>`),
  );
  lesson.touch('button');
  // `own` has a `show` event of its own: the command sets that off, which counts `asked`, and the
  // element itself stays hidden.
  lesson.run({ command: 'show', asset: 'own' });
  // `asked` is 1 by now, yet `unwired` must not count: its condition did not hold when the stage
  // was built, and a later change doesn't connect the event.
  lesson.run({ command: 'event', value: 'conceal' });
  expect([lesson.element('star')._self.visible, lesson.element('own')._self.visible]).toEqual([false, false]);
  expect(counts(lesson)).toEqual({ asked: 1 });
  await expect.poll(() => interactions(lesson), PATIENCE).toEqual(['TOUCH button', 'SHOW star']);
});

// Two delayed actions lose their stage, one by a reload and one by going on to s2. Neither may run
// afterwards.
it('drops what waits when its stage is left or built again', async () => {
  const lesson = await playLesson(themeXml(stageXml('s1', '<param name="next" value="s2"/>') + stageXml('s2')));
  const later = (param: string) =>
    lesson.run({ command: 'set', scope: 'content', param, 'param-incr': 1, delay: '50' });
  await lesson.turn(() => (later('reloaded'), lesson.run({ command: 'reload' })));
  await lesson.turn(() => (later('left'), lesson.api('next')));
  // Starts last with the same delay of 50 ms. Once it has counted, the time of the other two is
  // over as well, so their absence proves that they were dropped.
  later('stayed');
  expect(counts(lesson)).toEqual({});
  await expect.poll(() => counts(lesson), PATIENCE).toEqual({ stayed: 1 });
});

// Works through a table of commands on one lesson, including the various ways to name a target: by
// id, by a parameter, by a controller's value or by the element that declared the action.
it('carries out commands on their targets', async () => {
  const lesson = await playLesson(
    oneStage(
      `<param name="pic" value="cat"/><g id="group" w="100" h="100">${square('cat')}</g>
      <div id="note" x="50" w="20" h="20"><![CDATA[A note]]></div>`,
      '<controller name="pets" type="data" id="p"><![CDATA[{"model":[{"id":"cat"},{"id":"dog"}]}]]></controller>',
    ),
  );
  const cat = lesson.element('cat');
  const pets = lesson.theme._controllerMap['pets']!;
  const isShown = (id: string) => lesson.document.getElementById(id)!.checkVisibility();
  // Each case holds an action, what to look at and what to find there. The order matters, since
  // cases build on earlier ones: UnBlur removes the filter that blur has set, and `b` takes its
  // value "x" from `a`.
  const cases: [Action, () => unknown, unknown][] = [
    [{ command: 'blur', asset_param: 'pic' }, () => cat._self.filters.length, 1],
    [{ command: 'UnBlur', asset_model: 'pets.id' }, () => cat._self.filters.length, 0],
    [{ command: 'toggleShadow', pluginId: 'cat' }, () => cat._self.shadow?.color, '#cccccc'],
    [{ command: 'custom', asset: 'cat', invoke: 'removeShadow' }, () => cat.hasShadow(), false],
    [{ command: 'hide', asset: 'cat', parent: 'true' }, () => lesson.element('group')._self.visible, false],
    [{ command: 'set', asset: 'cat', param: 'a', 'param-value': 'x' }, () => cat.getPluginParam('a'), 'x'],
    [{ command: 'set', asset: 'cat', param: 'b', scope: 'APP', 'ev-value': 'a' }, () => cat.getParam('app.b'), 'x'],
    [{ command: 'set', param: 'c', scope: 'stage', 'ev-model': 'pets.id' }, () => cat.getParam('c'), 'cat'],
    [{ command: 'reset', cType: 'data', controller: 'p' }, () => pets._index, -1],
    [{ command: 'hideHtmlElements' }, () => [isShown('note'), isShown('overlay')], [false, true]],
    [{ command: 'showHtmlElements' }, () => isShown('note'), true],
    [{ command: 'external', href: 'https://example.org/' }, () => lesson.opened, ['https://example.org/']],
    [{ command: 'windowEvent' }, () => lesson.window.location.hash, '#/show/content/do_1'],
    [{ command: 'blink' }, () => lesson.text().includes('failed'), false],
    [{ command: 'show', asset_param: 'none' }, () => lesson.text().includes('show: Command failed'), true],
  ];
  // Puts the controller on its first entry, so that `pets.id` reads "cat". The reset case takes
  // the index back to -1 and therefore stands after the cases that read it.
  pets.next();
  // These actions come from code and not from a tap, without which `external` would refuse to open
  // its address.
  vi.spyOn(lesson.window.navigator.userActivation, 'isActive', 'get').mockReturnValue(true);
  const visits = history.length;
  for (const [action, observe, expected] of cases) {
    lesson.run(action);
    // Names the command in the message, as a failure in the loop would otherwise not tell which
    // case it was.
    await expect.poll(observe, { ...PATIENCE, message: action.command }).toEqual(expected);
  }
  // The lesson's frame shares its history with this page, so an entry added by `windowEvent` would
  // show in the length.
  expect(history.length).toBe(visits);

  lesson.run({ command: 'startPelma' });
  // The lesson closes a little later, not within the command itself.
  expect(lesson.closed).toBe(false);
  await expect.poll(() => lesson.closed, PATIENCE).toBe(true);
  // The single stage has been seen, which makes 100 percent.
  expect(lesson.events('END').map(({ edata }) => edata['summary'])).toEqual([[{ progress: 100 }]]);
});

// The stage's `enter` event fires with no tap before it, so the command must fail.
it('opens an address only on a tap', async () => {
  const enter = '<event type="enter"><action command="external" href="https://example.org/"/></event>';
  const lesson = await playLesson(oneStage(enter));
  // Waits for the failure first. Looking at `opened` at once could pass merely because the command
  // had not run yet.
  await expect.poll(() => lesson.text()).toContain('external: Command failed');
  expect(lesson.opened).toEqual([]);
});

// On the first stage, the arrow back asks whether to leave, and the stage stays. After a step
// forward it must not ask again, so the count of questions remains 1.
it("a stage's own arrow back does what the player's does, and its way home reports what was seen", async () => {
  const back = square(
    'back',
    '',
    '<event type="click"><action command="transitionTo" asset="theme" param="previous"/></event>',
  );
  const home = square('home', 'x="50"', '<event type="click"><action command="startPelma"/></event>');
  const stages = ['s1', 's2', 's3', 's4', 's5'].map((id) =>
    stageXml(id, `<param name="next" value="s2"/>${back}${home}`),
  );
  const lesson = await playLesson(themeXml(stages.join('')));
  const asked = () => lesson.calls.filter(({ name }) => name === 'showExitConfirmPopup').length;
  lesson.touch('back');
  expect([asked(), lesson.stage._id]).toEqual([1, 's1']);
  await lesson.turn('Next');
  lesson.touch('back');
  expect([asked(), lesson.theme._currentStage]).toEqual([1, 's2']);
  lesson.touch('home');
  await expect.poll(() => lesson.closed, PATIENCE).toBe(true);
  // Two of the five stages, s1 and s2, have been seen: 2 / 5 is 40 percent.
  expect(lesson.events('END').map(({ edata }) => edata['summary'])).toEqual([[{ progress: 40 }]]);
});
