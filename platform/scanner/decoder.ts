import type { ReadResult } from 'zxing-wasm/reader';
import { fetchUntilSilent, untilSilent } from '../http/silence';
import { keepAppFiles } from '../sw/app-files';

/** A QR code, with the place of its middle in the picture, and its size there. */
export interface Code {
  text: string;
  x: number;
  y: number;
  side: number;
}

/** Reads every QR code of a picture, in no order. */
type Decode = (picture: ImageData) => Promise<Code[]>;

let decoder: Promise<Decode> | undefined;

/** Loaded once. After a failure the next call tries again. */
export function loadDecoder(): Promise<Decode> {
  return (decoder ??= load().catch((error) => {
    decoder = undefined;
    throw new Error('The decoder of QR codes was not loaded.', { cause: error });
  }));
}

async function load(): Promise<Decode> {
  const program = untilSilent(import('zxing-wasm/reader'));
  const [{ prepareZXingModule, readBarcodes }, wasmBinary] = await Promise.all([program, binary()]);
  // Left to itself, the library would fetch its binary from somebody else's server.
  await prepareZXingModule({ overrides: { wasmBinary }, fireImmediately: true });
  keepAppFiles('scanner').catch((error) =>
    console.warn('The decoder was not kept for use without a connection:', error),
  );
  return async (picture) => (await readBarcodes(picture, { formats: ['QRCode'] })).map(placed);
}

function placed({ text, position: { topLeft, bottomRight } }: ReadResult): Code {
  const diagonal = Math.hypot(topLeft.x - bottomRight.x, topLeft.y - bottomRight.y);
  return {
    text,
    x: (topLeft.x + bottomRight.x) / 2,
    y: (topLeft.y + bottomRight.y) / 2,
    side: diagonal * Math.SQRT1_2,
  };
}

async function binary(): Promise<ArrayBuffer> {
  const response = await fetchUntilSilent('/zxing_reader.wasm');
  if (!response.ok) throw new Error(`The server answered ${response.status}.`);
  return response.arrayBuffer();
}
