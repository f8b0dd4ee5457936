/*
 * Plays two lessons from start to end in the player and checks what they leave behind. The story
 * is reached through a textbook and judged by its recorded events. The quiz runs from a downloaded
 * copy with the connection cut and is judged by the score on the end page and in the summary. Both
 * turn pages with the player's controls and use LessonStage to wait for the page they expect,
 * because a step taken too early would hit the page before.
 */
import { expect, test } from './fixtures';
import { LessonStage, type Question } from './screens/lesson-stage';

test.use({ viewport: { width: 844, height: 390 } });

/** The right answers of the quiz, by a word of their question. */
const ANSWERS: Record<string, string[]> = {
  grows: ['Mango'],
  root: ['Carrot'],
  wood: ['Chair'],
  foods: ['Rice', 'Mango'],
  wear: ['Cloth '],
  green: ['leaves'],
  Drag: ['Wood', 'Cotton', 'Jute'],
};

test('a story is streamed from its textbook and read along to its end', async ({ guest: app }) => {
  const { player, textbook } = app;
  const stage = new LessonStage(player);
  // The search for the outline's package is never answered: the lesson is played from the server's table of contents.
  await app.page.route('**/api/content/v1/search', () => undefined);
  await app.openAbove('/collection-detail-qrx', { content: { identifier: 'english1' } });
  await textbook.shown();
  // Recording has to begin before the lesson is played, or its START and first IMPRESSION could be
  // missed.
  const events = await app.player.recordEvents();
  await textbook.unit('Things That Grow').click();
  await textbook.play('seed-story');

  // The words are lit only for a moment each, so they are noted in the frame.
  await stage.shown('s1');
  // The handle refers to the live array inside the frame, so each later jsonValue() also sees the
  // words added since.
  const lit = await stage.canvas.evaluateHandle(() => {
    const words: string[] = [];
    new MutationObserver(() => {
      const word = document.querySelector('.pc-ht-word[style*="background-color"]')?.textContent;
      // A word whose style changes several times in a row is noted once; the same word is noted
      // again after a different one.
      if (word && word !== words.at(-1)) words.push(word);
    }).observe(document.body, { subtree: true, attributeFilter: ['style'] });
    return words;
  });
  await player.control('Next').click();
  await expect.poll(async () => (await lit.jsonValue()).join(' ')).toMatch(/(rain|woke|it) up\.$/);

  const steps = [
    ['Previous', 's1'],
    ['Next', 's2'],
    ['Next', 's3'],
    ['Next', 's4'],
  ];
  // Together with the opening page and the first Next, these steps make the page order s1, s2, s1,
  // s2, s3, s4 that the IMPRESSION events must show.
  for (const [arrow, page] of steps) {
    await player.control(arrow).click();
    await stage.shown(page);
  }
  await player.control('Next').click();
  await player.endPage.getByRole('button', { name: 'Exit' }).click();
  await player.closed();

  // It is stored last.
  await expect.poll(() => events('END')).toMatchObject([{ edata: { summary: [{ progress: 100 }] } }]);
  expect(await events('START')).toMatchObject([{ object: { id: 'seed-story', rollup: { l1: 'english1' } } }]);
  expect(await events('IMPRESSION')).toMatchObject(
    ['s1', 's2', 's1', 's2', 's3', 's4'].map((pageid) => ({ edata: { pageid } })),
  );
  expect(await events('ERROR')).toEqual([]);
});

test('a quiz is answered without a connection, and its score reaches the report', async ({ app }) => {
  const { lesson, player } = await app.startAs({ downloaded: ['plant-gifts'] });
  const stage = new LessonStage(player);
  const submit = player.control(/^Submit$/i);
  const popup = player.frame.locator('.pc-backdrop:visible');
  const field = player.frame.getByLabel('Answer');
  const question = async (type: string, number = 1): Promise<Question> => {
    const current = async () => (await stage.read()).question;
    // Questions are counted from 1 but the stage's index from 0, so question('mmcq', 3) waits for
    // index 2. Checking the type as well keeps a page that is still changing from being read.
    await expect.poll(async () => [(await current())?.type, (await stage.read()).index]).toEqual([type, number - 1]);
    return (await current())!;
  };
  // The first key found in the title wins, and case counts. A title that matches no key makes the
  // test fail here.
  const answersTo = ({ title }: Question) => Object.entries(ANSWERS).find(([word]) => title.includes(word))![1];
  const goOn = async () => {
    await submit.click();
    // Only the popup for a wrong answer has a second button.
    await expect(popup.getByRole('button')).toHaveText(['Next']);
    await popup.getByRole('button', { name: 'Next' }).click();
  };
  await lesson.open('plant-gifts');
  await lesson.shown();
  await app.goOffline();
  await lesson.play();

  await stage.tap('Tree');
  await stage.tap('Check');
  await stage.see('Right! Now go on.');
  await player.control('Next').click();
  await stage.shown('quiz');

  const first = await question('mcq', 1);
  const [right] = answersTo(first);
  await expect(submit).toBeDisabled();
  // The stage's places include the question's own title, so that is left out along with the right
  // answer; what remains is a wrong choice.
  await stage.tap(Object.keys((await stage.read()).places).find((text) => ![right, first.title].includes(text))!);
  await submit.click();
  await popup.getByRole('button', { name: /try again/i }).click();
  await stage.tap(right);
  await goOn();

  for (const [type, number] of [
    ['mcq', 2],
    ['mmcq', 3],
  ] as const) {
    for (const answer of answersTo(await question(type, number))) await stage.tap(answer);
    await goOn();
  }
  const [typed] = answersTo(await question('ftb', 4));
  await field.fill(typed);
  await goOn();

  // Cotton is pushed out by wood, and jute is dropped beside its place: one of three is right.
  await question('mtf', 5);
  // The order matters: Wood has to land on the spot that Cotton already holds in order to push it
  // out.
  await stage.drag('Cotton', [25, 58]);
  await stage.drag('Wood', [25, 58]);
  await stage.drag('Jute', [50, 92]);
  const { places } = await stage.read();
  // Wood now lies higher than Cotton, while Cotton and Jute share one height, so neither of these
  // two is in a place.
  expect(places['Wood'][1]).toBeLessThan(places['Cotton'][1]);
  expect(places['Jute'][1]).toBeCloseTo(places['Cotton'][1]);
  await player.control('Previous').click();
  await expect(field).toHaveValue(typed);
  await question('ftb', 4);
  await player.control('Next').click();
  await question('mtf', 5);
  expect((await stage.read()).places).toEqual(places);
  await submit.click();
  // goOn() would insist on Next as the sole button, which the popup for a wrong answer doesn't
  // satisfy.
  await popup.getByRole('button', { name: 'Next' }).click();

  await stage.see('Well done, you know your plants!');
  await player.control('Next').click();
  await stage.shown('last');
  await stage.tap('Salt');
  await submit.click();
  await expect(player.endPage).toContainText(/7\s*\/\s*10/);
  const { uid } = await app.ask((sdk) => sdk.profileService.getActiveProfileSession());
  const report = () => app.ask((sdk, uids) => sdk.summarizerService.getSummary({ uids }), [uid]);
  await expect.poll(report).toMatchObject([{ contentId: 'plant-gifts', noOfQuestions: 7, totalScore: 7 }]);
});
