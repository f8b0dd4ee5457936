import type { App } from './app';
import { expect, test } from './fixtures';
import { preparedForCode } from './stored-content';

const TAPS = [
  ['risen into'],
  [],
  ['warms the', 'waters the', 'saves water'],
  ['Save', 'every', 'drop', 'of', 'rain'],
  ['The sun', 'Vapour', 'Rain falls', 'A plant'],
];

async function answerAll({ player }: App): Promise<void> {
  const lesson = player.frame.frameLocator('#gameArea iframe');
  for (const cards of TAPS) {
    for (const name of cards) await lesson.getByRole('button', { name }).click();
    if (!cards.length) {
      await lesson.getByLabel('Blank 1').fill('cloud');
      await lesson.getByLabel('Blank 2').fill('rain');
    }
    await lesson.getByRole('button', { name: 'Check' }).click();
    await expect(lesson.getByRole('status')).toHaveText('Well done!');
    await lesson.getByRole('button', { name: 'Next' }).click();
  }
  await player.control('Next').click();
}

test('a question set is answered in a stream, and from the device without a connection', async ({ app: start }) => {
  const app = await start.startAs({ downloaded: ['every-drop'] });
  const { page, lesson, player } = app;
  await lesson.open('every-drop');
  await lesson.shown();
  const events = await player.recordEvents();
  await preparedForCode(page);
  await app.goOffline();
  await lesson.play();
  await answerAll(app);
  await expect(player.endPage).toContainText('Your score is 5/5');
  expect((await events('ASSESS')).map(({ edata }) => (edata['item'] as { type: string }).type)).toEqual([
    'mcq',
    'ftb',
    'mtf',
    'reorder',
    'sequence',
  ]);
});

test('a question set is streamed', async ({ guest: app }) => {
  await app.lesson.open('every-drop');
  await app.lesson.play();
  await answerAll(app);
  await expect(app.player.endPage).toContainText('Your score is 5/5');
});
