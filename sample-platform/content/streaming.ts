/** A playlist by which a player streams a film of one fragment: its head, then all the rest. */
export function playlist(film: Uint8Array, address: string): string {
  const head = startOf('moof', film);
  const rest = film.length - head;
  return `#EXTM3U
#EXT-X-VERSION:7
#EXT-X-TARGETDURATION:8
#EXT-X-PLAYLIST-TYPE:VOD
#EXT-X-MAP:URI="${address}",BYTERANGE="${head}@0"
#EXTINF:8.0,
#EXT-X-BYTERANGE:${rest}@${head}
${address}
#EXT-X-ENDLIST
`;
}

/** Films are rows of boxes, each led by its length and its name. */
function startOf(name: string, film: Uint8Array): number {
  const bytes = Buffer.from(film.buffer, film.byteOffset, film.length);
  let position = 0;
  while (position < bytes.length && bytes.toString('latin1', position + 4, position + 8) !== name)
    position += bytes.readUInt32BE(position);
  return position;
}
