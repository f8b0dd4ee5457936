import { FILE_ADDRESS, pathInAddress } from '../files/address';
import { readFile } from '../files/opfs';
import { typeOf } from './headers';
import { isOversized } from './pictures';
import { parseRange } from './range';

export const isDeviceFile = ({ pathname }: URL) => pathname.startsWith(`${FILE_ADDRESS}/`);

/**
 * Downloaded pages are foreign code. In this sandbox they have an origin of their own: they run and play, but can't reach the
 * app's page, its files, its database or its tokens. A browser doesn't send the requests of such a page through the app's
 * service worker, so lessons that load further files have to be shown from a second origin.
 */
const SANDBOX = 'sandbox allow-scripts allow-forms allow-modals allow-popups';
const CAN_HOLD_SCRIPTS = /^text\/html|xml/;

/** A lesson fetches its pictures itself, before it shows them. */
const isPicture = ({ destination }: Request, type: string) =>
  destination === 'image' || (!destination && type.startsWith('image/'));

/** Answers with a file of the device, whole or in part. */
export async function deviceFile(request: Request): Promise<Response> {
  const path = pathInAddress(new URL(request.url).pathname.slice(FILE_ADDRESS.length));
  let file: File;
  try {
    file = await readFile(path);
  } catch (error) {
    return new Response((error as Error).message, { status: 404 });
  }
  const type = typeOf(path);
  if (isPicture(request, type) && (await isOversized(file, type))) return new Response(null, { status: 413 });
  const headers = new Headers({ 'Content-Type': type, 'Accept-Ranges': 'bytes', 'Cache-Control': 'no-store' });
  if (CAN_HOLD_SCRIPTS.test(type)) headers.set('Content-Security-Policy', SANDBOX);

  const range = parseRange(request.headers.get('Range'), file.size);
  if (range === 'bad') {
    headers.set('Content-Range', `bytes */${file.size}`);
    return new Response(null, { status: 416, headers });
  }
  const [start, end] = range === 'none' ? [0, file.size] : range;
  headers.set('Content-Length', String(end - start));
  if (range !== 'none') headers.set('Content-Range', `bytes ${start}-${end - 1}/${file.size}`);
  const body = request.method === 'HEAD' ? null : file.slice(start, end);
  return new Response(body, { status: range === 'none' ? 200 : 206, headers });
}
