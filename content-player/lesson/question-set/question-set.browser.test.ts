/*
 * Checks `qspatch` in two ways: its text functions are called directly, and its patches are
 * applied inside the page of a played lesson. `withQuestionSet` gives that page a made-up question
 * unit and a logger whose own method is a spy. The tests then call the patched methods and compare
 * addresses, or the ASSESS and ERROR events that come out, while the spy tells whether the
 * question set's own logging was used.
 */
import { expect, test, vi } from 'vitest';
import { FOLDER, oneStage, playLesson } from '../../testing/lesson';
import { qspatch } from '.';

const value = (text: string) => JSON.stringify({ text });
/**
 * A carries markup and B doesn't. Answers with A are expected as plain `value('A')`, so the tags
 * must be gone from the report.
 */
const [A, B] = [{ text: '<p>A</p>' }, { text: 'B' }];

/** A lesson whose page has loaded a question set of our own: one unit and its logger. */
async function withQuestionSet(unit: string, ver: string, plugin: object = {}) {
  const lesson = await playLesson(oneStage(''));
  const page = lesson.window as unknown as Record<string, any>; // eslint-disable-line @typescript-eslint/no-explicit-any -- as a plugin sees it
  const _manifest = { id: `org.drovan.questionunit.${unit}`, ver };
  // Built with the page's own `Class`, as a real unit would be, so that address methods patched
  // into the prototype reach the instance in the logger.
  const Unit = page['Class'].extend({ _manifest, ...plugin });
  page['org'].drovan.contentrenderer.questionUnitPlugin = Unit;
  page['org'].drovan.pluginframework.pluginManager._registerPlugin(_manifest.id, _manifest, Unit);
  const own = vi.fn();
  const logger = (page['QSTelemetryLogger'] = {
    _plugin: new Unit(),
    _assessStart: page['TelemetryService'].assess('q1', 'science', 'EASY', { maxscore: 1 }).start(),
    _qData: {},
    _qConfig: { metadata: { title: 'Rain' } },
    _question: { index: 1 },
    logAssessEnd: own as (result: object) => void,
  });
  // The page's `qspatch` works on the page's `window`. The imported one would look for the plugins
  // in the window of the test.
  return { lesson, logger, own, patch: page['qspatch'] as typeof qspatch };
}

// In the third case the three slashes are replaced pair by pair in one pass: the first two become
// one and the third stays, which leaves two.
test.each([
  ['https://host//a//b.png', 'https://host/a/b.png'],
  ['file:///a//b.png', 'file:///a/b.png'],
  ['a///b.png', 'a//b.png'],
  ['', undefined],
])('the address "%s" becomes "%s"', (url, valid) => expect(qspatch.validateUrl(url)).toBe(valid));

test("a unit's pictures are looked for in the lesson's folder", async () => {
  const { lesson, patch, logger } = await withQuestionSet('mcq', '1.1');
  patch.handleAssetUrl();
  expect(logger._plugin.getAssetUrl('/assets/rain.png')).toBe(`${FOLDER}/assets/rain.png`);
  // An unescaped "#" would start a fragment, and the browser would ask for "no".
  expect(logger._plugin.getAssetUrl('/assets/no#1.png')).toBe(`${FOLDER}/assets/no%231.png`);
  expect(logger._plugin.getAudioIcon('ear.png')).toBe(
    `${FOLDER}/content-plugins/org.drovan.questionunit.mcq-1.1/ear.png`,
  );
  const { pluginManager } = Reflect.get(lesson.window, 'org').drovan.pluginframework;
  // Version 2.0 is registered while the caller asks for 1.0; the folder of the loaded version is
  // used.
  pluginManager.pluginManifests['org.sample.keys'] = { ver: '2.0' };
  expect(logger._plugin.getIcon('key.png', 'org.sample.keys', '1.0')).toBe(
    `${FOLDER}/content-plugins/org.sample.keys-2.0/key.png`,
  );
});

// The minimum here is 1.25em. Numbers are compared without their units: 0.8 is raised, while 14
// from "14px" counts as larger. The third text has a styled start further in but not at its
// beginning, so it stays as it is.
test.each([
  ['<p><span style="font-size:0.8em">a</span></p><p>b</p>', '<p><span style="font-size: 1.25em;">a</span></p><p>b</p>'],
  ['<p><span style="font-size:14px">a</span></p>', '<p><span style="font-size:14px">a</span></p>'],
  ['<p>a</p><p><span>b</span></p>', '<p>a</p><p><span>b</span></p>'],
  ['<p>a</p>', '<p style="font-size:1.25em;">a</p>'],
])('the letters of %s are raised to %s', (text, raised) => expect(qspatch.changeFontSize({ text })).toBe(raised));

test('options to match are wrapped once, however often their stage is shown', () => {
  const __cdata = JSON.stringify({ question: B, option: { optionsLHS: [B], optionsRHS: [] } });
  const item = { pluginId: 'org.drovan.questionunit.mtf', type: 'mtf', data: { __cdata } };
  const stage = { 'org.drovan.questionset': { 'org.drovan.question': [item] } };
  qspatch.setDefaultFontSize({ stage });
  // The second run finds the sized paragraph at the start of the option and leaves it alone.
  qspatch.setDefaultFontSize({ stage });
  expect(JSON.parse(item.data.__cdata).option.optionsLHS).toEqual([{ text: '<p style="font-size:1.25em;">B</p>' }]);
});

test('the only question of a set, which markup gives without a list, gets larger letters too', () => {
  const data = { __cdata: JSON.stringify({ question: A }) };
  const item = { pluginId: 'org.drovan.questionunit.ftb', type: 'ftb', data };
  qspatch.setDefaultFontSize({ stage: { 'org.drovan.questionset': { 'org.drovan.question': item } } });
  expect(JSON.parse(data.__cdata).question.text).toBe('<p style="font-size:1.25em;">A</p>');
});

const THE = { text: 'the' };
const pair = JSON.stringify([{ 1: value('A') }, { 2: value('B') }]);

// Each row holds the kind, the unit's fields, the result, the last entry of `params` and the
// expected `resvalues`. Numbers count from one. The blank in "ftb" is left out, but "y" keeps its
// number 2. In "reorder" the word "the" occurs twice, with ids 0 and 2, so its two uses are
// reported as 1 and 3 and B as 2. In "sequence" the learner puts order 1 first, which is B, the
// second card rendered, hence 2 before 1.
test.each([
  [
    'mcq',
    {},
    { state: { options: [A, { ...B, isCorrect: true }], val: 1 } },
    { answer: '{"correct":["2"]}' },
    [{ 2: value('B') }],
  ],
  [
    'ftb',
    { _question: { data: { answer: ['x', 'y'] }, config: {} } },
    { values: [{ key: '' }, { key: 'y' }] },
    { eval: 'order' },
    [{ 2: value('y') }],
  ],
  [
    'reorder',
    {},
    {
      state: {
        keys: [
          { ...THE, id: 0 },
          { ...B, id: 1 },
          { ...THE, id: 2 },
        ],
        val: [THE, THE, B],
      },
    },
    { answer: '{"seq":["1","2","3"]}' },
    [{ 1: value('the') }, { 3: value('the') }, { 2: value('B') }],
  ],
  [
    'sequence',
    {},
    {
      state: {
        seq_rendered: [
          { ...A, sequenceOrder: 2 },
          { ...B, sequenceOrder: 1 },
        ],
        val: { seq_rearranged: [1, 2] },
      },
    },
    { answer: '{"seq":["2","1"]}' },
    [{ 2: value('B') }, { 1: value('A') }],
  ],
  [
    'mtf',
    {
      _question: {
        data: {
          option: {
            optionsLHS: [A, B],
            optionsRHS: [
              { ...B, mapIndex: 2 },
              { ...A, mapIndex: 1 },
            ],
          },
        },
      },
      _selectedAnswers: { 0: { mapIndex: 1 }, 1: { mapIndex: 2 } },
    },
    { state: {} },
    { answer: '{"lhs":["1","2"],"rhs":["2","1"]}' },
    [{ lhs: pair }, { rhs: pair }],
  ],
])('the answer to a question of the kind %s reaches the app', async (unit, plugin, result, expected, resvalues) => {
  const { lesson, logger, own, patch } = await withQuestionSet(unit, '1.0', plugin);
  patch.telemetryPatch();
  logger.logAssessEnd({ eval: true, score: 1, ...result });
  await expect.poll(() => lesson.events('ASSESS')).toHaveLength(1);
  const { edata } = lesson.events('ASSESS')[0];
  expect(edata).toMatchObject({ pass: 'Yes', score: 1, resvalues, item: { title: 'Rain', type: unit } });
  // The entries before the last describe the options; the last one tells the right answer or how
  // it is judged.
  expect((edata['item'] as { params: object[] }).params.at(-1)).toEqual(expected);
  expect(own).not.toHaveBeenCalled();
});

test("an answer that can't be read is left to the question set, once", async () => {
  const { lesson, logger, own, patch } = await withQuestionSet('mcq', '1.1');
  patch.telemetryPatch();
  // Patching twice must not stack: one failure gives one ERROR event and one call of the own
  // method.
  patch.telemetryPatch();
  logger.logAssessEnd({ eval: true, score: 1 });
  expect(own).toHaveBeenCalledOnce();
  await expect.poll(() => lesson.events('ERROR')).toHaveLength(1);
});

test('a version that needs no patch keeps its own telemetry', async () => {
  const { logger, own, patch } = await withQuestionSet('mcq', '1.2');
  // Version 1.1 of the same unit is patched above. For 1.2 the call returns false and the logger
  // keeps the very same function.
  expect([patch.telemetryPatch(), logger.logAssessEnd]).toEqual([false, own]);
});
