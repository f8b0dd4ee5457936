// The pictures of the content player's page.
import { readFileSync } from 'node:fs';

const GREEN = '#168e64';
const DARK_GREEN = '#0f6b4b';
const ORANGE = '#c96a00';
const DARK = '#333';
const WHITE = '#fff';

const svg = (box, body) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${box}">${body}</svg>`;

/**
 * Answers an icon of the ionicons package as a group for use inside another SVG, still on its own
 * grid of 512 by 512. So `disc` scales it by .1 to 51.2 units and moves it by 24.4, which puts its
 * middle at 50 50. The path is relative: run the script from the project's root.
 */
function shape(name, colour) {
  const paths = readFileSync(`node_modules/ionicons/dist/svg/${name}.svg`, 'utf8').replace(/<\/?svg[^>]*>/g, '');
  // The class gets its meaning from a style sheet that isn't there in these pictures, so
  // attributes take its place. Without them, an icon made of lines would be filled with the
  // group's colour.
  const lines = paths.replace(/class="[^"]*ionicon-fill-none[^"]*"/g, `fill="none" stroke="${colour}"`);
  return `<g fill="${colour}" color="${colour}" stroke-width="40">${lines}</g>`;
}

const plain = (name, colour = DARK) => [svg('512 512', shape(name, colour)), 84];

/** A round button that shows on any content. */
const disc = (name, fill = DARK_GREEN, width = 160) => [
  svg(
    '100 100',
    `<circle cx="50" cy="50" r="44" fill="${fill}" stroke="${WHITE}" stroke-width="4"/>` +
      `<g transform="translate(24.4 24.4) scale(.1)">${shape(name, WHITE)}</g>`,
  ),
  width,
];

/**
 * `x` and `y` are the upper left corner and `size` the width, both in the banner's units.
 */
const star = (x, y, size) => `<g transform="translate(${x} ${y}) scale(${size / 512})">${shape('star', '#ffd54a')}</g>`;
/**
 * The row mirrors around the banner's middle at 150: the outer stars have their centres at 39 and
 * 261, the next at 77 and 223. The icon is read as soon as this module is imported.
 */
const stars = [star(28, 46, 22), star(62, 16, 30), star(136, 6, 28), star(208, 16, 30), star(250, 46, 22)].join('');
/**
 * The lower edge hangs down as a curve. Its control point lies 36 below the sides, so the curve
 * itself sinks by half of that, from 90 to 108, and stays within the height of 110.
 */
const banner = (colour, body = '') => [
  svg('300 110', `<path d="M0 0h300v90q-150 36-300 0Z" fill="${colour}"/>${body}`),
  600,
];

/** The lower part is left plain for the name and the bar; a phone held upright shows the middle. */
const splash = (book) =>
  svg(
    '320 180',
    `<path d="M0 0h320v180H0Z" fill="#e7f4ef"/><circle cx="252" cy="36" r="15" fill="#ffd54a"/>
    <path d="M0 92q50-30 110-4t110-6t100 4v94H0Z" fill="#9fd8c1"/>
    <path d="M0 112q80-26 160-10t160-6v84H0Z" fill="${GREEN}"/>
    <path d="M0 122q90-14 170-4t150-4v66H0Z" fill="${DARK_GREEN}"/>
    <circle cx="160" cy="66" r="33" fill="${WHITE}"/><g transform="translate(160 65) scale(.62)">${book}</g>`,
  );

/**
 * A function, because the splash needs the book that the caller passes in. The keys are file
 * names; `playerPictures` puts the folder before them. Each value is an SVG with its width in
 * pixels, as draw.mjs expects.
 */
const icons = (book) => ({
  'splacebackground_1.png': [splash(book), 1280],
  'next.png': disc('chevron-forward'),
  'previous.png': disc('chevron-back'),
  'menu_icon_old.png': disc('menu'),
  'menu_icon.png': disc('person'),
  'icn_replayaudio.png': disc('refresh'),
  'video_replay.png': disc('refresh', DARK_GREEN, 200),
  'icn_done.png': disc('checkmark'),
  'check.png': disc('checkmark', GREEN, 300),
  'retry.png': disc('refresh', ORANGE, 300),
  'banner3.png': banner(DARK_GREEN, stars),
  'banner_retry.png': banner('#ffd9a0'),
  'menu.png': plain('menu'),
  'chevron-next.png': plain('chevron-forward'),
  'chevron-previous.png': plain('chevron-back'),
  'down-arrow.png': plain('download-outline'),
  'arrow-pointing-to-right.png': plain('arrow-forward'),
  'icn_home.png': plain('home'),
  'icn_replay.png': plain('refresh'),
  'avatar_anonymous.png': plain('person-circle'),
  'audio_icon.png': plain('volume-high'),
  'audio_mute_icon.png': plain('volume-mute'),
  'icn_teacher.png': plain('reader'),
  'icn_teacherinfo.png': plain('information-circle', GREEN),
  'submit_enable.png': plain('checkmark', WHITE),
  'submit_disable.png': plain('checkmark', '#666'),
});

/** By their paths in the project. `book` is the app's emblem. */
export const playerPictures = (book) => ({
  ...Object.fromEntries(
    Object.entries(icons(book)).map(([name, icon]) => [`content-player/assets/icons/${name}`, icon]),
  ),
  'content-player/coreplugins/org.drovan.alert-1.0/assets/up.png': plain('chevron-up', DARK_GREEN),
  'content-player/coreplugins/org.drovan.alert-1.0/assets/down.png': plain('chevron-down', DARK_GREEN),
  'content-player/coreplugins/org.drovan.overlay-1.0/renderer/assets/icons/content-close.png': disc('close'),
});
