/*
 * Builds the SVG pictures of lessons, textbooks and courses as plain strings. A subject's entry in
 * SUBJECTS gives three colours and one or more scenes, and sceneOf picks among the scenes by class
 * number. The exported functions lay a ground under the scene, add a spine, number or sign where
 * needed, and wrap it all as one image. Drawing happens on a grid of 200 by 200, and what comes
 * later in the string covers what comes before.
 */
import { LETTERS } from './letters';
import type { Audience, Kind, Lesson } from './library';

/** Ground, deep tone and light tone of a subject's pictures. */
type Colours = [ground: string, deep: string, light: string];

/**
 * Gives only the inner shapes, without a root element or a ground, so it must be wrapped by
 * picture and have its ground painted first.
 */
type Scene = (colours: Colours) => string;

/** Where a subject has two scenes, they take turns from class to class. */
const SUBJECTS: Record<string, { colours: Colours; scenes: Scene[] }> = {
  english: { colours: ['#ffd9a8', '#d9622b', '#fff6e9'], scenes: [openBook(LETTERS.english)] },
  hindi: { colours: ['#ffc9c4', '#c63d4f', '#fff1ef'], scenes: [openBook(LETTERS.hindi)] },
  urdu: { colours: ['#bfe8d4', '#16805c', '#effaf4'], scenes: [openBook(LETTERS.urdu)] },
  sanskrit: { colours: ['#fbe3a1', '#b57a0b', '#fffaea'], scenes: [openBook(LETTERS.sanskrit)] },
  mathematics: {
    colours: ['#c3d8ff', '#2f5fd0', '#f0f5ff'],
    scenes: [
      ([, deep, light]) => `
      <path d="M38 150V62l88 88z" fill="${deep}"/><path d="M58 130V110l20 20z" fill="${light}"/>
      <circle cx="138" cy="74" r="27" fill="#ffb03a"/><path d="M138 47a27 27 0 0 1 27 27h-27z" fill="#fff"/>
      <path d="M134 118h32M150 102v32" stroke="#e5566d" stroke-width="9" stroke-linecap="round"/>
      <path d="M72 50h26" stroke="#23a58b" stroke-width="9" stroke-linecap="round"/>`,
      ([, deep, light]) => `
        <rect x="42" y="46" width="116" height="108" rx="10" fill="${light}" stroke="${deep}" stroke-width="8"/>
        <path d="M46 76h108M46 102h108M46 128h108" stroke="${deep}" stroke-width="4"/>
        <g fill="#e5566d"><circle cx="62" cy="76" r="10"/><circle cx="83" cy="76" r="10"/><circle cx="138" cy="76" r="10"/></g>
        <g fill="#ffb03a"><circle cx="62" cy="102" r="10"/><circle cx="117" cy="102" r="10"/><circle cx="138" cy="102" r="10"/></g>
        <g fill="#23a58b"><circle cx="62" cy="128" r="10"/><circle cx="83" cy="128" r="10"/><circle cx="104" cy="128" r="10"/></g>`,
    ],
  },
  science: {
    colours: ['#bdeaf0', '#10788a', '#effbfc'],
    scenes: [
      ([, deep, light]) => `
      <path d="M84 42h32v40l33 58a13 13 0 0 1-11 20H62a13 13 0 0 1-11-20l33-58z" fill="${light}" stroke="${deep}" stroke-width="7" stroke-linejoin="round"/>
      <path d="M70 118h60l13 23a8 8 0 0 1-7 12H64a8 8 0 0 1-7-12z" fill="#36b58f"/>
      <path d="M78 42h44" stroke="${deep}" stroke-width="9" stroke-linecap="round"/>
      <circle cx="86" cy="137" r="6" fill="#fff"/><circle cx="108" cy="128" r="4.500" fill="#fff"/><circle cx="117" cy="142" r="5" fill="#fff"/>
      <circle cx="152" cy="62" r="11" fill="#ffb03a"/><circle cx="48" cy="80" r="7" fill="#e5566d"/>`,
      ([, deep, light]) => `
        <circle cx="100" cy="98" r="38" fill="${deep}"/><path d="M69 80q31 13 62-6M63 105q37 14 74-6" fill="none" stroke="#36b58f" stroke-width="9" stroke-linecap="round"/>
        <ellipse cx="100" cy="98" rx="68" ry="19" fill="none" stroke="${light}" stroke-width="8" transform="rotate(-20 100 98)"/>
        <path d="M68 80a38 38 0 0 1 64-3" fill="none" stroke="${deep}" stroke-width="12"/>
        <circle cx="156" cy="48" r="10" fill="#ffb03a"/><circle cx="46" cy="52" r="5" fill="#fff"/><circle cx="148" cy="136" r="5" fill="#fff"/><circle cx="60" cy="152" r="7" fill="#e5566d"/>`,
    ],
  },
  environmentalstudies: {
    colours: ['#cdeeb4', '#3b8a2e', '#f4fbef'],
    scenes: [
      ([, deep]) => `
      <circle cx="150" cy="54" r="17" fill="#ffc234"/>
      <path d="M20 160q42-34 84-14t76-6v20z" fill="#8ccf6a"/>
      <path d="M76 150V98" stroke="#8a5a34" stroke-width="11" stroke-linecap="round"/>
      <circle cx="76" cy="76" r="30" fill="${deep}"/><circle cx="56" cy="92" r="18" fill="${deep}"/><circle cx="97" cy="92" r="19" fill="${deep}"/>
      <path d="M116 150v-28l21-18 21 18v28z" fill="#fff"/><path d="M110 124l27-24 27 24" fill="none" stroke="#d9622b" stroke-width="8" stroke-linecap="round" stroke-linejoin="round"/>
      <path d="M131 150v-18h12v18z" fill="#d9622b"/>`,
    ],
  },
  socialscience: {
    colours: ['#e4d2ff', '#6d3fb8', '#f8f3ff'],
    scenes: [
      ([, deep, light]) => `
      <path d="M48 152V96q0-6 6-6h92q6 0 6 6v56z" fill="${light}"/>
      <path d="M82 152v-28a18 18 0 0 1 36 0v28zM56 152v-20a8 8 0 0 1 16 0v20zM128 152v-20a8 8 0 0 1 16 0v20z" fill="${deep}"/>
      <path d="M68 90a32 32 0 0 1 64 0z" fill="#ffb03a"/><path d="M100 58V42" stroke="${deep}" stroke-width="5" stroke-linecap="round"/>
      <path d="M102 42l17 6-17 6z" fill="#e5566d"/><path d="M36 156h128" stroke="${deep}" stroke-width="9" stroke-linecap="round"/>`,
    ],
  },
};

/** An open book with letters on its left page and lines on the right one. */
function openBook(letters: string): Scene {
  // The outer call happens once per subject while SUBJECTS is set up, which works above this
  // declaration because functions are hoisted. The letters are path data, shrunk to a quarter and
  // then moved: a point at 40, -40 lands at 77, 92 on the left page.
  return ([, deep, light]) => `
    <path d="M100 66q-30-17-66-10v86q36-7 66 10 30-17 66-10V56q-36-7-66 10z" fill="${light}" stroke="${deep}" stroke-width="7" stroke-linejoin="round"/>
    <path d="M100 66v84" stroke="${deep}" stroke-width="5"/>
    <path d="${letters}" transform="translate(67 102) scale(.25)" fill="${deep}"/>
    <path d="M114 84q18-7 37-6M114 102q18-7 37-6M114 120q18-7 26-6" fill="none" stroke="#ffb03a" stroke-width="6" stroke-linecap="round"/>`;
}

/**
 * Belongs to no subject and is used for the covers of courses. Only the round shape at the bottom
 * and the curve on it take the subject's colours, so the rest looks alike on all courses.
 */
const blackboard: Scene = ([, deep, light]) => `
  <rect x="34" y="44" width="132" height="84" rx="8" fill="#2c4a43" stroke="#b9814e" stroke-width="8"/>
  <path d="M54 68h44M54 86h62M54 104h30" stroke="#fff" stroke-width="6" stroke-linecap="round"/>
  <circle cx="136" cy="80" r="12" fill="#ffc234"/>
  <path d="M60 164l10-36M140 164l-10-36" stroke="#b9814e" stroke-width="8" stroke-linecap="round"/>
  <circle cx="100" cy="150" r="15" fill="${deep}"/><path d="M100 136q2-9 10-10" fill="none" stroke="${light}" stroke-width="5" stroke-linecap="round"/>`;

/**
 * Signs are drawn around the point 0, 0, because lessonPicture moves that point to the middle of
 * its badge. The tip at x 10 ends up at 174, well inside the badge.
 */
const PLAY = '<path d="M-7-10v20L10 0z" fill="#fff"/>';
const PAGE = '<path d="M-9-6H9M-9 1H9M-9 8H2" stroke="#fff" stroke-width="4" stroke-linecap="round"/>';
const POINTER = '<path d="M-8-13V9l6-5 4 9 5-2-4-9h8z" fill="#fff"/>';
/**
 * Without fill="none" the open corner of the arrow would be filled black, the default in SVG.
 */
const ARROW =
  '<path d="M-8 8 8-8M-4-8H8V4" fill="none" stroke="#fff" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"/>';
/**
 * The sign shows what one does with a lesson rather than its format: watch, read, follow a link or
 * take part. The Record type makes the compiler ask for a sign when a kind is added.
 */
const SIGNS: Record<Kind, string> = {
  mp4: PLAY,
  webm: PLAY,
  youtube: PLAY,
  pdf: PAGE,
  epub: PAGE,
  doc: PAGE,
  link: ARROW,
  web: POINTER,
  h5p: POINTER,
  play: POINTER,
  quiz: POINTER,
};

/** A picture of 400 by 400 pixels; `scene` is drawn on 200 by 200. */
const picture = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400" viewBox="0 0 200 200">${content}</svg>`;

/**
 * Shared by book covers and lesson pictures, so a book and a lesson of the same subject and class
 * show the same scene.
 */
const sceneOf = ({ subject, schoolClass }: Audience): { colours: Colours; drawing: string; number: string } => {
  // Several subjects can be joined by a plus sign, and the first one decides: science+mathematics
  // is drawn as science. That first code must be a key of SUBJECTS, or the unpacking throws.
  const { colours, scenes } = SUBJECTS[subject.split('+')[0]];
  // Takes the first run of digits, so class7 gives 7. A class without digits gives an empty
  // string, which counts as 0 when the scene is chosen.
  const number = /\d+/.exec(schoolClass)?.[0] ?? '';
  // The remainder stays within the list whatever its length. With two scenes, class 6 gets the
  // first (6 % 2 = 0) and class 7 the second (7 % 2 = 1); with one scene the remainder is 0 for
  // any class.
  return { colours, drawing: scenes[Number(number) % scenes.length](colours), number };
};

/** The cover of a textbook: the scene of its subject, a spine and the number of the class. */
export function bookCover(book: Audience): string {
  const { colours, drawing, number } = sceneOf(book);
  const [ground, deep] = colours;
  // The badge with the number comes last so that no scene hides it. The text's y is its baseline,
  // hence 179 for a circle centred at 170. An empty number is falsy and gives way to the star.
  return picture(`<rect width="200" height="200" fill="${ground}"/><path d="M0 0h14v200H0z" fill="${deep}"/>${drawing}
    <circle cx="166" cy="170" r="22" fill="${deep}"/>
    <text x="166" y="179" text-anchor="middle" font-family="sans-serif" font-size="25" font-weight="700" fill="#fff">${number || '★'}</text>`);
}

export function courseCover({ subject }: Audience): string {
  // The whole subject is used as the key here, so a course needs a single subject, not several
  // joined by a plus sign.
  const { colours } = SUBJECTS[subject];
  return picture(`<rect width="200" height="200" fill="${colours[0]}"/>${blackboard(colours)}`);
}

/** The scene of a lesson's subject on a round ground. */
export const lessonScene = (lesson: Lesson): string => picture(roundScene(lesson));

/** The picture of a lesson: its scene with the sign of its kind. */
export function lessonPicture(lesson: Lesson): string {
  // Unlike in sceneOf the subject isn't split, so a lesson needs a single subject that is a key of
  // SUBJECTS.
  const [, deep, light] = SUBJECTS[lesson.subject].colours;
  // The group moves the badge and its sign together to the lower right corner. With its radius of
  // 25 and half the stroke of 6 the circle reaches 164 + 28 = 192, which still fits into 200.
  return picture(`${roundScene(lesson)}
    <g transform="translate(164 164)"><circle r="25" fill="${deep}" stroke="${light}" stroke-width="6"/>${SIGNS[lesson.kind]}</g>`);
}

/**
 * Returns shapes without the root element, so that lessonPicture can put its badge on top before
 * wrapping them.
 */
function roundScene(lesson: Lesson): string {
  const { colours, drawing } = sceneOf(lesson);
  // The light tone fills the corners and the ground colour the circle, which leaves 12 units free
  // at each edge (100 - 88).
  return `<rect width="200" height="200" fill="${colours[2]}"/><circle cx="100" cy="100" r="88" fill="${colours[0]}"/>${drawing}`;
}

/** The same as the app's. */
export const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128" viewBox="0 0 96 96"><rect width="96" height="96" rx="22" fill="#dff3ea"/><g transform="translate(48 49) scale(1)">
  <path d="M0 12V-8" fill="none" stroke="#0f6b4b" stroke-width="3.5"/>
  <path d="M1-7C-2-21-12-26-25-26C-24-12-14-6 1-7Z" fill="#07bc81"/>
  <path d="M-1-12C0-27 10-34 23-35C24-21 15-12-1-12Z" fill="#168e64"/>
  <path d="M0 12C-9 5-20 3-32 3a2 2 0 0 0-2 2V24a2 2 0 0 0 2 2C-20 26-9 28 0 34C9 28 20 26 32 26a2 2 0 0 0 2-2V5a2 2 0 0 0-2-2C20 3 9 5 0 12Z" fill="#168e64"/>
  <path d="M0 12C-8 6-17 3-29 2V21C-17 22-8 24 0 29C8 24 17 22 29 21V2C17 3 8 6 0 12Z" fill="#fff"/>
  <path d="M0 12V29" stroke="#168e64" stroke-width="2"/>
  <path d="M-22 8.5q8 1 15 4.5M-22 14.5q8 1 15 4.5M22 8.5q-8 1-15 4.5M22 14.5q-8 1-15 4.5" fill="none" stroke="#9fd8c1" stroke-width="2" stroke-linecap="round"/></g></svg>`;
