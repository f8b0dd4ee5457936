// Makes the files that the sample platform can't write by itself: worksheets and films. Needs Chromium and ffmpeg.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { filmName, LANGUAGES, questionsFor, sentencesOf } from '../content/payloads';
import { lessons, type Lesson } from '../content/library';
import { lessonScene } from '../content/pictures';
import { CAPTIONS, waterScene } from '../content/water-scene';
import { escapeHtml } from '../pages';
import { launchOptions } from '../../tools/setup.mjs';
import { shoot } from './film';
import { reader, READER_STYLE } from './reader';

const TARGET = 'sample-platform/files';
/**
 * Width and height are CSS pixels; a lesson with `heights` is photographed at twice as many, 1280
 * × 720.
 */
const WIDTH = 640;
const HEIGHT = 360;
const SECONDS = 8;
const LINE = '<hr><hr>';
const FONTS = "'Noto Sans', 'Noto Sans Devanagari', 'Noto Naskh Arabic', sans-serif";

/**
 * Only Urdu runs from right to left. The styles use `inline-end`, so that floats and gaps change
 * sides with `dir`.
 */
const frame = (lesson: Lesson, style: string, body: string) => `<!doctype html>
  <html lang="${LANGUAGES[lesson.medium]}" dir="${lesson.medium === 'urdu' ? 'rtl' : 'ltr'}"><meta charset="utf-8"><style>${style}</style>${body}`;

function worksheet(lesson: Lesson): string {
  // The answers are copied before sorting, because `sort` works in place and would reorder the
  // array that `questionsFor` returned.
  const tasks = questionsFor(lesson).map(
    ({ question, answers }) =>
      `<li>${escapeHtml(question)}<p>${[...answers]
        .sort()
        .map((answer) => `<span>☐ ${escapeHtml(answer)}</span>`)
        .join('')}</p>${LINE}</li>`,
  );
  const style = `
    body { margin: 0; font: 17px/1.8 ${FONTS}; color: #1c2733; }
    svg { float: inline-end; width: 150px; height: 150px; }
    h1 { font-size: 30px; line-height: 1.4; } li { margin-bottom: 24px; } span { margin-inline-end: 32px; }
    hr { margin: 36px 0 0; border: 0; border-top: 1px solid #9aa7b5; }`;
  // The picture stands before the heading since a float only moves what follows it.
  return frame(
    lesson,
    style,
    `${lessonScene(lesson)}<h1>${escapeHtml(lesson.title)}</h1><p>${escapeHtml(lesson.text)}</p><ol>${tasks.join('')}</ol>`,
  );
}

async function pdf(page: Page, name: string, html: string) {
  await page.setContent(html);
  const bytes = await page.pdf({
    format: 'A4',
    margin: { top: '18mm', bottom: '18mm', left: '18mm', right: '18mm' },
    printBackground: true,
  });
  writeFileSync(join(TARGET, `${name}.pdf`), bytes);
}

/** The picture sways while the sentences come up one after the other. */
async function film(page: Page, lesson: Lesson) {
  const style = `
    body { display: flex; align-items: center; gap: 28px; height: 100vh; margin: 0; padding: 0 28px; box-sizing: border-box; font: 22px/1.5 ${FONTS}; color: #1c2733; background: #f4f7fb; }
    svg { flex: none; width: 230px; height: 230px; border-radius: 50%; } h1 { margin: 0 0 8px; font-size: 29px; line-height: 1.3; color: #0b63c5; } p { margin: 0 0 6px; opacity: 0; }`;
  const sentences = sentencesOf(lesson).map((sentence) => `<p>${escapeHtml(sentence)}</p>`);
  await page.setContent(
    frame(lesson, style, `${lessonScene(lesson)}<div><h1>${escapeHtml(lesson.title)}</h1>${sentences.join('')}</div>`),
  );
  // The function runs inside the browser and sees nothing of this module, so the moment is handed
  // over as a share of the film, from 0 to just under 1.
  const draw = (second: number) =>
    page.evaluate((part) => {
      // Two full swings of 5 degrees to each side: after 1 of 8 seconds the sine is at its peak,
      // and the film ends where it began.
      document.querySelector('svg')!.style.transform = `rotate(${Math.sin(part * 4 * Math.PI) * 5}deg)`;
      // CSS clamps the opacity to 0 and 1, so each line waits, fades in and stays. Of four lines,
      // the first appears from about 0.5 to 1.2 seconds and the last from about 5.1 to 5.8.
      const lines = [...document.querySelectorAll('p')];
      lines.forEach((line, k) => (line.style.opacity = String((part * 1.3 - (k + 0.3) / lines.length) * 8)));
    }, second / SECONDS);
  const path = join(TARGET, `${lesson.id}.${lesson.kind}`);
  await shoot(page, { seconds: SECONDS, draw, outputs: [{ path, height: HEIGHT, crf: 48 }] });
}

/** A minute in which the water goes round once, in each of the lesson's heights. */
async function waterCycle(page: Page, lesson: Lesson) {
  const style = `
    body { margin: 0; overflow: hidden; font: 17px/1.4 ${FONTS}; color: #fff; } svg { display: block; }
    p { position: fixed; inset: auto 0 0; margin: 0; padding: 5px 0 7px; text-align: center; background: #12354dd9; }
    b { display: block; color: #ffc234; }`;
  await page.setContent(frame(lesson, style, '<body>'));
  const draw = (second: number) => {
    // The captions share the minute equally; with six of them, second 25 would give 2.5 and so
    // index 2. The second must stay below 60, or the index would pass the end; `shoot` stops at
    // 59.9.
    const [title, line] = CAPTIONS[Math.floor((second / 60) * CAPTIONS.length)];
    const markup = `${waterScene(second)}<p><b>${title}</b>${line}</p>`;
    // `void` keeps the page from sending the whole markup back as the result.
    return page.evaluate((html) => void (document.body.innerHTML = html), markup);
  };
  // All heights are made from the same screenshots. Those above 360 get the better quality, 24
  // instead of 38.
  const outputs = lesson.heights!.map((height) => ({
    path: join(TARGET, `${filmName(lesson, height)}.mp4`),
    height,
    crf: height > HEIGHT ? 24 : 38,
  }));
  await shoot(page, { seconds: 60, draw, outputs });
}

mkdirSync(TARGET, { recursive: true });
const browser = await chromium.launch(launchOptions());
/**
 * Arguments are ids of lessons; without any, all are made.
 */
const wanted = process.argv.slice(2);
for (const lesson of lessons.values()) {
  const { id, kind, heights, hasLostFile } = lesson;
  // A lesson with `hasLostFile` is skipped even when it is asked for by its id.
  if (hasLostFile || (wanted.length && !wanted.includes(id))) continue;
  const page = await browser.newPage({
    viewport: { width: WIDTH, height: HEIGHT },
    deviceScaleFactor: heights ? 2 : 1,
  });
  // The two ids are tested before the kind, since these lessons have pages of their own and would
  // otherwise get the common worksheet or film. A lesson that fits no branch gets no file.
  if (id === 'water-reader')
    await pdf(
      page,
      id,
      frame(lesson, `body { margin: 0; font-family: ${FONTS}; color: #1c2733; } ${READER_STYLE}`, reader()),
    );
  else if (id === 'water-cycle') await waterCycle(page, lesson);
  else if (kind === 'pdf' || kind === 'quiz') await pdf(page, id, worksheet(lesson));
  else if (kind === 'mp4' || kind === 'webm') await film(page, lesson);
  await page.close();
}
await browser.close();
