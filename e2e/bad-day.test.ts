// A long day: SEED=any STEPS=2000 npm run e2e e2e/bad-day.test.ts
// A seed repeats the throws of the dice; what they meet also depends on the machine's speed.
import { rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { addClass } from '../src/testing/class';
import { fakeCamera, writeFilm } from '../tools/camera-film.mjs';
import { launchOptions } from '../tools/setup.mjs';
import type { App } from './app';
import { Dice } from './bad-day/dice';
import { Monkey } from './bad-day/monkey';
import { CODES } from './bad-day/repertoire';
import { test } from './fixtures';
import { LEAF_QUIZ } from './screens/reports';

const { SEED = '1', STEPS = '50' } = process.env;

/** Each worker has a browser of its own. */
const FILM = join(tmpdir(), `quorvel-bad-day-${process.pid}.y4m`);
/** Lessons and help texts have links to the world. */
const ONLY_THIS_MACHINE = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost';
const { args, ...browser } = launchOptions();

test.use({
  deviceScaleFactor: 1,
  permissions: ['camera', 'microphone'],
  launchOptions: { ...browser, args: [...args, ...fakeCamera(FILM), ONLY_THIS_MACHINE] },
});
test.afterEach(() => rmSync(FILM));

const USERS: Record<string, (app: App) => Promise<unknown>> = {
  'a newcomer': async (app) => {
    await app.start();
    await app.languageScreen.shown();
  },
  'a guest': (app) => startInLibrary(app),
  'a teacher who is signed in': (app) => startInLibrary(app, 'deepa.menon'),
};

async function startInLibrary(app: App, account?: string): Promise<void> {
  await app.startAs({ account, downloaded: [LEAF_QUIZ.id] });
  await app.withSdk(addClass);
}

for (const [who, start] of Object.entries(USERS)) {
  test(`${who} has a bad day, and meets no error, blank page, endless loader or dead end`, async ({ app, baseURL }) => {
    test.setTimeout(test.info().timeout + Number(STEPS) * 3000);
    const seed = `${SEED} for ${who}`;
    writeFilm(FILM, `${baseURL}/zorv/${new Dice(seed).pick(CODES)}`);
    await start(app);

    const monkey = new Monkey(app, seed);
    await monkey.run(Number(STEPS));
    if (process.env['STEPS']) console.log(monkey.summary);
  });
}
