// The report of a group of 60 on 100 questions, in Urdu: how much later it is painted than the database has its rows, and how soon a
// tap on a column's head is answered on a processor slowed four times.
import { withBuiltApp } from '../tools/server.mjs';
import { IMMEDIATE, openPhone } from './taps.mjs';
import { passFirstStart } from './textbook.mjs';

const ROUNDS = 5;
const [PUPILS, QUESTIONS] = [60, 100];
const PAGE = 'app-group-report-list';

/** Runs in the page: stores the group with its answers, and answers what its reports are asked for with. */
async function addGroup([pupils, questions]) {
  const { dbService, groupService, profileService } = globalThis.quorvel;
  const contentId = 'long-test';
  const uids = [];
  for (let i = 0; i < pupils; i++) {
    const profile = { handle: `${['Asha', 'मीरा', 'زویا'][i % 3]} ${i}`, profileType: 'student', source: 'local' };
    await profileService.createProfile(profile, 'local').forEach(({ uid }) => uids.push(uid));
  }
  let groupId;
  await groupService.createGroup({ name: 'Class 6', gradeValue: {} }).forEach(({ gid }) => (groupId = gid));
  await groupService.addProfilesToGroup({ groupId, uidList: uids }).forEach(() => 0);
  await dbService.executeMany(
    `INSERT INTO learner_assessments (uid, content_id, qid, qindex, score, max_score, time_spent, timestamp, qtitle, qdesc, res)
      VALUES (?, ?, ?, ?, ?, 1, ?, 1, 'Which part of a plant makes its food?', 'The parts of a plant', '[{"Leaf":"true"}]')`,
    uids.flatMap((uid, i) =>
      Array.from({ length: questions }, (_, q) => [
        uid,
        contentId,
        `q${q}`,
        q + 1,
        Number((i * q) % 61 > q % 50),
        i + q,
      ]),
    ),
  );
  await dbService.executeMany(
    "INSERT INTO learner_content_summary (uid, content_id, h_data, total_ts) VALUES (?, ?, '', ?)",
    uids.map((uid, i) => [uid, contentId, 600 + ((i * 37) % pupils) * 20]),
  );
  return { uids, contentId };
}

/** Runs in the page: the time from a tap until so many rows are painted, less that of the query behind them. */
async function timeBeyondQuery({ tapped, rows, operation, request }) {
  const { document, quorvel } = globalThis;
  const asked = performance.now();
  await quorvel.summarizerService[operation](request).forEach(() => 0);
  const start = performance.now();
  document.querySelector(tapped).click();
  do await new Promise(requestAnimationFrame);
  while (document.querySelectorAll('app-group-report-list:not(.ion-page-invisible) tbody tr').length !== rows);
  await new Promise((painted) => setTimeout(painted));
  return performance.now() - start - (start - asked);
}

export async function measure(browser, url) {
  const { page, tap, slowDown } = await openPhone(browser, url);
  await slowDown(1);
  await passFirstStart(page, url);
  const request = await page.evaluate(addGroup, [PUPILS, QUESTIONS]);
  await page.goto(new URL('/reports', url).href);
  await tap('app-segments button:last-child');
  await tap('app-user-row button');

  const views = [
    { name: 'members', tapped: 'app-report-list button', rows: PUPILS, operation: 'getReportsByUser' },
    {
      name: 'questions',
      tapped: `${PAGE} app-segments :last-child`,
      rows: QUESTIONS,
      operation: 'getReportByQuestions',
    },
  ];
  const times = {};
  const keep = (name, time) => (times[`${name} : ${IMMEDIATE} ms`] ??= []).push(time / IMMEDIATE);
  for (let round = 0; round < ROUNDS; round++) {
    for (const view of views) {
      await page.waitForTimeout(1000);
      keep(
        `showing ${view.rows} ${view.name}, beyond the query`,
        await page.evaluate(timeBeyondQuery, { ...view, request }),
      );
      await slowDown(4);
      keep(`sorting ${view.rows} ${view.name}`, await tap(`${PAGE} thead th:last-child button`));
      await slowDown(1);
    }
    await page.keyboard.press('Escape');
    await page.locator(PAGE).waitFor({ state: 'detached' });
  }
  await page.close();
  const median = (list) => list.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)];
  return Object.fromEntries(Object.entries(times).map(([name, list]) => [name, median(list)]));
}

export const bench = (browser) => withBuiltApp((url) => measure(browser, url));
