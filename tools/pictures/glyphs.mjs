// The app's small pictures, as lines on a grid of 24 by 24.

const turn = (radius, angle) =>
  `${(12 + radius * Math.cos(angle)).toFixed(2)} ${(12 + radius * Math.sin(angle)).toFixed(2)}`;

/** Eight teeth around a hub. */
const gear = () => {
  // The angle from one tooth to the next, an eighth of a turn or about 0.785. A tooth takes 0.6 of
  // it at its root, from -0.3 to 0.3, which leaves about 0.185 as the gap.
  const tooth = Math.PI / 4;
  // Four corners for each tooth, 32 in all, in the order in which the line runs around. The first
  // is `18.31 10.05`: 6.6 from the centre, at an angle of -0.3.
  const outline = Array.from({ length: 8 }, (_, i) =>
    [
      [6.6, -0.3],
      [9, -0.19],
      [9, 0.19],
      [6.6, 0.3],
    ].map(([radius, angle]) => turn(radius, i * tooth + angle)),
  ).flat();
  return `M${outline.join('L')}Z M15 12a3 3 0 1 1-6 0a3 3 0 1 1 6 0Z`;
};

/**
 * Two half circles, since SVG draws nothing for an arc that ends where it starts. The radius is
 * 8.5 around 12 12, so a stroke of 1.8 reaches 9.4 and stays inside the grid.
 */
const circle = 'M20.5 12a8.5 8.5 0 1 1-17 0a8.5 8.5 0 1 1 17 0Z';

/**
 * Each value is the `d` of a single path, which `icon` in draw.mjs strokes and may tint. A piece
 * such as `v.01` is a line so short that its round ends make it a dot.
 */
export const glyphs = {
  menu: 'M4 6.5h16M4 12h16M4 17.5h16',
  search: 'M16.5 10.5a6 6 0 1 1-12 0a6 6 0 1 1 12 0ZM15 15l5 5',
  filter: 'M4 5h16l-6.2 7.5v6.7l-3.6-2.2v-4.5Z',
  globe: `${circle}M3.5 12h17M12 3.5c2.4 2.3 3.6 5.2 3.6 8.5s-1.2 6.2-3.6 8.5c-2.4-2.3-3.6-5.2-3.6-8.5s1.2-6.2 3.6-8.5Z`,
  info: `${circle}M12 11.3v5M12 7.9v.01`,
  help: `${circle}M9.4 9.7a2.6 2.6 0 1 1 3.7 2.3c-.7.4-1.1.9-1.1 1.7M12 16.6v.01`,
  gear: gear(),
  signOut: 'M13.5 4H6a1 1 0 0 0-1 1v14a1 1 0 0 0 1 1h7.5M10 12h10.5M17 8.5l3.5 3.5l-3.5 3.5',
  books: 'M4 4.5h4.5v15H4ZM8.5 7.5H13v12H8.5ZM14.4 7.3l3.9-1l3.3 12.3l-3.9 1Z',
  cap: 'M12 5L2.5 9.5L12 14l9.5-4.5ZM6.5 11.6v4.7c3.3 2.6 7.7 2.6 11 0v-4.7M21.5 9.7v5.8',
  download: 'M12 4v11M7.3 10.5L12 15.2l4.7-4.7M5 19.5h14',
  person: 'M16 8a4 4 0 1 1-8 0a4 4 0 1 1 8 0ZM4.5 20c.8-4 3.7-6 7.5-6s6.7 2 7.5 6Z',
  chat: 'M5 4.5h14a1.5 1.5 0 0 1 1.5 1.5v9a1.5 1.5 0 0 1-1.5 1.5h-6.5L8 20v-3.5H5a1.5 1.5 0 0 1-1.5-1.5V6A1.5 1.5 0 0 1 5 4.5ZM8 9h8M8 12.3h5',
  scan: 'M3.5 8V4.5a1 1 0 0 1 1-1H8M16 3.5h3.5a1 1 0 0 1 1 1V8M20.5 16v3.5a1 1 0 0 1-1 1H16M8 20.5H4.5a1 1 0 0 1-1-1V16M7.5 7.5h3v3h-3ZM13.5 7.5h3v3h-3ZM7.5 13.5h3v3h-3ZM13.5 13.5v.01M16.5 13.5v3M13.5 16.5v.01',
  offline: 'M8.2 6.7a6 6 0 0 1 9.6 3.6a4 4 0 0 1 2.4 6.5M16.3 18H7a4.3 4.3 0 0 1-.7-8.5M4 4l16 16',
  camera:
    'M4.5 7.5h3L9 5h6l1.5 2.5h3A1.5 1.5 0 0 1 21 9v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18V9a1.5 1.5 0 0 1 1.5-1.5ZM15.5 13a3.5 3.5 0 1 1-7 0a3.5 3.5 0 1 1 7 0Z',
  microphone: 'M15 11.5a3 3 0 0 1-6 0v-5a3 3 0 0 1 6 0ZM5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v3M8.5 21h7',
  folder: 'M3 18.5V6a1 1 0 0 1 1-1h4.8l2 2.5H18a1 1 0 0 1 1 1V10.5M3 18.5l3.2-8h15.3l-3.1 8Z',
  book: 'M12 6.5c-2.2-1.5-4.9-2.2-8.5-2.2v13c3.6 0 6.3.7 8.5 2.2c2.2-1.5 4.9-2.2 8.5-2.2v-13c-3.6 0-6.3.7-8.5 2.2ZM12 6.5v13',
  play: `${circle}M10 8.3v7.4l6-3.7Z`,
  doc: 'M6 3.5h8.5L19 8v12.5H6ZM14 3.5V8.5h5M9 12.5h7M9 16h7',
  touch:
    'M9 11.5V5.2a1.7 1.7 0 0 1 3.4 0v5.3l5.3 1.1a1.9 1.9 0 0 1 1.5 2.2l-1 5.7H10.5l-4.6-5.3a1.5 1.5 0 0 1 2.2-2L9 13',
};
