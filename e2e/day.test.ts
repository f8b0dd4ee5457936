/*
 * Plays whole days of teachers and pupils, each as one long test across many screens, with a
 * connection that comes and goes. Each test opens a logbook at its start and closes it near its
 * end with the deeds and plays that it expects; two of them go on to examine the events that
 * closing returns. The order of steps matters: what is used offline has to be downloaded before
 * the connection goes.
 */
import { scan, useCamera } from './camera';
import { expect, test } from './fixtures';
import { Logbook } from './logbook';
import { LessonStage } from './screens/lesson-stage';
import { answerLeafQuiz, LEAF_QUIZ } from './screens/reports';

// Holds for the whole file: each test gets a fresh film before it and has it removed after, though
// only the first one scans.
useCamera();
test.beforeEach(() => test.slow());

test('a new teacher scans a code, downloads its book, and teaches from it in a village without a connection', async ({
  app,
  baseURL,
}) => {
  const { scanResult, textbook, downloads, player } = app;
  const logbook = await Logbook.open(app);
  await app.languageScreen.choose();
  await app.roleScreen.choose();
  await app.permissionScreen.skip();
  // Writes this address into the film that the camera plays, then taps the scan on the class
  // screen, so the class isn't chosen by hand.
  await scan(app, `${baseURL}/zorv/WA7E01`);
  await scanResult.openBookAt('The Water Cycle in One Minute');

  await textbook.downloadAll();
  await textbook.downloaded();
  await expect(textbook.button('DOWNLOAD'), 'for what has not come').toHaveCount(0);
  // Lessons that fail to come are told of in a toast, so an empty list speaks for a complete book.
  expect(await app.toasts()).toEqual([]);
  await textbook.button('BACK').click();
  await scanResult.shown();
  await scanResult.button('BACK').click();
  // The scan was a detour from the first start, whose remaining question still waits behind it.
  await app.districtScreen.submit();
  await app.library.shown();

  await app.goOffline();
  // Started anew offline, the app has only what is on the phone.
  await app.restart();
  await expect(app.library.offlineNotice).toBeVisible();
  await downloads.open('A Year of Water');

  await textbook.use('Where Water Comes From', 'water-reader', async () => {
    await expect(player.frame.locator('.page canvas').first()).toBeVisible();
    await player.control('Next').click();
    await expect(player.frame.getByLabel('Page', { exact: true })).toHaveValue('2');
  });
  await textbook.use('Where Water Comes From', 'water-cycle', () => player.watchUntil(1));
  await textbook.use('Where Water Comes From', 'water-check', async () => {
    const stage = new LessonStage(player);
    await stage.shown('story');
    await player.control('Next').click();
    await stage.answer('Evaporation');
    await stage.see('Tiny drops of water');
  });
  await textbook.use('Measuring the Rain', 'rain-gauge', async () => {
    await player.webPage.getByRole('button', { name: '10 mm', exact: true }).click();
    await player.webPage.getByRole('button', { name: 'Empty the gauge' }).click();
  });
  await textbook.use('Measuring the Rain', 'drop-story', async () => {
    await expect(player.frame.getByText(/^1 of [1-9]/)).toBeVisible();
    await player.control('Next').click();
    await expect(player.frame.getByText(/^2 of [1-9]/)).toBeVisible();
  });
  await textbook.use('Water at Home and in the Fields', 'water-states', async () => {
    await player.webPage.getByRole('button', { name: 'Solid' }).click();
    await expect(player.webPage.getByRole('status')).toContainText('Right!');
  });

  // One play for each lesson used above, in the same order.
  await logbook.close({
    deeds: ['qr-code-scan-success'],
    plays: ['water-reader', 'water-cycle', 'water-check', 'rain-gauge', 'drop-story', 'water-states'],
  });
});

test("three pupils take a quiz on their teacher's phone; she reads their report and saves it", async ({
  guest: app,
}) => {
  const { lesson, player, users, downloads, reports, report } = app;
  const logbook = await Logbook.open(app);
  await app.outside.openInSecondTab(`/play/content/${LEAF_QUIZ.id}`);
  await lesson.download();
  // The button to delete shows that the quiz is on the phone; going offline any earlier could
  // leave nothing to play.
  await expect(lesson.button('DELETE')).toBeVisible();

  await app.goOffline();
  await users.open();
  await users.createFirstPupil('Asha');
  await users.createPupil('Bilal');
  await users.createPupil('मीरा');
  await users.createGroup('Ants', 'Asha', 'Bilal', 'मीरा');

  await app.restart();
  await downloads.open(LEAF_QUIZ.name);
  await lesson.playAs('Asha');
  await answerLeafQuiz(app, ['Leaf', 'Water', 'Air', 'Flower', 'Oxygen']);
  await player.replayAs('Bilal');
  await answerLeafQuiz(app, ['Root', 'Water', 'Salt', 'Flower', 'Smoke']);
  await player.replayAs('मीरा');
  await answerLeafQuiz(app, ['Leaf', 'Light', 'Warmth', 'Bark', 'Oxygen']);
  await player.control('Exit').click();
  await player.closed();
  await app.library.shown();
  // All three plays have to be logged before the user is switched.
  await logbook.untilPlayed(3);

  await users.open();
  // Reports are read as Guest1, no longer as the pupil who played last.
  await users.submit('SWITCH_ACCOUNT', 'Guest1');
  await app.library.shown();
  await reports.open();
  await reports.openGroup('Ants');
  await reports.content(LEAF_QUIZ.name).click();
  await report.shown();
  const rows = await report.rows();
  // Columns 0 and 2 are the name and the score. Sorting makes the order of the rows on the screen
  // irrelevant.
  expect(rows.map(([name, , score]) => `${name} ${score}`).sort()).toEqual(['Asha 14.5', 'Bilal 3', 'मीरा 11.5']);
  const { lines } = await report.download();
  expect(lines).toEqual(expect.arrayContaining(rows));

  const events = await logbook.close({
    deeds: [...Array(3).fill('create-user-success'), 'create-group-success', 'download-report-clicked'],
    plays: Array(3).fill(LEAF_QUIZ.id),
  });
  // The server knows each answer as that of the pupil whom the file names for it.
  const answers = events.filter(({ eid }) => eid === 'ASSESS');
  // Three pupils with five answers each make the last 15 lines. parseFloat keeps the number at the
  // start of the result and drops what follows it, so that it can be compared with the plain score
  // of the event.
  const inFile = lines.slice(-15).map(([, uid, , , result]) => `${uid} ${parseFloat(result)}`);
  expect(answers.map(({ actor, edata }) => `${actor.id} ${edata['score']}`).sort()).toEqual(inFile.sort());
});

test('a teacher signs in, finishes a course in two days on a line that comes and goes, and opens her certificate', async ({
  guest: app,
}) => {
  const { signInCard, courses, course, player, dataSync, profile } = app;
  const name = 'Teaching about Water';
  const logbook = await Logbook.open(app);
  const received = course.watchPlatform();
  await courses.openTab();
  await signInCard.signIn(await signInCard.newAccount('suresh.pillai'));
  await app.expectToast('Welcome back, Suresh!');
  await courses.card('New courses', name).click();
  await course.join();
  await expect(course.percent(0)).toBeVisible();
  await course.downloadAll();

  await app.goOffline();
  await course.play('Read', 'well-depth');
  await course.readSheet();
  await expect(course.percent(33)).toBeVisible();

  // In the evening the line carries her telemetry to the server, but not the answer back, whoever has sent it.
  await dataSync.loseAnswers();
  // The server will now hold events that the phone still takes for unsent, and so may send again
  // the next day.
  await app.goOnline();
  await course.back();
  await dataSync.open();
  await dataSync.syncWithoutAnswer();
  await app.goOffline();

  // This time parts the two days: the events are held against it at the end.
  const morning = await app.restartNextDay();
  // Her session has run out overnight, which the app learns from a refusal.
  logbook.expectFailing(/status of 401/);
  await courses.openTab();
  await courses.myCourse(name).click();
  await expect(course.percent(33)).toBeVisible();
  await course.play('Watch', 'water-cycle');
  // A fifth of its minute is enough.
  await course.watchFilm(18);
  await expect(course.percent(66)).toBeVisible();

  await app.goOnline();
  const stage = new LessonStage(player);
  await course.play('Check Yourself', 'water-exam');
  await stage.shown('story');
  await player.control('Next').click();
  await stage.answer('Millimetres');
  // Makes sure that the platform knows of the quiz while it is still running; the other two
  // answers are given offline.
  await expect.poll(() => received.states.map(({ contentId }) => contentId)).toContain('water-exam');
  await app.goOffline();
  await stage.answer('Boiled water');
  await stage.answer('Letting rain soak in');
  await expect(player.endPage).toContainText('Your score is 3/3');
  await course.leaveEndPage();
  await expect(course.completion).toBeVisible();

  await app.goOnline();
  await course.back();
  await profile.open();
  expect(await profile.certificate()).toMatch(/Suresh Pillai[^]*Teaching about Water/);
  // The answers go in a request of their own.
  await expect
    .poll(() => received.attempts)
    .toMatchObject([{ contentId: 'water-exam', events: Array(3).fill({ edata: { score: 1 } }) }]);

  const events = await logbook.close({
    deeds: ['login-success', 'enroll-success', 'download-certificate-clicked'],
    plays: ['well-depth', 'water-cycle', 'water-exam'],
  });
  // Keeps only the ends of contents that carry a summary. A lesson reported twice would make the
  // list below longer than three.
  const ends = events.filter(({ eid, edata }) => eid === 'END' && edata['summary'] && edata['type'] === 'content');
  // The film was the second lesson. It was watched for 18 seconds, and a bound of 17 leaves a
  // little room.
  expect(ends[1].edata['duration'], 'the seconds of the film').toBeGreaterThan(17);
  expect(ends.map(({ ets }) => (ets < morning ? 'first day' : 'second day'))).toEqual([
    'first day',
    'second day',
    'second day',
  ]);
});

test('a teacher passes a book and her class to a second phone, while neither has a connection', async ({
  guest: app,
  secondPhone: other,
}) => {
  const logbook = await Logbook.open(app);
  const otherLogbook = await Logbook.open(await other.startAs({}));
  // Installed while there is still a connection, as this phone is offline from the next line to
  // the end.
  await other.outside.install();
  await other.goOffline();
  await app.library.open('Numbers and Shapes Mathematics Class 8');
  await app.textbook.downloadAll();
  await app.textbook.downloaded();

  await app.goOffline();
  const book = await app.textbook.saveAsFile();
  await app.users.open();
  await app.users.createFirstPupil('Asha');
  await app.users.createPupil('Bilal');
  await app.users.createGroup('Ants', 'Asha', 'Bilal');
  await app.users.button('SHARE').click();
  const pupils = await app.shareUsers.save('Ants');

  // The two files are all that passes between the phones. The toast is awaited before the book is
  // dropped, so that the pupils are in by then.
  await other.outside.drop(pupils.name, [...pupils.bytes]);
  await other.expectToast(other.text('CONTENT_IMPORTED'));
  await other.outside.drop(book.name, [...book.bytes]);
  await other.outside.load();
  await other.textbook.shown();

  await other.users.open();
  await other.users.openGroup('Ants');
  await expect(other.group.names).toHaveCount(2);
  // A pupil who was made on the first phone becomes the user on this one.
  await other.group.submit('SWITCH_ACCOUNT', 'Bilal');
  await other.library.shown();
  await other.downloads.open('Numbers and Shapes');
  await other.textbook.use('Squares and Square Roots', 'squares', () =>
    expect(other.player.webPage.getByText('The Pattern of Square Numbers').first()).toBeVisible(),
  );
  await other.textbook.use('Equations', 'balance', () => new LessonStage(other.player).shown('story'));

  // Nothing was played on the first phone, so its list of plays is empty.
  await logbook.close({ deeds: ['share-content-success', 'share-usergroup-success'], plays: [] });
  await otherLogbook.close({ deeds: ['ContentImport-Success', 'switch-user-success'], plays: ['squares', 'balance'] });
});
