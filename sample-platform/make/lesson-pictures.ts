/*
 * Builds the drawings of the interactive lessons as SVG markup. Small helpers turn colours and
 * coordinates into single elements, `square` and `sign` wrap these as a `Drawing`, and `DRAWINGS`
 * lists the results by name. `lesson-media.ts` looks a drawing up by the name of its file and
 * photographs it. SVG paints in the order of the markup, so whatever is joined later covers what
 * came before. The strings are put together once, on import, which is why helpers and colours must
 * be defined above the drawings that use them.
 */
import { times, waterScene } from '../content/water-scene';

/** A picture: the size of its drawing, how many pixels each unit gets, and what is drawn. */
export interface Drawing {
  /**
   * These are the units of the `viewBox`, in which the coordinates of the markup count. What lies
   * outside is cut off.
   */
  size: [width: number, height: number];
  /**
   * The bird's 600 × 90 units at 2 give a picture of 1200 × 180 pixels. The product becomes the
   * size of the viewport, so it should be whole.
   */
  scale: number;
  /**
   * Only the content of the `<svg>`; the element itself is added when the picture is taken, with
   * round line ends and no background. Places that nothing covers stay transparent.
   */
  markup: string;
}

const square = (markup: string, scale = 4): Drawing => ({ size: [100, 100], scale, markup });
const fill = (colour: string, path: string) => `<path d="${path}" fill="${colour}"/>`;
/**
 * `fill="none"` is needed because SVG fills even an open path with black.
 */
const line = (colour: string, width: number, path: string) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}"/>`;
const dot = (colour: string, x: number, y: number, radius: number) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${colour}"/>`;
/**
 * Turns copies about the point 50 50, so it fits only drawings of 100 × 100 units. The markup
 * shows the copy at the top; with a count of 12 the others follow every 30 degrees.
 */
const around = (count: number, markup: string) =>
  times(count, (i) => `<g transform="rotate(${(i * 360) / count} 50 50)">${markup}</g>`);
/**
 * The disc comes first, or it would hide the symbol.
 */
const sign = (colour: string, markup: string) => square(dot(colour, 50, 50, 48) + markup);

const DARK = '#2b2118';
const LEAF = '#3f9d42';
const WOOD = '#8a5a34';
/**
 * A bare path, since the lessons' clouds differ in colour, outline and size.
 */
const CLOUD = 'M22 52a17 17 0 0 1 0-34 22 22 0 0 1 40-4 16 16 0 0 1 20 8 15 15 0 0 1-2 30z';
/**
 * The mound peaks at y = 81, half as high as its control point. Joined after the seed, which
 * reaches down to 90, it buries the lowest 9 units.
 */
const SOIL = fill('#7a4e2d', 'M6 98q44-34 88 0z');

/**
 * The eyes are passed in, so that the same seed can have them closed as arcs or open as dots.
 */
const seed = (eyes: string) =>
  `<ellipse cx="50" cy="62" rx="23" ry="28" fill="#d9a05b"/>${eyes}${line(DARK, 2, 'M45 70q5 4 10 0')}`;

/**
 * The hair lies between shirt and face. The face spans 23 to 77, so of Mina's dots at 19 and 81
 * the outer parts show as buns.
 */
const child = (skin: string, shirt: string, hair: string) =>
  square(`${fill(shirt, 'M16 100q2-28 34-28t34 28z')}${hair}${dot(skin, 50, 45, 27)}
    ${fill(DARK, 'M22 44q-2-30 28-30t28 30q-14-6-22-18-12 14-34 18z')}${dot(DARK, 40, 48, 3)}${dot(DARK, 60, 48, 3)}
    ${line(DARK, 2.5, 'M41 58q9 8 18 0')}`);

/** Four beats of the wing, then the bird at rest. */
const bird = times(5, (i) => {
  // The number is the height of the curve's control point, and the wing reaches half of the way to
  // it from 48: up to 25, to 37, down to 68 and to 37 again.
  const wing = i < 4 ? `M44 48Q40 ${[2, 26, 88, 26][i]} 72 48z` : 'M38 46q16 22 34 2z';
  const legs = i < 4 ? '' : line('#d9622b', 3, 'M54 68v14m12-14v14');
  // Each bird stands 120 units right of the last, so five fill the width of 600 that `DRAWINGS`
  // states. Another count needs another width.
  return `<g transform="translate(${i * 120})">${legs}${fill('#1d6fb0', 'M34 50 6 36l6 26z')}
    <ellipse cx="58" cy="52" rx="30" ry="19" fill="#2b9be0"/>${dot('#2b9be0', 88, 37, 15)}${dot(DARK, 92, 34, 2.5)}
    ${fill('#ffa11d', 'm101 33 14 5-14 6z')}${fill('#14578f', wing)}</g>`;
});

/**
 * Painted from back to front: sky, sun, cloud, two hills, flowers. The remainder scatters the
 * flowers without chance, so that each run draws the same: number 3 stands at x = 125, y = 135.
 */
const meadow = `${fill('#cfeaf9', 'M0 0h320v180H0z')}${dot('#ffd45c', 262, 34, 16)}
  <g transform="translate(40 14) scale(.5)">${fill('#fff', CLOUD)}</g>
  ${fill('#b3dd8e', 'M0 112q60-34 140-8t180-10v86H0z')}${fill('#84c561', 'M0 126q160-22 320 0v54H0z')}
  ${times(9, (i) => dot(['#fff', '#ffe066', '#f58ca0'][i % 3], 14 + i * 37, 128 + ((i * 5) % 8), 2))}`;

/**
 * A name that is missing here gives `undefined`, and taking its picture fails. Where `times` lays
 * out a grid, remainder and comparison pick the place: the last of the window's four panes, 3,
 * goes to x = 53, y = 50.
 */
export const DRAWINGS: Record<string, Drawing> = {
  meadow: { size: [320, 180], scale: 6, markup: meadow },
  bird: { size: [600, 90], scale: 2, markup: bird },
  seed: square(seed(line(DARK, 2, 'M37 58q4 4 8 0m10 0q4 4 8 0')) + SOIL),
  rain: square(
    `<g transform="translate(14 2) scale(.72)">${fill('#8fa3b0', CLOUD)}</g>
    ${times(10, (i) => line('#2b87c8', 1.6, `M${27 + i * 5.4} ${43 + ((i * 7) % 15)}l-1.5 6`))}
    <g transform="translate(25 50) scale(.5)">${seed(dot(DARK, 41, 57, 3) + dot(DARK, 59, 57, 3))}${SOIL}</g>`,
    7,
  ),
  sprout: square(
    line(LEAF, 4, 'M50 88q-4-24 0-46') +
      fill('#5cb85c', 'M50 50Q16 54 12 22q36-2 38 28M50 44q0-34 38-36 0 36-38 36') +
      SOIL,
    6,
  ),
  tree: square(
    `${fill(WOOD, 'M38 99q7-14 6-44h12q-1 30 6 44z')}${dot('#2f7d32', 27, 46, 21)}${dot('#2f7d32', 73, 46, 21)}
    ${dot(LEAF, 50, 32, 29)}${times(6, (i) => dot('#ffb03a', 22 + i * 11.5, [48, 30, 46, 18, 36, 50][i], 3.2))}`,
    7,
  ),
  star: square(
    '<path d="m50 7 13 28 31 4-23 21 6 31-27-15-27 15 6-31L6 39l31-4z" fill="#ffc234" stroke="#e09412" stroke-width="4"/>',
  ),
  arrow: sign('#17754c', line('#fff', 10, 'M26 50h46M54 30l20 20-20 20')),
  ear: sign(
    '#0b63c5',
    fill('#fff', 'M20 40h13l17-14v48L33 60H20z') + line('#fff', 5, 'M59 39q8 11 0 22m9-30q15 19 0 38'),
  ),
  microphone: sign(
    '#17754c',
    line('#fff', 20, 'M50 28v20') + line('#fff', 5, 'M31 47a19 19 0 0 0 38 0M50 67v12m-11 0h22'),
  ),
  stop: sign('#c62828', '<rect x="31" y="31" width="38" height="38" rx="5" fill="#fff"/>'),

  ladoo: square(
    dot('#e58e14', 50, 51, 43) +
      dot('#f9ad2e', 48, 47, 39) +
      around(7, dot('#e58e14', 50, 24, 3) + dot('#ffd981', 56, 37, 3)),
  ),
  lid: {
    size: [160, 50],
    scale: 5,
    markup: `<rect width="160" height="50" rx="7" fill="#c2364f"/>${line('#ffd45c', 5, 'M80 3v44M3 25h154')}
      ${fill('#ffe9a8', 'M80 25 58 12v26l44-26v26z')}${dot('#ffd45c', 80, 25, 5)}`,
  },
  mina: child('#d9a273', '#e5566d', dot(DARK, 19, 50, 10) + dot(DARK, 81, 50, 10)),
  ravi: child('#b97d4f', '#2b87c8', ''),
  zoya: child('#e6b88c', '#23a58b', fill(DARK, 'M20 42h60l3 38H17z')),

  rangoli: square(
    `${dot('#7b2d8b', 50, 50, 48)}${around(12, dot('#ffc234', 50, 12, 7) + dot('#fff', 50, 12, 2.5))}
    ${around(8, dot('#e5566d', 50, 30, 8))}${dot('#23a58b', 50, 50, 13)}${dot('#fff', 50, 50, 5)}`,
    6,
  ),
  kite: square(
    `${fill('#e5566d', 'M50 2v30H20z')}${fill('#ffc234', 'M50 2v30h30z')}${fill('#2b87c8', 'M50 76V32H20z')}
    ${fill('#23a58b', 'M50 76V32h30z')}${line(DARK, 1.5, 'M50 76q-14 10 0 14t20 6')}`,
    6,
  ),
  window: square(
    fill(WOOD, 'M14 4h72v86h6v7H8v-7h6z') +
      times(4, (i) => fill('#bfe4f7', `M${20 + (i % 2) * 33} ${i < 2 ? 10 : 50}h27v35h-27z`)),
    6,
  ),

  mango: square(
    fill('#ffb21e', 'M52 20q36 2 34 36T26 92q-14-4-4-16t2-28q2-28 28-28') + fill(LEAF, 'M52 21Q60 0 88 8 76 26 52 21'),
  ),
  carrot: square(line(LEAF, 6, 'M66 32 68 8M68 34 86 14M70 36l22-2') + fill('#f47c20', 'M50 28q20-6 24 22L12 92z')),
  rice: square(
    `<path d="M16 52q34-52 68 0z" fill="#fffdf5" stroke="#d8d0b8" stroke-width="2"/>${fill('#2b87c8', 'M8 52h84q-4 36-42 36T8 52')}
    ${times(6, (i) => line('#c9bf9f', 2, `M${30 + i * 7} ${45 - (i % 3) * 5}l3-1`))}`,
  ),
  cotton: square(
    `${line(WOOD, 5, 'M50 64v30')}<g stroke="#b8c4d0" stroke-width="2">${dot('#fff', 50, 27, 20)}${dot('#fff', 29, 46, 20)}
    ${dot('#fff', 71, 46, 20)}${dot('#fff', 50, 50, 17)}</g>${fill(WOOD, 'm50 76-30-12 22-2 8-12 8 12 22 2z')}`,
  ),
  shirt: square(fill('#e5566d', 'M34 12q16 14 32 0l30 18-11 18-11-6v48H26V42l-11 6L4 30z')),
  chair: square(line(WOOD, 7, 'M28 94V10m44 0v84M28 18h44M28 34h44') + line('#b9814e', 12, 'M22 60h56')),
  rope: square(
    times(
      4,
      (i) =>
        `<ellipse cx="48" cy="${66 - i * 11}" rx="34" ry="14" fill="none" stroke="${i % 2 ? '#d9b06f' : '#b98d47'}" stroke-width="8"/>`,
    ) + line('#b98d47', 8, 'M80 70q12 12 6 22'),
  ),
  spoon: square(
    `<g transform="rotate(40 50 50)"><ellipse cx="50" cy="20" rx="15" ry="21" fill="#93a1ad"/>${line('#93a1ad', 8, 'M50 38v60')}</g>`,
  ),
  bucket: square(
    line('#66727f', 3, 'M20 38q30-58 60 0') + fill('#2b87c8', 'M18 38h64l-9 54H27z') + line('#1d6fb0', 7, 'M17 38h66'),
  ),
  egg: square(
    '<path d="M50 8c20 0 32 34 32 52a32 32 0 0 1-64 0C18 42 30 8 50 8" fill="#f7e6cc" stroke="#d8bf98" stroke-width="2"/>',
  ),
  salt: square(
    `<path d="M32 32h36l7 60H25z" fill="#f4f8fb" stroke="#93a1ad" stroke-width="3"/>${fill('#93a1ad', 'M30 32q0-24 20-24t20 24z')}
    ${times(3, (i) => dot('#fff', 41 + i * 9, 20, 2))}${line('#b8c4d0', 2, 'M30 54h40')}`,
  ),

  // The film's landscape, without its sun: the lesson has one that moves.
  coast: { size: [640, 360], scale: 3, markup: waterScene(0) + fill('#cfeaf9', 'M20 10h120v120H20z') },
  sun: square(dot('#ffc234', 50, 50, 27) + around(12, line('#ffb03a', 5, 'M50 4v11'))),
  cloud: { size: [100, 56], scale: 6, markup: `<path d="${CLOUD}" fill="#fff" stroke="#a9c6da" stroke-width="1.5"/>` },
};
