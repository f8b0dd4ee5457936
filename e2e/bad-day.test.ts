// A long day: SEED=any STEPS=2000 npm run e2e e2e/bad-day.test.ts
// A seed repeats the throws of the dice; what they meet also depends on the machine's speed.
import { rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { addClass } from '../src/testing/class';
import { fakeCamera, writeFilm } from '../tools/camera-film.mjs';
import { launchOptions } from '../tools/setup.mjs';
import { Dice } from './bad-day/dice';
import { Monkey } from './bad-day/monkey';
import { CODES } from './bad-day/repertoire';
import { test } from './fixtures';
import { LEAF_QUIZ } from './screens/reports';

const { SEED = '1', STEPS = '50' } = process.env;

/** Each worker has a browser of its own. */
const FILM = join(tmpdir(), `quorvel-bad-day-${process.pid}.y4m`);
/** Lessons and help texts have links to the world. */
const ONLY_THIS_MACHINE = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1';
const { args, ...browser } = launchOptions();

test.use({
  deviceScaleFactor: 1,
  permissions: ['camera', 'microphone'],
  launchOptions: { ...browser, args: [...args, ...fakeCamera(FILM), ONLY_THIS_MACHINE] },
});
test.afterEach(() => rmSync(FILM));

for (const [who, account] of [['a guest'], ['a teacher who is signed in', 'deepa.menon']]) {
  test(`${who} has a bad day, and meets no error, blank page, endless loader or dead end`, async ({ app, baseURL }) => {
    test.setTimeout(test.info().timeout + Number(STEPS) * 3000);
    const seed = `${SEED} for ${who}`;
    writeFilm(FILM, `${baseURL}/zorv/${new Dice(seed).pick(CODES)}`);
    await app.startAs({ account, downloaded: [LEAF_QUIZ.id] });
    await app.withSdk(addClass);

    const monkey = new Monkey(app, seed);
    await monkey.run(Number(STEPS));
    if (process.env['STEPS']) console.log(monkey.summary);
  });
}
