/** The films are made of fragments of this length. */
export const SEGMENT_SECONDS = 4;

/** A playlist by which a player streams a film: its head, then fragment after fragment, all as ranges of the one file. */
export function playlist(film: Uint8Array, address: string): string {
  const all = boxes(film);
  const head = all.find(({ name }) => name === 'moov')!.end;
  const segments = all.flatMap(({ name, start }, i) =>
    name === 'moof'
      ? [`#EXTINF:${SEGMENT_SECONDS},`, `#EXT-X-BYTERANGE:${all[i + 1].end - start}@${start}`, address]
      : [],
  );
  return lines(
    `#EXT-X-TARGETDURATION:${SEGMENT_SECONDS}`,
    '#EXT-X-PLAYLIST-TYPE:VOD',
    `#EXT-X-MAP:URI="${address}",BYTERANGE="${head}@0"`,
    ...segments,
    '#EXT-X-ENDLIST',
  );
}

/** A playlist that offers a film in several heights, each with a playlist of its own. */
export function choiceOfHeights(variants: { height: number; film: Uint8Array; address: string }[]): string {
  return lines(
    ...variants.flatMap(({ height, film, address }) => {
      const seconds = boxes(film).filter(({ name }) => name === 'moof').length * SEGMENT_SECONDS;
      const bandwidth = Math.round((film.length * 8) / seconds);
      const width = Math.round((height * 8) / 9) * 2;
      return [`#EXT-X-STREAM-INF:BANDWIDTH=${bandwidth},RESOLUTION=${width}x${height}`, address];
    }),
  );
}

const lines = (...rest: string[]) => ['#EXTM3U', '#EXT-X-VERSION:7', ...rest, ''].join('\n');

/** Films are rows of boxes, each led by its length and its name. */
function boxes(film: Uint8Array): { name: string; start: number; end: number }[] {
  const bytes = Buffer.from(film.buffer, film.byteOffset, film.length);
  const found = [];
  for (let start = 0; start < bytes.length; start += bytes.readUInt32BE(start)) {
    found.push({ name: bytes.toString('latin1', start + 4, start + 8), start, end: start + bytes.readUInt32BE(start) });
  }
  return found;
}
