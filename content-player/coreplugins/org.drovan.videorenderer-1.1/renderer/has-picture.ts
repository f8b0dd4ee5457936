import { fetchPart } from '../../media/patient-fetch';

/** In which the tracks of a webm and of a part of a stream are named. */
const BEGINNING = 65_536;

/**
 * Whether a film has a picture, be it one that this phone can't decode: browsers play such a film as if it were sound alone.
 * Rejects where that can't be read.
 */
export async function hasPicture(url: string, signal: AbortSignal): Promise<boolean> {
  const read = async (from: number, length: number) =>
    new DataView((await fetchPart(url, from, from + length, { signal })).buffer);
  const beginning = textOf(await read(0, BEGINNING));
  // A transport stream has its pictures in packets of these numbers.
  if (beginning.startsWith('G')) return /\0\0\x01[\xe0-\xef]/.test(beginning);
  if (beginning.startsWith('\x1aE')) {
    const [tracks] = beginning.split('\x1fC\xb6u');
    return /V_[A-Z]/.test(tracks);
  }
  return /hdlr.{8}vide/s.test(textOf(await movieBox(read)));
}

/** What an mp4 says of its tracks, which stands before or after all that they hold. */
async function movieBox(read: (from: number, length: number) => Promise<DataView>): Promise<DataView> {
  for (let from = 0; ;) {
    const head = await read(from, 16);
    const size = head.getUint32(0) === 1 ? Number(head.getBigUint64(8)) : head.getUint32(0);
    if (textOf(head).startsWith('moov', 4)) return read(from, size);
    // Less than its own head: the film is damaged, or this is its last part.
    if (size < 8) throw new Error('The film names no tracks.');
    from += size;
  }
}

const textOf = (bytes: DataView) => new TextDecoder('latin1').decode(bytes);
