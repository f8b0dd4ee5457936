// Makes the pictures, voices and the film of the interactive lessons. Needs Chromium, ffmpeg and espeak-ng.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { extname, join, parse } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { MEDIA_FOLDER, mediaOf, WRITTEN_LESSONS } from '../content/lessons';
import type { Speech } from '../content/lessons/parts';
import { waterScene } from '../content/water-scene';
import { launchOptions } from '../../tools/setup.mjs';
import { shoot } from './film';
import { DRAWINGS, type Drawing } from './lesson-pictures';

const TARGET = join('sample-platform/files', MEDIA_FOLDER);
/** espeak-ng writes this many samples of two bytes a second, after a header. */
const RATE = 22_050;
const HEADER = 44;
const FILM_SECONDS = 8;
/** Sounds that are no speech, as a formula and its seconds. */
const TONES: Record<string, string> = {
  bell: "'0.4*exp(-6*t)*(sin(2*PI*1320*t)+0.4*sin(2*PI*2640*t))':d=0.7",
  birdsong: "'0.3*lt(mod(t,0.22),0.13)*sin(PI*mod(t,0.22)/0.13)*sin(2*PI*(2400+5000*mod(t,0.22))*mod(t,0.22))':d=1.1",
};

const lessons = Object.values(WRITTEN_LESSONS);
const speeches: Record<string, Speech> = Object.assign({}, ...lessons.map(({ speech }) => speech));

function encode(source: string, path: string, input?: Buffer): void {
  const options = `-y -loglevel error ${source} -ac 1 -ar ${RATE} -b:a 32k -fflags +bitexact -map_metadata -1`;
  execFileSync('ffmpeg', [...options.split(' '), path], { input });
}

/** Each phrase is spoken by itself and laid at its moment, so that the lessons' timings are exact. */
function speak({ language, phrases }: Speech, path: string): void {
  let track = Buffer.alloc(0);
  for (const [start, words] of phrases) {
    // Alone, the article would be read as the letter's name.
    const spoken = words.replace(/^a$/i, 'uh');
    const voice = execFileSync('espeak-ng', ['-v', `${language}+f3`, '-s', '140', '--stdout', spoken]);
    const before = Buffer.concat([track], Math.round((start * RATE) / 1000) * 2);
    track = Buffer.concat([before, voice.subarray(HEADER)]);
  }
  encode(`-f s16le -ar ${RATE} -i -`, path, track);
}

async function draw(page: Page, { size: [w, h], scale, markup }: Drawing, path: string): Promise<void> {
  await page.setViewportSize({ width: w * scale, height: h * scale });
  await page.setContent(`<body style="margin: 0"><svg viewBox="0 0 ${w} ${h}" style="display: block"
    stroke-linecap="round" stroke-linejoin="round">${markup}</svg>`);
  await page.screenshot({ path, omitBackground: true });
}

async function film(page: Page, path: string): Promise<void> {
  await page.setViewportSize({ width: 960, height: 540 });
  await page.setContent('<body style="margin: 0; overflow: hidden">');
  const frame = (second: number) =>
    page.evaluate((markup) => void (document.body.innerHTML = markup), waterScene((second * 60) / FILM_SECONDS));
  await shoot(page, { seconds: FILM_SECONDS, draw: frame, outputs: [{ path, height: 540, crf: 36 }] });
}

mkdirSync(TARGET, { recursive: true });
const wanted = process.argv.slice(2);
const browser = await chromium.launch(launchOptions());
const page = await browser.newPage();
for (const file of new Set(lessons.flatMap(mediaOf))) {
  const [{ name }, path] = [parse(file), join(TARGET, file)];
  if (wanted.length && !wanted.includes(name)) continue;
  if (extname(file) === '.png') await draw(page, DRAWINGS[name], path);
  else if (extname(file) === '.mp4') await film(page, path);
  else if (name in TONES) encode(`-f lavfi -i aevalsrc=${TONES[name]}`, path);
  else speak(speeches[name], path);
}
await browser.close();
