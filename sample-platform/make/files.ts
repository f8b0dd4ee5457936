// Makes the files that the sample platform can't write by itself: worksheets and films. Needs Chromium and ffmpeg.
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { LANGUAGES, questionsFor } from '../content/payloads';
import { lessons, type Lesson } from '../content/library';
import { lessonScene } from '../content/pictures';
import { escapeHtml } from '../pages';
import { launchOptions } from '../../tools/setup.mjs';

const TARGET = 'sample-platform/files';
const WIDTH = 640;
const HEIGHT = 360;
const RATE = 10;
const SECONDS = 8;
const LINE = '<hr><hr>';
const FONTS = "'Noto Sans', 'Noto Sans Devanagari', 'Noto Naskh Arabic', sans-serif";

const frame = (lesson: Lesson, style: string, body: string) => `<!doctype html>
  <html lang="${LANGUAGES[lesson.medium]}" dir="${lesson.medium === 'urdu' ? 'rtl' : 'ltr'}"><meta charset="utf-8"><style>${style}</style>${body}`;

function worksheet(lesson: Lesson): string {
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
  const sentences = lesson.text.split(/(?<=[.!?।۔])\s+/).map((sentence) => `<p>${escapeHtml(sentence)}</p>`);
  await page.setContent(
    frame(lesson, style, `${lessonScene(lesson)}<div><h1>${escapeHtml(lesson.title)}</h1>${sentences.join('')}</div>`),
  );
  const frames = mkdtempSync(join(tmpdir(), 'film-'));
  for (let i = 0; i < SECONDS * RATE; i++) {
    await page.evaluate(
      (part) => {
        document.querySelector('svg')!.style.transform = `rotate(${Math.sin(part * 4 * Math.PI) * 5}deg)`;
        const lines = [...document.querySelectorAll('p')];
        lines.forEach(
          (line, k) =>
            (line.style.opacity = String(Math.min(1, Math.max(0, (part * 1.3 - (k + 0.3) / lines.length) * 8)))),
        );
      },
      i / (SECONDS * RATE),
    );
    await page.screenshot({ path: join(frames, `${String(i).padStart(3, '0')}.png`) });
  }
  const melody = [262, 330, 392, 440, 392, 330, 294, 262]
    .map((tone, i) => `between(mod(t,4),${i / 2},${(i + 1) / 2})*sin(${2 * Math.PI * tone}*t)`)
    .join('+');
  const codecs =
    lesson.kind === 'webm'
      ? ['-c:v', 'libvpx-vp9', '-crf', '48', '-b:v', '0', '-c:a', 'libopus', '-b:a', '16k']
      : // In fragments, so that the same file can be streamed.
        [
          '-c:v',
          'libx264',
          '-preset',
          'veryslow',
          '-crf',
          '30',
          '-g',
          '80',
          '-pix_fmt',
          'yuv420p',
          '-c:a',
          'aac',
          '-b:a',
          '24k',
          '-movflags',
          'frag_keyframe+empty_moov+default_base_moof',
        ];
  execFileSync('ffmpeg', [
    ...['-y', '-loglevel', 'error', '-framerate', String(RATE), '-i', join(frames, '%03d.png')],
    ...[
      '-f',
      'lavfi',
      '-t',
      String(SECONDS),
      '-i',
      `aevalsrc=0.15*exp(-4*mod(t\\,0.5))*(${melody.replaceAll(',', '\\,')}):s=24000`,
    ],
    ...[
      ...codecs,
      '-t',
      String(SECONDS),
      '-fflags',
      '+bitexact',
      '-map_metadata',
      '-1',
      join(TARGET, `${lesson.id}.${lesson.kind}`),
    ],
  ]);
  rmSync(frames, { recursive: true });
}

mkdirSync(TARGET, { recursive: true });
const browser = await chromium.launch(launchOptions());
const page = await browser.newPage({ viewport: { width: WIDTH, height: HEIGHT } });
const wanted = process.argv.slice(2);
for (const lesson of lessons.values()) {
  if (wanted.length && !wanted.includes(lesson.id)) continue;
  if (lesson.kind === 'pdf' || lesson.kind === 'quiz') await pdf(page, lesson.id, worksheet(lesson));
  if (lesson.kind === 'mp4' || lesson.kind === 'webm') await film(page, lesson);
}
await browser.close();
