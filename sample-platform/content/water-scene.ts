/** What the film says, a line for each of its equally long parts. */
export const CAPTIONS = [
  ['The water cycle', 'The water that you drank today has been on a long journey.'],
  ['Evaporation', 'The sun warms the sea. Water rises into the air as vapour.'],
  ['Condensation', 'High up the air is cold. The vapour turns into tiny drops: a cloud.'],
  ['Precipitation', 'The wind drives the cloud to the hills. Its drops grow heavy and fall.'],
  ['Groundwater', 'Some of the rain soaks into the ground and fills our wells.'],
  ['Back to the sea', 'The rest flows down the river, and the journey begins again.'],
];

/** So many parts of a drawing, as one text. */
export const times = (count: number, draw: (i: number) => string) =>
  Array.from({ length: count }, (_, i) => draw(i)).join('');

/** A landscape from the sea to the hills, `second` seconds into the minute in which its water goes round once. */
export function waterScene(second: number): string {
  /** Grows from 0 to 1 between two moments. */
  const between = (from: number, to: number) => Math.min(1, Math.max(0, (second - from) / (to - from)));
  // Fades in during the first second and out during the last: `during(34, 48)` is 0.5 at 34.5, 1
  // from 35 to 47 and 0 again at 48.
  const during = (from: number, to: number) => between(from, from + 1) - between(to - 1, to);
  // The cloud's scale: the product lets it grow from 19 to 27, stay whole until 50 and shrink to
  // nothing by 58.
  const cloud = between(19, 27) * (1 - between(50, 58));
  // White is 255; the cloud darkens to 150 by second 34 and is white again at 50.
  const grey = Math.round(255 - 105 * between(29, 34) * (1 - between(44, 50)));
  // A smaller y is higher up, so the water in the well climbs from 288 to 266.
  const wellTop = 288 - 22 * between(42, 49);

  // Six degrees a second make one full turn in 60 seconds, so the rays end the minute where they
  // began.
  const rays = times(12, (i) => `<path d="M0 36v14" transform="rotate(${i * 30 + second * 6})"/>`);
  const vapour = times(6, (i) => {
    // Each wisp climbs for three seconds and starts over; `i * 0.37` staggers them. The sine makes
    // it invisible at both ends, which hides the jump back to the bottom.
    const rise = (second / 3 + i * 0.37) % 1;
    return `<path d="M${50 + i * 30} ${225 - rise * 95}q8-8 0-16t0-16m-6 6 6-7 7 6" opacity="${Math.sin(rise * Math.PI)}"/>`;
  });
  // The remainders scatter the drops without chance, so the same second gives the same picture.
  // Drop 3 stands at 425 + 141 % 130 = 436.
  const rain = times(30, (i) => `<path d="M${425 + ((i * 47) % 130)} ${95 + ((second * 90 + i * 31) % 100)}l-3 10"/>`);
  // The drops sink from 240 to 288 in four seconds, then begin again at the top.
  const seeping = times(7, (i) => `<circle cx="${410 + i * 32}" cy="${240 + ((second * 12 + i * 17) % 48)}" r="3"/>`);
  const trees = times(5, (i) => {
    const place = `translate(${470 + i * 36} ${216 - (i % 2) * 12})`;
    return `<g transform="${place}"><path d="M0 0v-14" stroke="#7a4e2d" stroke-width="4"/><circle cy="-21" r="11" fill="#2f7d32"/></g>`;
  });
  // Runs from the hills to the sea and is drawn twice: as a broad blue band and as white dashes on
  // it. The negative dash offset moves the dashes in the direction of the path, so the river flows
  // downhill.
  const river = 'M500 132q-26 36-62 50t-80 32-140 28';

  // Later shapes cover earlier ones, so their order matters: the cloud comes last and passes in
  // front of the hills. It drifts from x 190 to 488 between seconds 28 and 35, which puts it above
  // the rain that starts at 34. The ground water swells between 42 and 49, in step with `wellTop`.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 360" stroke-linecap="round">
    <rect width="640" height="360" fill="#cfeaf9"/>
    <g transform="translate(78 70)" stroke="#ffb03a" stroke-width="5"><circle r="26" fill="#ffc234"/>${rays}</g>
    <path d="M340 230 500 104l52 48 40-34 48 44v68z" fill="#8fa3b0"/><path d="m500 104 26 24-18-3-10 9-10-9-17 2z" fill="#fff"/>
    <path d="M0 238q20 ${Math.sin(second * 2) * 8} 40 0${'t40 0'.repeat(6)}V360H0z" fill="#2b87c8"/>
    <path d="M150 360q30-90 80-122h410v122z" fill="#c79a66"/>
    <path d="M176 300q230-${10 + 22 * between(42, 49)} 464-8v68H150z" fill="#7fb2d6"/>
    <path d="M220 244q90-40 190-54t230-14v62z" fill="#7cc25b"/>${trees}
    <path d="${river}" fill="none" stroke="#2b87c8" stroke-width="${5 + 7 * between(36, 46)}"/>
    <path d="${river}" fill="none" stroke="#fff" stroke-width="2" stroke-dasharray="8 22" stroke-dashoffset="${-second * 24}" opacity="${0.3 + 0.7 * between(49, 51)}"/>
    <path d="M372 228h20v76h-20z" fill="#5d4630"/><path d="M372 ${wellTop}h20V304h-20z" fill="#2b87c8"/>
    <path d="M368 222h28v12h-28z" fill="#eee"/><path d="m366 210 16-10 16 10zm5 0v12m22-12v12" fill="#d9622b" stroke="#d9622b" stroke-width="3"/>
    <path d="M412 232v-16h28v16z" fill="#fff"/><path d="m407 217 19-15 19 15z" fill="#d9622b"/>
    <g fill="none" stroke="#fff" stroke-width="4" opacity="${during(10, 29) + between(56, 58)}">${vapour}</g>
    <g stroke="#1d6fb0" stroke-width="2.500" opacity="${during(34, 48)}">${rain}</g>
    <g fill="#1d6fb0" opacity="${during(40, 52)}">${seeping}</g>
    <path transform="translate(${190 + 298 * between(28, 35)} 72) scale(${cloud})" fill="rgb(${grey} ${grey} ${Math.min(255, grey + 16)})"
      d="M-62 24a23 23 0 0 1 0-46 34 34 0 0 1 60-14 28 28 0 0 1 48 12 24 24 0 1 1 14 48z"/>
  </svg>`;
}
