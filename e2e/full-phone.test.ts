import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type CDPSession, chromium } from '@playwright/test';
import type { QuorvelSdk } from '../sdk/quorvel-sdk';
import { download } from '../sdk/testing/situations';
import { addClass } from '../src/testing/class';
import { App } from './app';
import { expect, test as base } from './fixtures';
import { untilKept } from './kept';
import { reserve } from './reserve';
import { LessonStage } from './screens/lesson-stage';
import { answerLeafQuiz, LEAF_QUIZ } from './screens/reports';

/** The size of the reserve. */
const WHOLE = 6 * 1024 * 1024;
const EVENT = { type: 'test', level: 'INFO', message: '', pageId: '', params: [], env: 'test' };

/** Leaves the phone only so many bytes of free space; without a number, all that it has. */
type LeaveRoom = (bytes?: number) => Promise<void>;

/** Only a profile on the disk holds the app's database to its quota. */
const test = base.extend<{ phone: App; leaveRoom: LeaveRoom }>({
  phone: async ({ baseURL, launchOptions, viewport, isMobile, hasTouch }, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'quorvel-'));
    const settings = { ...launchOptions, baseURL, viewport, isMobile, hasTouch };
    const context = await chromium.launchPersistentContext(folder, settings);
    await use(new App(context.pages()[0]));
    await context.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  },
  leaveRoom: async ({ phone }, use) => {
    let devTools: CDPSession | undefined;
    await use(async (bytes) => {
      devTools ??= await phone.page.context().newCDPSession(phone.page);
      const { origin } = new URL(phone.page.url());
      const { usage } = await devTools.send('Storage.getUsageAndQuota', { origin });
      const quotaSize = bytes === undefined ? undefined : usage + bytes;
      await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
    });
  },
});

/** Makes a lesson on the phone as large as a film: its deletion frees some room. */
async function enlarge(id: string): Promise<void> {
  let folder = await navigator.storage.getDirectory();
  for (const name of ['device', 'internal', 'files', 'content', id]) folder = await folder.getDirectoryHandle(name);
  const writer = await (await folder.getFileHandle('film', { create: true })).createWritable();
  await writer.write(new Uint8Array(10_000_000));
  await writer.close();
}

/** Stores what counts as the user's own until there is no room left, not even in the reserve. */
async function useUp({ dbService }: QuorvelSdk): Promise<void> {
  for (const size of [500_000, 50_000, 5000, 10]) {
    const store = () => dbService.execute(`INSERT INTO no_sql (key, value) VALUES ('filling', randomblob(${size}))`);
    let isFull = false;
    while (!isFull) await store().catch(() => (isFull = true));
  }
}

/** Stores telemetry until there is no room for one event more. Answers how many there was room for. */
async function fillDatabase({ telemetryService }: QuorvelSdk, event: typeof EVENT): Promise<number> {
  let stored = 0;
  for (const size of [100_000, 10_000, 10]) {
    const store = () => telemetryService.log({ ...event, message: 'x'.repeat(size) }).forEach(() => void stored++);
    let isFull = false;
    while (!isFull) await store().catch(() => (isFull = true));
  }
  return stored;
}

/** Each learner's marks, answers and whether the play has its time, as the reports find them. */
const results = async (app: App) => {
  const rows = await app.withSdk((sdk) =>
    sdk.dbService.execute<{ handle: string; result: string }>(
      `SELECT handle, SUM(score) || ' for ' || COUNT(*) || iif(total_ts > 0, '', ', cut off') AS result FROM profiles
        JOIN learner_assessments USING (uid) LEFT JOIN learner_content_summary USING (uid, content_id) GROUP BY uid`,
    ),
  );
  return Object.fromEntries(rows.map(({ handle, result }) => [handle, result]));
};

const ALL_RIGHT = ['Leaf', 'Water', 'Air', 'Flower', 'Oxygen'];
const POOR = ['Root', 'Water', 'Salt', 'Flower', 'Smoke'];

test('pupils play in turn on a phone without room: whole results stay, and all goes on when room comes', async ({
  phone: app,
  leaveRoom,
}) => {
  const { page, lesson, player, users, reports } = await app.startAs({ downloaded: [LEAF_QUIZ.id] });
  await app.withSdk(addClass);
  const earlier = await results(app);
  await untilKept(page);
  await expect.poll(() => page.evaluate(reserve)).toBe(WHOLE);
  await leaveRoom(0);
  await lesson.open(LEAF_QUIZ.id);
  await lesson.shown();
  await app.withSdk(fillDatabase, EVENT);

  await lesson.playAs('ravi');
  await answerLeafQuiz(app);
  await player.replayAs('मीरा');
  await answerLeafQuiz(app, ALL_RIGHT);
  await player.replayAs('Asha');
  const stage = new LessonStage(player);
  await stage.tap('Root');
  await player.control(/^Submit$/i).click();
  // Her first answer alone doesn't take the place of the five that she has given before.
  const now = { ...earlier, ravi: '12.5 for 5', मीरा: '14.5 for 5' };
  await expect.poll(() => results(app)).toEqual(now);

  await app.start();
  await app.library.shown();
  expect(await results(app)).toEqual(now);
  await users.open();
  await users.createPupil('Binu');
  await users.createGroup('Ants', 'Binu', 'Asha');
  await users.button('USERS').click();
  await users.button('SHARE').click();
  const { bytes } = await app.shareUsers.save('ravi');
  expect(bytes.includes('ravi')).toBe(true);

  await leaveRoom();
  const store = () => app.ask((sdk, event) => sdk.telemetryService.log(event), EVENT).catch(() => false);
  await expect.poll(store).toBe(true);
  expect(await page.evaluate(reserve)).toBe(WHOLE);
  await app.withSdk(download, 'water-cycle');
  await reports.open();
  await reports.openUser('ravi');
  await expect(reports.content(LEAF_QUIZ.name)).toContainText('Scored: 12.5 /15');
});

test("a phone that has used up its reserve starts, tells of a result that it can't keep, and deletes", async ({
  phone: app,
  leaveRoom,
}) => {
  const { page, lesson, downloads } = await app.startAs({ downloaded: [LEAF_QUIZ.id, 'water-cycle'] });
  await app.withSdk(addClass);
  const earlier = await results(app);
  await untilKept(page);
  await expect.poll(() => page.evaluate(reserve)).toBe(WHOLE);
  await page.evaluate(enlarge, 'water-cycle');
  await leaveRoom(0);
  await app.withSdk(useUp);
  // Without the app, whose database holds some more room than it uses.
  await page.goto('/samples');
  await leaveRoom(0);
  await app.start();
  await app.library.shown();

  await lesson.open(LEAF_QUIZ.id);
  await lesson.shown();
  await leaveRoom(0);
  await app.withSdk(useUp);
  await lesson.playAs('Asha');
  await answerLeafQuiz(app, POOR);
  await app.expectToast(app.text('RESULT_NOT_SAVED'));
  expect(await results(app)).toEqual(earlier);

  await app.start();
  await downloads.visit();
  await downloads.delete('Water Cycle');
  await expect(downloads.cards).toHaveCount(1);
  await expect.poll(() => page.evaluate(reserve)).toBeGreaterThan(0);
});
