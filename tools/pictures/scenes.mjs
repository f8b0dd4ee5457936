// The app's larger pictures.

const svg = (width, height, body) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${body}</svg>`;
/**
 * Moves first and scales then, so `x` and `y` count in the units of the surrounding picture,
 * whatever the scale. They say where the body's own 0 0 comes to lie: the middle of a clock, but
 * the upper left corner of a person. With `at(40, 22, 0.68, …)` a person's head, drawn around 50
 * 40, has its centre at 74 49.2.
 */
const at = (x, y, scale, body) => `<g transform="translate(${x} ${y}) scale(${scale})">${body}</g>`;

/**
 * The stem ends at 0 12, the point where the pages of `growingBook` meet, so the two fit together
 * without being moved. Change that point in both. The cover uses the seedling alone.
 */
const seedling = `
  <path d="M0 12V-8" fill="none" stroke="#0f6b4b" stroke-width="3.5"/>
  <path d="M1-7C-2-21-12-26-25-26C-24-12-14-6 1-7Z" fill="#07bc81"/>
  <path d="M-1-12C0-27 10-34 23-35C24-21 15-12-1-12Z" fill="#168e64"/>`;
/** An open book that a seedling grows from. */
export const growingBook = `${seedling}
  <path d="M0 12C-9 5-20 3-32 3a2 2 0 0 0-2 2V24a2 2 0 0 0 2 2C-20 26-9 28 0 34C9 28 20 26 32 26a2 2 0 0 0 2-2V5a2 2 0 0 0-2-2C20 3 9 5 0 12Z" fill="#168e64"/>
  <path d="M0 12C-8 6-17 3-29 2V21C-17 22-8 24 0 29C8 24 17 22 29 21V2C17 3 8 6 0 12Z" fill="#fff"/>
  <path d="M0 12V29" stroke="#168e64" stroke-width="2"/>
  <path d="M-22 8.5q8 1 15 4.5M-22 14.5q8 1 15 4.5M22 8.5q-8 1-15 4.5M22 14.5q-8 1-15 4.5" fill="none" stroke="#9fd8c1" stroke-width="2" stroke-linecap="round"/>`;

/**
 * Fills the lower part of a square of 100. Each curve ends at the right edge, and the `v` after it
 * goes down to 100: 44 and 56, 68 and 32. `splash` stretches this square to 160 by 90.
 */
const hills = `
  <path d="M0 62q24-22 50-8t50-10v56H0Z" fill="#9fd8c1"/>
  <path d="M0 76q30-16 56-4t44-4v32H0Z" fill="#168e64"/>`;

/**
 * Drawn on a square of 100 with the shoulders on its lower edge. The order matters, as later
 * shapes cover earlier ones: the neck lies over the clothes, and the hair over the head.
 */
const person = (skin, hair, clothes) => `
  <path d="M14 100c0-24 14-34 36-34s36 10 36 34Z" fill="${clothes}"/>
  <path d="M42 54h16v14a8 8 0 0 1-16 0Z" fill="${skin}"/>
  <circle cx="50" cy="40" r="19" fill="${skin}"/>
  <path d="M30 42c-3-17 7-27 20-27s23 10 20 27c-3-9-8-13-13-14c-8 4-20 4-24 5c-1 2-2 5-3 9Z" fill="${hair}"/>`;

const clock = `
  <circle r="17" fill="#fff" stroke="#ffa11d" stroke-width="4"/>
  <path d="M0-9V0L6 5" fill="none" stroke="#ffa11d" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"/>`;

/**
 * Four separate angles at the corners of a square of 88, around 0 0. `scanBook` enlarges it by
 * 1.35 to almost 119, which still fits into that picture's height of 150.
 */
const corners = `
  <path d="M-44-30V-44h14M30-44h14V-30M44 30V44H30M-30 44H-44V30" fill="none" stroke="#168e64" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"/>`;

/**
 * Finished SVG texts, except for `portrait`. They have a viewBox but no width: draw.mjs chooses
 * that for the PNGs, and `drawSplash` adds one to the logo. The book reaches about 43 from its
 * origin, and at 0.8 about 34, inside the circle of 38.4 that a maskable icon of 96 is sure to
 * keep. An id such as `frame` may occur in two scenes, since each becomes a picture of its own.
 */
export const scenes = {
  launcher: svg(96, 96, `<path d="M0 0h96v96H0Z" fill="#dff3ea"/>${at(48, 49, 1, growingBook)}`),
  /** A launcher cuts its own shape out of it. */
  maskable: svg(96, 96, `<path d="M0 0h96v96H0Z" fill="#dff3ea"/>${at(48, 48, 0.8, growingBook)}`),
  logo: svg(96, 96, `<rect width="96" height="96" rx="22" fill="#dff3ea"/>${at(48, 49, 1, growingBook)}`),
  comingSoon: svg(
    200,
    150,
    `<ellipse cx="100" cy="78" rx="92" ry="66" fill="#dff3ea"/>${at(94, 80, 1.5, growingBook)}${at(154, 46, 1, clock)}`,
  ),
  scanBook: svg(
    200,
    150,
    `<ellipse cx="100" cy="78" rx="92" ry="66" fill="#dff3ea"/>${at(100, 76, 1.1, growingBook)}${at(100, 75, 1.35, corners)}`,
  ),
  noBooks: svg(
    200,
    150,
    `<ellipse cx="100" cy="78" rx="92" ry="66" fill="#dff3ea"/>
    <path d="M44 116h112" stroke="#168e64" stroke-width="5" stroke-linecap="round"/>
    <path d="M60 50h18v64H60ZM82 62h16v52H82Z" fill="#fff" stroke="#168e64" stroke-width="4" stroke-linejoin="round"/>
    <path d="M108 113L120 56" stroke="#9fd8c1" stroke-width="4" stroke-dasharray="7 6" stroke-linecap="round"/>
    <path d="M126 113L138 59" stroke="#9fd8c1" stroke-width="4" stroke-dasharray="7 6" stroke-linecap="round"/>`,
  ),
  noDownloads: svg(
    100,
    100,
    `
    <circle cx="50" cy="50" r="48" fill="#dff3ea"/>
    <path d="M22 58h16l4 8h16l4-8h16v14a4 4 0 0 1-4 4H26a4 4 0 0 1-4-4Z" fill="#168e64"/>
    <path d="M50 24v28M39 42l11 11l11-11" fill="none" stroke="#07bc81" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"/>`,
  ),
  stateLogo: svg(
    100,
    100,
    `
    <clipPath id="ground"><circle cx="50" cy="50" r="42"/></clipPath>
    <circle cx="50" cy="50" r="46" fill="#fff" stroke="#168e64" stroke-width="4"/>
    <g clip-path="url(#ground)"><path d="M0 0h100v100H0Z" fill="#dff3ea"/><circle cx="50" cy="44" r="17" fill="#ffa11d"/>${hills}</g>`,
  ),
  splash: svg(
    160,
    90,
    `
    <path d="M0 0h160v90H0Z" fill="#dff3ea"/><circle cx="112" cy="38" r="16" fill="#ffd08a"/>
    <g transform="scale(1.6 .9)">${hills}</g>`,
  ),
  cover: svg(
    96,
    96,
    `
    <path d="M20 10H74a4 4 0 0 1 4 4V82a4 4 0 0 1-4 4H20Z" fill="#168e64"/>
    <path d="M20 10h8V86H20a4 4 0 0 1-4-4V14a4 4 0 0 1 4-4Z" fill="#0f6b4b"/>
    <path d="M36 22H70V74H36Z" fill="#dff3ea"/>${at(53, 57, 0.6, seedling)}`,
  ),
  teacher: svg(
    100,
    100,
    `<circle cx="50" cy="50" r="50" fill="#dff3ea"/>
    <clipPath id="frame"><circle cx="50" cy="50" r="50"/></clipPath>
    <g clip-path="url(#frame)">${person('#c98d63', '#3b2a22', '#168e64')}<path d="M40 67L50 82L60 67" fill="#fff"/></g>`,
  ),
  people: svg(
    100,
    100,
    `<circle cx="50" cy="50" r="50" fill="#dff3ea"/>
    <clipPath id="frame"><circle cx="50" cy="50" r="50"/></clipPath>
    <g clip-path="url(#frame)">${at(-8, 22, 0.68, person('#a8714b', '#2a201b', '#9fd8c1'))}
    ${at(40, 22, 0.68, person('#dba57c', '#4a3226', '#07bc81'))}
    ${at(10, 22, 0.8, person('#c98d63', '#3b2a22', '#168e64'))}</g>`,
  ),
  // A function, since draw.mjs makes two portraits that differ only in their clothes. Skin and
  // hair stay grey, and the square isn't clipped to a circle as the teacher is.
  portrait: (clothes) =>
    svg(100, 100, `<path d="M0 0h100v100H0Z" fill="#f2f2f2"/>${person('#b9c4bf', '#8c9a94', clothes)}`),
};
