import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { SEGMENT_SECONDS } from '../content/streaming';

const RATE = 10;
const TONES = [262, 330, 392, 440, 392, 330, 294, 262];
const MELODY = TONES.map((tone, i) => `between(mod(t,4),${i / 2},${(i + 1) / 2})*sin(${2 * Math.PI * tone}*t)`);
/** A browser refuses to stream Opus that was recorded at another rate than 48 kHz. */
const SOUND = `aevalsrc='0.15*exp(-4*mod(t,0.5))*(${MELODY.join('+')})':s=48000`;
/** VP9 and Opus play in every Chromium; H.264 needs one with licensed codecs. */
const CODECS = '-c:v libvpx-vp9 -cpu-used 4 -row-mt 1 -b:v 0 -pix_fmt yuv420p -c:a libopus -b:a 16k';
/** In fragments of equal length, so that the same file can be streamed. */
const FRAGMENTS = `-g ${SEGMENT_SECONDS * RATE} -keyint_min ${SEGMENT_SECONDS * RATE} -movflags frag_keyframe+empty_moov+default_base_moof+global_sidx`;

export interface Film {
  seconds: number;
  /** Brings the page to the state of this moment. */
  draw(second: number): Promise<unknown>;
  /** The lower `crf`, the better the picture. */
  outputs: { path: string; height: number; crf: number }[];
}

/** Photographs the page frame by frame and sets a melody to it. */
export async function shoot(page: Page, film: Film): Promise<void> {
  const frames = mkdtempSync(join(tmpdir(), 'film-'));
  for (let i = 0; i < film.seconds * RATE; i++) {
    await film.draw(i / RATE);
    await page.screenshot({ path: join(frames, `${i}.jpg`), quality: 95 });
  }
  for (const { path, height, crf } of film.outputs) {
    const options = `-vf scale=-2:${height}:out_range=tv ${CODECS} -crf ${crf} -t ${film.seconds} -fflags +bitexact -map_metadata -1`;
    execFileSync('ffmpeg', [
      ...['-y', '-loglevel', 'error', '-framerate', String(RATE), '-i', join(frames, '%d.jpg')],
      ...['-f', 'lavfi', '-i', SOUND],
      ...options.split(' '),
      ...(path.endsWith('.mp4') ? FRAGMENTS.split(' ') : []),
      path,
    ]);
  }
  rmSync(frames, { recursive: true });
}
