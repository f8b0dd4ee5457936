/*
 * Plays through what a teacher does with pupils and groups: making them, handing over the phone,
 * playing in a pupil's name and carrying results to another phone. The tests work through the
 * screens and look into the database where the screens cannot tell whether a play is stored yet.
 * Results travel as a file: `shareUsers.save` gives its name and bytes, and `outside.drop` brings
 * these to the other phone.
 */
import { addClass } from '../src/testing/class';
import { App } from './app';
import { expect, test } from './fixtures';
import { answerLeafQuiz, LEAF_QUIZ } from './screens/reports';

test('a teacher makes a class on one phone, and gives the phone to a pupil', async ({ guest: app }) => {
  const { page, users, groupForm, group, members } = app;
  await users.open();
  await users.createFirstPupil('Asha');
  await users.createPupil('Bilal');
  await users.createPupil('मीरा');
  await expect(users.names).toHaveText(['Guest1', 'Asha', 'Bilal', 'मीरा']);

  await users.createGroup('Ants', 'Asha', 'Bilal');
  await users.openGroup('Ants');
  await group.fromMenu('EDIT_GROUP');
  await groupForm.submit('SAVE', 'Bees');
  await expect(group.title).toHaveText('Bees');
  await page.reload();
  await expect(group.title).toHaveText('Bees');
  await group.fromMenu('ADD_USERS');
  await members.submit('ADD_USERS_TO_GROUP', 'मीरा');
  await group.fromMenu('DELETE', 'Bilal');
  await group.answer('YES');
  // Asha and Bilal, with मीरा added and Bilal taken out, leave two.
  await expect(group.names).toHaveCount(2);
  await expect(group.row('Asha')).toBeVisible();

  await group.submit('SWITCH_ACCOUNT', 'मीरा');
  await app.library.shown();
  await app.shell.openTab('Profile');
  // The `s` flag lets the dots run across line breaks between name, role and class.
  await expect(page.locator('app-guest-profile')).toContainText(/मीरा.*Student.*Class 8/s);

  // A bookmark of a screen that needs its group leads to the list.
  await app.start('/user-and-groups/group-details;n=1');
  // The pupil who has the phone now stands first in the list, where Guest1 stood before.
  await expect(users.names.first()).toHaveText('मीरा');
});

test("played as a pupil, with two lessons in the history: one player opens, and the answers are the pupil's", async ({
  app,
}) => {
  const { page, lesson, player, reports } = await app.startAs({ downloaded: [LEAF_QUIZ.id] });
  await app.withSdk(addClass);
  await lesson.open('well-depth');
  await lesson.shown();
  await app.outside.openInSecondTab(`/play/content/${LEAF_QUIZ.id}`);
  // The lesson opened first is still there, hidden below the second, so two pages of lessons are
  // alive when play begins.
  await expect(page.locator('app-content-details.ion-page-hidden')).toHaveCount(1);
  await expect(lesson.title).toHaveText(LEAF_QUIZ.name);

  await lesson.playAs('ravi');
  await answerLeafQuiz(app);
  // Checked while the play is still open: with two lessons in the history, each could have brought
  // up a player of its own.
  await expect(player.landmark).toHaveCount(1);
  await player.control('Exit').click();
  await player.closed();
  await app.library.shown();
  await app.shell.openTab('Profile');
  await expect(page.getByRole('heading', { name: 'Ravi' })).toBeVisible();

  // The play's time is stored last, and a new address would cut that short.
  const plays = () => app.withSdk((sdk) => sdk.dbService.read({ table: 'learner_content_summary' }));
  await expect.poll(plays).toHaveLength(6);
  await reports.open();
  await reports.openUser('ravi');
  await expect(reports.content(LEAF_QUIZ.name)).toContainText('Scored: 12.5 /15');
});

test('a pupil and a group move to another phone with their answers, and nothing of the others does', async ({
  guest: app,
  browser,
  baseURL,
}) => {
  const { pupils } = await app.withSdk(addClass);
  await app.users.open();
  await app.users.button('SHARE').click();
  const { name, bytes } = await app.shareUsers.save('Bilal', 'Sunflowers');
  // Searches the raw bytes for the name or the id, so a pupil counts as present even if just one
  // of them got into the file.
  const isInFile = ([handle, uid]: [string, string]) => bytes.includes(handle) || bytes.includes(uid);
  // Two choices give three pupils: Bilal by himself, and the two members of Sunflowers.
  expect(Object.keys(Object.fromEntries(Object.entries(pupils).filter(isInFile)))).toEqual(['Asha', 'मीरा', 'Bilal']);
  expect(bytes.includes('Rivers')).toBe(false);

  // A new context has its own storage and so serves as another phone. It is made here, hence it is
  // also closed here.
  const context = await browser.newContext({ baseURL });
  const other = await new App(await context.newPage()).startAs({ downloaded: [LEAF_QUIZ.id] });
  await other.outside.drop(name, [...bytes]);
  await other.expectToast(other.text('CONTENT_IMPORTED'));
  await other.users.open();
  await expect(other.users.names).toHaveText(['Guest1', 'Asha', 'Bilal', 'मीरा']);
  await other.users.openGroup('Sunflowers');
  await expect(other.group.names).toHaveCount(2);
  await other.reports.open();
  await other.reports.openUser('Asha');
  await expect(other.reports.content(LEAF_QUIZ.name)).toContainText('Scored: 14.5 /15');
  await context.close();
});

test('of results from a phone that was a day ahead, and from later on, the newest play counts on the phone of the teacher', async ({
  app,
  secondPhone,
}) => {
  const day = 24 * 60 * 60 * 1000;
  const plays = () => app.withSdk((sdk) => sdk.dbService.read({ table: 'learner_content_summary' }));
  const playAndShare = async (answers?: string[]) => {
    await app.lesson.open(LEAF_QUIZ.id);
    await app.lesson.play();
    await answerLeafQuiz(app, answers);
    // The table has one row for the lesson after either play, hence the same count in both rounds.
    await expect.poll(plays).toHaveLength(1);
    await app.users.open();
    await app.users.button('SHARE').click();
    return app.shareUsers.save('Guest1');
  };
  // The clock is moved before the app starts, so the whole first round is dated a day ahead.
  await app.moveClock(day);
  await app.startAs({ downloaded: [LEAF_QUIZ.id] });
  const early = await playAndShare();
  // Set back by the same day, the clock dates the second play before the first, although it is the
  // later one. By dates alone the first would win.
  await app.moveClock(-day);
  const late = await playAndShare(['Leaf', 'Water', 'Air', 'Flower', 'Oxygen']);

  const teacher = await secondPhone.startAs({ downloaded: [LEAF_QUIZ.id] });
  const load = ({ name, bytes }: typeof early) => teacher.outside.drop(name, [...bytes]);
  const expectScore = async (score: string) => {
    await teacher.reports.open();
    // The pupil is Guest1 on his own phone and Guest2 on the teacher's.
    await teacher.reports.openUser('Guest2');
    await expect(teacher.reports.content(LEAF_QUIZ.name)).toContainText(`Scored: ${score} /15`);
  };
  await load(early);
  await teacher.expectToast(teacher.text('CONTENT_IMPORTED'));
  await expectScore('12.5');
  await load(late);
  // The first file has made this pupil known here, so the second one is loaded only after the
  // question is answered.
  await expect(teacher.page.getByRole('dialog')).toContainText('Guest2');
  await teacher.users.answer('LOAD');
  await teacher.expectToast(teacher.text('CONTENT_IMPORTED'));
  await expectScore('14.5');
  // Loading the older file once more must not bring its 12.5 back.
  await load(early);
  await teacher.expectToast(teacher.text('FILE_HAS_NO_NEWS'));
  await expectScore('14.5');
});
