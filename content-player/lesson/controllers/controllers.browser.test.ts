/*
 * Checks the controllers from declaration to report: how items are drawn and numbered, how answers
 * are judged and sent to telemetry, how feedback is chosen, and how data is walked through and
 * written. Most tests declare their data inline, so it is loaded as soon as the controller is
 * made. The last one goes through a mocked fetch to check preloading and the end of a lesson. The
 * registry is shared by the whole page, so it is emptied after every test.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { cleanUpControllers, ControllerManager, preloadControllerFiles, type ItemController } from '.';
import { GlobalContext } from '../../core/global-context';
import { TelemetryService } from '../../telemetry/telemetry-service';

// The error list is emptied as well; a leftover entry would break the test that compares it
// exactly.
afterEach(() => {
  cleanUpControllers();
  vi.restoreAllMocks();
});

/**
 * The concept without an identifier must drop out of the report. The second option has no content,
 * so it is reported as "option1", the name that the response refers to.
 */
const question = (identifier: string) => ({
  identifier,
  type: 'Mcq',
  concepts: '[{"identifier":"plants"},{}]',
  responses: [{ values: { option1: 'true' }, mmc: ['mixes up'] }],
  options: [{ value: { text: 'cat' }, answer: true }, { value: {} }],
});

/**
 * "missing" has no items and is passed over; the count "5" is a text and exceeds the two items of
 * B.
 */
const quiz = (settings: object = {}) => ({
  item_sets: [
    { id: 'A', count: 2 },
    { id: 'missing', count: 1 },
    { id: 'B', count: '5' },
  ],
  items: { A: ['a1', 'a2', 'a3'].map(question), B: ['b1', 'b2'].map(question) },
  shuffle: false,
  optionShuffle: false,
  ...settings,
});

/**
 * Without the reset, equal data under the same id would give back the controller of an earlier
 * call, with its position and answers.
 */
function items(data: object): ItemController {
  ControllerManager.reset();
  return ControllerManager.get({ type: 'items', id: 'q', __cdata: data }) as ItemController;
}

it('draws items from their sets, each numbered by its place in them', () => {
  const drawn = (settings: object) => items(quiz(settings))._model!.map((item) => `${item.identifier}:${item.qindex}`);
  // A has three items though two are drawn, so B starts at 4.
  expect(drawn({})).toEqual(['a1:1', 'a2:2', 'b1:4', 'b2:5']);
  expect(drawn({ total_items: 3 })).toHaveLength(3);
  // An undefined switch falls back to shuffling. Each of the three items comes first with a chance
  // of 1/3, so a hundred draws practically never miss one.
  const firsts = Array.from({ length: 100 }, () => drawn({ shuffle: undefined })[0]);
  expect(new Set(firsts)).toEqual(new Set(['a1:1', 'a2:2', 'a3:3']));
});

it('reports an answer, and leaves the document as it was', () => {
  const assessEnd = vi.spyOn(TelemetryService, 'assessEnd');
  const data = quiz();
  const controller = items(data);
  controller.next();
  controller.setModelValue('options[1]', true, 'selected');
  expect(controller.evalItem()?.pass).toBe(false);
  expect(assessEnd.mock.calls[0][1]).toMatchObject({
    res: [{ option1: 'true' }],
    mmc: ['mixes up'],
    mc: ['plants'],
    qindex: 1,
  });
  // Drawing and answering write into the items; equality with a fresh quiz shows that they wrote
  // into a copy.
  expect(data).toEqual(quiz());
});

it('prefers a registered evaluator, and survives one that gives nothing', () => {
  GlobalContext.registerEval['mcq'] = { evaluate: () => undefined, reset: () => undefined };
  // Works without next(): before the start, the model is the first item.
  const result = items(quiz()).evalItem();
  delete GlobalContext.registerEval['mcq'];
  expect(result).toBeUndefined();
  expect(ControllerManager.getErrors()).toEqual([expect.stringContaining('OE_ASSESS_END')]);
});

it.each([
  [29, 100, 'middle'],
  [1, 2, 'high'],
  [0, 2, 'low'],
  [1, undefined, undefined],
])('gives for %s of %s the message %s', (score, max_score, asset) => {
  // 50 lies in both "middle" and "high", and the later range wins. A maximum of 0 counts as 100,
  // and a missing minimum as 0. Without a max_score no range fits.
  const ranges = { low: { max: 28 }, middle: { min: 29, max: 50 }, high: { min: 50, max: 0 } };
  const feedback = Object.entries(ranges).map(([asset, range]) => ({ range, message: { asset } }));
  const controller = items(quiz({ max_score, feedback }));
  controller._model![0].score = score;
  expect(controller.feedback()?.asset).toBe(asset);
});

it('moves through data and falls back to the inner model', () => {
  const __cdata = '{"model":[{"n":1},{"n":0,"model":{"n":7}}]}';
  const data = ControllerManager.get({ type: 'data', id: 'd', __cdata })!;
  expect([data.getModelValue('n'), data.next(), data.next(), data.next()]).toEqual([1, { n: 1 }, { n: 7 }, undefined]);
  // Leaves the index at 1, since 0 changes nothing.
  data.setIndex(0);
  // The entry's own n is 0, which does not count as true, so the value goes into the inner model.
  data.setModelValue('n', 8);
  expect(data.getModel()).toEqual({ n: 0, model: { n: 8 } });
  data.decrIndex(5);
  expect(data._index).toBe(-1);
});

it('has preloaded files at hand for every play, and drops a file that comes after its lesson', async () => {
  // A new response for each call, because a body can be read only once.
  const fetched = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json(quiz()));
  const controller = { type: 'items', id: 'q' };
  // Theme and stage name the same file, which must be fetched once.
  await preloadControllerFiles({ controller, stage: { id: 's', controller } }, '/lesson/');
  ControllerManager.get(controller, '/lesson')!.setModelValue('score', 3);
  ControllerManager.reset();
  // Gets its own copy of the stored data, so the score written in the first play is gone.
  const replayed = ControllerManager.get(controller, '/lesson')!;
  expect([replayed.getCount(), replayed.getModelValue('score')]).toEqual([4, undefined]);
  expect(fetched.mock.calls.map(([address]) => address)).toEqual(['/lesson/items/q.json']);

  const late = ControllerManager.get({ type: 'data', id: 'late' }, '/lesson')!;
  cleanUpControllers();
  const next = ControllerManager.get({ type: 'data', id: 'next' }, '/other')!;
  // The request for "late" began first, so by the time "next" has loaded, it has had its chance to
  // arrive.
  await expect.poll(() => next._loaded).toBe(true);
  expect(late._loaded).toBe(false);
});
