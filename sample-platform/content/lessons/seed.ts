/*
 * Tells a short story on four pages that are read aloud while the words light up and a bird flies
 * across. page() turns each entry of PAGES into a stage, and the pages are chained by their ids,
 * `s1` to `s4`. On entry the reading and the flight start together; the end of the reading raises
 * `praise`, which shows the star and then the arrow. Speech and highlighting take their times from
 * the same function, so they keep in step.
 */
import type { Json } from '../../http';
import {
  at,
  card,
  COLOURS,
  holding,
  image,
  inline,
  on,
  part,
  pictures,
  run,
  sounds,
  stage,
  themeOf,
  WHOLE,
} from './parts';
import type { Box, Speech, WrittenLesson } from './parts';

/**
 * The pictures end at 73 or 74, just above the card with the text, which starts at 77.
 */
const PAGES: { line: string; picture: string; box: Box }[] = [
  { line: 'A small seed slept here.', picture: 'seed', box: [41, 42, 18, 32] },
  { line: 'The rain woke it up.', picture: 'rain', box: [32, 9, 36, 64] },
  { line: 'A green sprout came out.', picture: 'sprout', box: [37, 27, 26, 46] },
  { line: 'Now it is a tall tree!', picture: 'tree', box: [31, 5, 38, 68] },
];
/** Milliseconds for each word: slow enough to read along. */
const PACE = 650;
/**
 * Keeps the shape of a 240 by 180 frame on a stage of 16 by 9: 11 × 16/9 × 180/240 is about 14.7.
 */
const BIRD = { w: 11, h: 14.7 };

/**
 * Five words start at 0, 650, 1300, 1950 and 2600.
 */
const phrasesOf = (line: string): Speech['phrases'] => line.split(' ').map((word, i) => [i * PACE, word]);

function page({ line, picture, box }: (typeof PAGES)[number], index: number): Json {
  const number = index + 1;
  const isLast = number === PAGES.length;
  // For the first page `index` is 0, and spreading 0 adds nothing, so it gets no previous page.
  // The last page gets no next one.
  const neighbours = { ...(index && { previous: `s${index}` }), ...(!isLast && { next: `s${number + 1}` }) };
  // The last page lets the bird land at 55, 16, inside the picture of the tree; elsewhere it comes
  // down at 68, 56.
  const flight = [
    { duration: 2500, ease: 'sineInOut', ...inline({ x: 66, y: 6, ...BIRD }) },
    { duration: 1500, ease: 'quadOut', ...inline(isLast ? { x: 55, y: 16, ...BIRD } : { x: 68, y: 56, ...BIRD }) },
  ];
  // The second command waits for the playback called `read`, so praise comes only after the line
  // has ended.
  const read = [run('play', 'line', { id: 'read' }), run('event', `s${number}`, { value: 'praise', after: 'read' })];
  const fly = {
    id: 'fly',
    type: 'animation',
    asset: 'bird',
    with: 'read',
    tween: { id: `glide${number}`, to: flight },
  };
  // `again` stops the line before starting it anew and takes the star away until the next praise.
  // It leaves out the flight, and the arrow stays once shown.
  const event = [
    on('enter', ...read, fly, run('play', 'bird', { animation: 'sit', after: 'fly' })),
    on('praise', run('show', 'prize'), run('show', 'onwards', { delay: 600 })),
    on('again', run('stop', 'line'), run('hide', 'prize'), ...read),
    on('exit', run('stop', 'line', { sound: true })),
  ];
  return stage(
    `s${number}`,
    {
      ...neighbours,
      instructions: 'Read each line together, then let one child read alone. Tap the sky: the bird sings.',
    },
    { event, audio: { asset: 'birdsong' } },
    image(picture, box),
    part('sprite', [11, 16, BIRD.w, BIRD.h], { id: 'bird', asset: 'bird', start: 'fly' }),
    part('hotspot', [10, 0, 80, 40], { id: 'sky', event: on('click', run('play', 'birdsong')) }),
    image('star', [15, 46, 12, 21], { id: 'prize', visible: false }),
    card([10, 77, 80, 19]),
    image('ear', [11.5, 79.5, 8, 14], { event: on('click', run('event', `s${number}`, { value: 'again' })) }),
    image('arrow', [80.5, 79.5, 8, 14], {
      id: 'onwards',
      visible: false,
      event: on('click', { command: 'defaultNext' }),
    }),
    part('htext', [20, 77, 60, 19], {
      ...{ id: 'line', fontsize: 80, align: 'center', valign: 'middle', color: COLOURS.ink, blur: 0 },
      ...{ audio: `read${number}`, highlight: '#ffe066', __text: line },
      timings: phrasesOf(line)
        .map(([start]) => start)
        .join(),
    }),
  );
}

/**
 * The sounds are listed by hand, so a fifth page needs `read5` here.
 */
const media = [
  ...pictures('meadow', 'star', 'arrow', 'ear', ...PAGES.map(({ picture }) => picture)),
  { ...sounds('read1')[0], preload: true },
  ...sounds('read2', 'read3', 'read4', 'birdsong'),
  {
    ...{ id: 'bird', src: 'assets/bird.png', type: 'spritesheet', frames: { width: 240, height: 180 } },
    animations: { fly: '{"frames":[0,1,2,3],"speed":0.3}', sit: '{"frames":[4]}' },
  },
];

/** Four pages to read along with a voice. */
export const seed: WrittenLesson = {
  format: 'vkml',
  theme: themeOf('s1', media, {
    stage: [holding({ id: 'page', ...at(WHOLE) }, image('meadow', WHOLE, { 'z-index': -9 })), ...PAGES.map(page)],
  }),
  speech: Object.fromEntries(
    PAGES.map(({ line }, i) => [`read${i + 1}`, { language: 'en', phrases: phrasesOf(line) }]),
  ),
};
