// Draws the app's pictures into src/assets: `node tools/pictures/draw.mjs`. They are kept there as files, since most have
// to be PNGs; run it again after a change of the drawings. An argument names the one folder to draw, such as the
// player's.
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { chromium } from '@playwright/test';
import { launchOptions } from '../setup.mjs';
import { glyphs } from './glyphs.mjs';
import { playerPictures } from './player.mjs';
import { growingBook, scenes } from './scenes.mjs';
import { sprite } from './sprite.mjs';

const GREEN = '#168e64';
const GREY = '#757575';
const PALE = '#c4c4c4';
const WHITE = '#fff';

/** `tint` fills the closed shapes with a little of the colour. */
const icon = (name, colour = GREEN, { tint = 0, extra = '' } = {}) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">` +
  `<path d="${glyphs[name]}" fill="${tint ? colour : 'none'}" fill-opacity="${tint}" stroke="${colour}" ` +
  `stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"/>${extra}</svg>`;

/**
 * Answers the resting, the selected and the disabled icon of a tab, in this order: grey lines,
 * green lines with a fifth of the green inside, and pale lines. The lines below take them by
 * position, so a new state belongs at the end.
 */
const tab = (name) => [icon(name, GREY), icon(name, GREEN, { tint: 0.2 }), icon(name, PALE)];
const [library, librarySelected, libraryDisabled] = tab('books');
const [courses, coursesSelected, coursesDisabled] = tab('cap');
const [download, downloadSelected, downloadDisabled] = tab('download');
/**
 * Only two names are taken here and for the chat, so the pale third icon of each is dropped.
 */
const [profile, profileSelected] = tab('person');
const [chat, chatSelected] = tab('chat');

/** An icon is 24 px wide on the screen; a dense screen has three dots for each. */
const ICON = 72;
/**
 * By their paths in src/assets: the SVG, and for a PNG its width in pixels. An entry that ends in
 * .svg has no width, as its text is written unchanged; a PNG needs one, or the style in the loop
 * below gets no valid width. ICON * 2 makes 144 pixels, for icons that are shown at 48.
 */
const pictures = {
  'imgs/ic_burger_menu.png': [icon('menu'), ICON],
  'imgs/ic_search.png': [icon('search'), ICON],
  'imgs/ic_action_filter.svg': [icon('filter')],
  'imgs/ic_action_filter_applied.png': [
    icon('filter', GREEN, { tint: 1, extra: '<circle cx="19" cy="17.5" r="4" fill="#e55a28" stroke="#fff"/>' }),
    ICON,
  ],

  'imgs/Language.png': [icon('globe'), ICON],
  'imgs/info.png': [icon('info'), ICON],
  'imgs/Settings.png': [icon('gear'), ICON],
  'imgs/Help.png': [icon('help'), ICON],
  'imgs/Sign_out.png': [icon('signOut'), ICON],

  'imgs/ic_library.png': [library, ICON],
  'imgs/ic_library_selected.png': [librarySelected, ICON],
  'imgs/ic_library_disabled.png': [libraryDisabled, ICON],
  'imgs/ic_courses1.png': [courses, ICON],
  'imgs/ic_courses_selected.png': [coursesSelected, ICON],
  'imgs/ic_courses_disabled.png': [coursesDisabled, ICON],
  'imgs/ic_dowload.png': [download, ICON],
  'imgs/ic_download_selected.png': [downloadSelected, ICON],
  'imgs/ic_download_disabled.png': [downloadDisabled, ICON],
  'imgs/ic_profile1.png': [profile, ICON],
  'imgs/ic_profile_selected.png': [profileSelected, ICON],
  'imgs/ic_chat.png': [chat, ICON],
  'imgs/ic_chat_blue.png': [chatSelected, ICON],
  'imgs/ic_qr_scanner.svg': [icon('scan')],

  'imgs/ic_offline_white_sm.png': [icon('offline', WHITE), ICON],
  'imgs/ic_info.svg': [icon('info', GREY)],
  'imgs/ic_photo_camera.png': [icon('camera'), ICON * 2],
  'imgs/ic_folder_open.png': [icon('folder'), ICON * 2],
  'imgs/ic_keyboard_voice.png': [icon('microphone'), ICON * 2],
  'imgs/sort.png': [icon('sort'), ICON],
  'imgs/Phone.png': [icon('phone', GREEN, { tint: 0.15 }), ICON * 2],
  'imgs/SD_card.png': [icon('sdCard', GREEN, { tint: 0.15 }), ICON * 2],

  'imgs/no_downloads.png': [scenes.noDownloads, 400],
  'imgs/logo.svg': [scenes.logo],
  'imgs/ic_launcher.png': [scenes.launcher, 384],
  'imgs/ic_businessman.png': [scenes.people, 280],
  'imgs/ic_teacher.png': [scenes.teacher, 240],
  'imgs/ic_coming_soon.png': [scenes.comingSoon, 600],
  'imgs/qr_with_book.svg': [scenes.scanBook],
  'imgs/group.svg': [scenes.noBooks],
  'imgs/outline-cloud_off.svg': [icon('offline', GREY)],
  'imgs/rq_logo.png': [scenes.stateLogo, 240],
  'imgs/rq_portrait_1.svg': [scenes.portrait('#168e64')],
  'imgs/rq_portrait_2.svg': [scenes.portrait('#07bc81')],
  'icons/app-192.png': [scenes.logo, 192],
  'icons/app-512.png': [scenes.logo, 512],
  'icons/app-maskable.png': [scenes.maskable, 512],
  'icons/splacebackground_1.png': [scenes.splash, 800],
  'orvanta/images/book.png': [scenes.cover, 240],
  'orvanta/images/sprite.svg': [sprite],

  'imgs/selfassess.svg': [icon('assessment')],
  // Beside the name of a kind of content, and white when that kind is chosen.
  ...Object.fromEntries(
    ['book', 'play', 'doc', 'touch'].flatMap((name) => [
      [`imgs/${name}.svg`, [icon(name)]],
      [`imgs/${name}-active.svg`, [icon(name, WHITE)]],
    ]),
  ),
};

const browser = await chromium.launch(launchOptions());
/**
 * One page draws all PNGs, each replacing the one before, so the loop below has to wait for each
 * picture and can't run them in parallel.
 */
const page = await browser.newPage();
/**
 * The player's pictures already carry their paths from the project's root; the others still need
 * src/assets in front. Both then have the same form, a path with its SVG and width.
 */
const files = [
  ...Object.entries(pictures).map(([name, picture]) => [`src/assets/${name}`, picture]),
  ...Object.entries(playerPictures(growingBook)),
];
// The argument is compared with the start of the whole path: `content-player` draws the player's
// pictures, `src/assets/imgs` one folder of the app's, and `./content-player` none. Without an
// argument the empty string matches every path.
for (const [file, [svg, width]] of files.filter(([file]) => file.startsWith(process.argv[2] ?? ''))) {
  await mkdir(dirname(file), { recursive: true });
  if (file.endsWith('.svg')) {
    await writeFile(file, `${svg}\n`);
    continue;
  }
  // Just the width is set, and the height follows from the viewBox: a drawing of 320 by 180 at
  // 1280 px becomes 1280 by 720. Without the body's margin that just fills Playwright's default
  // viewport.
  await page.setContent(`<style>body { margin: 0 } svg { display: block; width: ${width}px }</style>${svg}`);
  // The picture is cut to the box of the svg element. Without omitBackground the page's white
  // would fill what the drawing leaves open, such as the corners around a round button.
  await page.locator('svg').screenshot({ path: file, omitBackground: true });
}
await browser.close();
