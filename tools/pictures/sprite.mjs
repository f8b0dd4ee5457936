// The icons of the cards, as solid shapes that take the colour of their place.
const shapes = {
  book: 'M11 6.2C9 5 6.3 4.3 3 4.3V17.8C6.3 17.8 9 18.5 11 19.7ZM13 6.2C15 5 17.7 4.3 21 4.3V17.8C17.7 17.8 15 18.5 13 19.7Z',
  play: 'M12 2.5a9.5 9.5 0 1 0 0 19a9.5 9.5 0 1 0 0-19ZM9.7 7.6l7 4.4l-7 4.4Z',
  doc: 'M5.5 2.5H14L19 7.5v14H5.5ZM8.3 11v1.8h8V11ZM8.3 15v1.8h8V15Z',
  touch:
    'M9 12.5V5.2a1.7 1.7 0 0 1 3.4 0v5.3l5.3 1.1a1.9 1.9 0 0 1 1.5 2.2l-1 6.7H10.5l-4.6-6.3a1.5 1.5 0 0 1 2.2-2ZM6.6 8.5a4.8 4.8 0 1 1 8.2 0l-1.4-.7a3.2 3.2 0 1 0-5.4 0Z',
  'arrow-down': 'M12 16.5L4.5 9l1.6-1.6l5.9 5.9l5.9-5.9L19.5 9Z',
  delete: 'M9 2.5h6l1 1.5h4v2H4V4h4ZM5.5 7.5h13l-1 14h-11Z',
  download: 'M10.5 3h3v8h4L12 17l-5.5-6h4ZM4.5 19h15v2h-15Z',
  fullscreen: 'M4 4h6v2H6v4H4ZM14 4h6v6h-2V6h-4ZM4 14h2v4h4v2H4ZM18 14h2v6h-6v-2h4Z',
  print: 'M7 3h10v4H7ZM4 8.5h16a1.5 1.5 0 0 1 1.5 1.5v7H17.5v-3.5h-11V17h-4v-7A1.5 1.5 0 0 1 4 8.5ZM8.5 15.5h7V21h-7Z',
  rate: 'M12 2.5l2.9 6.2l6.600.8l-4.9 4.6l1.3 6.7l-5.9-3.4l-5.9 3.4l1.3-6.7l-4.9-4.6l6.6-.8Z',
  share:
    'M17.5 14.5a3 3 0 0 0-2.3 1.1L9 12.3a3 3 0 0 0 0-.6l6.2-3.3a3 3 0 1 0-.7-1.9v.3L8.2 10a3 3 0 1 0 0 4l6.3 3.2v.3a3 3 0 1 0 3-3Z',
  update: 'M12 4a8 8 0 0 1 6.6 3.5L21 5v7h-7l2.8-2.8a5.5 5.5 0 1 0 .4 4.8h2.6A8 8 0 1 1 12 4Z',
};

/**
 * Each key becomes a symbol's id, so renaming one breaks every reference to it. Paths share a 24
 * by 24 grid, which the viewBox has to match. With evenodd, a shape inside another is cut out: in
 * "play", a point in the triangle lies within two outlines, the circle's and its own, and stays
 * empty. No fill is set here, so the colour is inherited. Keys and paths enter the markup
 * unescaped and can't hold quotes.
 */
export const sprite = `<svg xmlns="http://www.w3.org/2000/svg">
${Object.entries(shapes)
  .map(([id, path]) => `  <symbol id="${id}" viewBox="0 0 24 24"><path fill-rule="evenodd" d="${path}"/></symbol>`)
  .join('\n')}
</svg>`;
