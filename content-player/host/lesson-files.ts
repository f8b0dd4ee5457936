import type { FileAnswer, FileRequest } from '@platform/content-origin/types';
import { pathInAddress } from '@platform/files/address';
import { fetchUntilSilent } from '@platform/http/silence';
import { AppLables } from '../core/texts';
import { PATIENCE } from './web-service';

const NOT_FOUND: FileAnswer = { status: 404, headers: [], body: null };
/** Not the content policy with which the app's own origin guards itself against such a page. */
const PASSED_ON = ['content-type', 'content-length', 'content-range', 'accept-ranges', 'cache-control'];

/** Leads the page's links out of the lesson. */
const SCRIPT = '<script src="/page.js"></script>';
/** What stands before it: in front of the doctype it would give the page the look of another age. */
const BEFORE_SCRIPT = /^(\xef\xbb\xbf)?(\s|<!--[^]*?-->|<\?[^>]*>)*(<!doctype[^>]*>)?/i;
const UTF_16 = /^(\xff\xfe|\xfe\xff)/;
/** In which encoding a page says that it is written. */
const ENCODING = /<(?:meta|\?xml)\s[^>]*?(?:charset|encoding)\s*=\s*["']?\s*([\w:.-]+)/i;
/** Both the phone and many servers say so of every text. */
const GUESSED_ENCODING = /; *charset=utf-8/i;

/**
 * The address of a file that a foreign page asks for, or nothing when it doesn't lie below `folder` (a path with a closing
 * "/"). `root` is where the folder's files really are. Whatever encoding came in, each name goes out encoded exactly once, so
 * that no later reader finds a ".." in it.
 */
export function addressInside(folder: string, path: unknown, root = folder): string | undefined {
  if (typeof path !== 'string' || !path.startsWith(folder)) return undefined;
  const names = pathInAddress(path.slice(folder.length)).split(/[/\\]/);
  if (names.includes('..')) return undefined;
  if (!names.at(-1)) names[names.length - 1] = 'index.html';
  return root + names.map(encodeURIComponent).join('/');
}

export interface ServedFiles {
  /** The folders that it sees, and where they really are, each with a closing "/" but for the "" of all the rest. */
  folders: [name: string, root: string][];
  /** What every page among them says of itself. */
  headers?: FileAnswer['headers'];
  /** Brings what a server may be long about. Pages aren't asked for so: they can be tried again. */
  fetchWhole?: (address: string) => Promise<Response>;
}

/** Where the file that a foreign page asks for really is, when it lies below `play`. */
export function findFile({ folders }: ServedFiles, play: string, path: unknown): string | undefined {
  return folders.flatMap(([name, root]) => addressInside(play + name, path, root) ?? [])[0];
}

/** Answers the requests that come in on `port` for what lies below `play`. The other side is foreign code. */
export function serveFiles(files: ServedFiles, play: string, port: MessagePort): void {
  port.onmessage = async ({ data, ports: [reply] }: MessageEvent<FileRequest>) => {
    const address = findFile(files, play, data.path);
    const lost = () => (data.isPage ? lostPage() : NOT_FOUND);
    const answer = address ? await read(address, data, files).catch(lost) : NOT_FOUND;
    reply?.postMessage(answer, answer.body ? [answer.body] : []);
  };
}

async function read(
  address: string,
  { range, isPage }: FileRequest,
  { headers: more = [], fetchWhole = fetchFile }: ServedFiles,
): Promise<FileAnswer> {
  if (isPage && /\.pdf$/i.test(address)) return documentPage(address);
  const fetchIt = isPage ? fetchPage : range ? fetchFile : fetchWhole;
  const { status, headers, body } = await fetchIt(address, range);
  // The text of a failure names places on the device.
  if (status === 404) return NOT_FOUND;
  const passedOn = [...headers].filter(([name]) => PASSED_ON.includes(name));
  const own = passedOn.map(([name, value]): [string, string] => [name, value.replace(GUESSED_ENCODING, '')]);
  const answer: FileAnswer = { status, body, headers: [...own, ...more] };
  if (status === 206 && !headers.has('content-range')) answer.headers.push(['content-range', rangeOf(range, headers)]);
  if (!isPage || !headers.get('content-type')?.startsWith('text/html')) return answer;
  return {
    status,
    body: body && body.pipeThrough(withScript()),
    headers: answer.headers.filter(([name]) => name !== 'content-length'),
  };
}

/** A frame tells nobody that its page has broken off. */
async function fetchPage(address: string): Promise<Response> {
  const page = await fetchUntilSilent(address, { patience: PATIENCE });
  return new Response(await page.blob(), page);
}

/** Only the beginning has a limit: who pauses a film lets its file rest in the middle. */
async function fetchFile(address: string, range?: string | null): Promise<Response> {
  const silence = new AbortController();
  const limit = setTimeout(() => silence.abort(), PATIENCE);
  const asked = fetch(address, { headers: range ? { Range: range } : {}, signal: silence.signal });
  return asked.finally(() => clearTimeout(limit));
}

/** Servers of other sites seldom let a page read which part they have sent, and no film plays without. */
function rangeOf(asked: string | null, headers: Headers): string {
  const [, start = '0', end] = /(\d+)-(\d*)/.exec(asked ?? '') ?? [];
  const next = Number(start) + Number(headers.get('content-length'));
  return `bytes ${start}-${next - 1}/${end ? '*' : next}`;
}

/**
 * Also names the page's encoding at once, in its own word if it has one: browsers look for it in the first kilobyte. Its
 * scripts and styles follow it.
 */
function withScript(): TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>> {
  let isStart = true;
  return new TransformStream({
    transform(bytes, onward) {
      const text = isStart ? String.fromCharCode(...bytes.subarray(0, 10_000)) : '';
      // Of a page in UTF-16 the browser would read nothing but signs.
      if (!isStart || UTF_16.test(text)) onward.enqueue(bytes);
      else {
        const place = BEFORE_SCRIPT.exec(text)![0].length;
        const [, encoding = 'utf-8'] = ENCODING.exec(text) ?? [];
        onward.enqueue(bytes.subarray(0, place));
        onward.enqueue(new TextEncoder().encode(`<meta charset="${encoding}">${SCRIPT}`));
        onward.enqueue(bytes.subarray(place));
      }
      isStart = false;
    },
  });
}

/** Stands in for a page that can't be had now. */
function lostPage(): FileAnswer {
  const text = Object.assign(document.createElement('p'), { textContent: AppLables.noInternet });
  const button = Object.assign(document.createElement('button'), { textContent: AppLables.tryAgain });
  button.setAttribute('onclick', 'location.reload()');
  return ownPage(503, text.outerHTML + button.outerHTML);
}

/** Stands in for a document in a frame of the lesson, where no browser shows one. A tap opens it. */
function documentPage(address: string): FileAnswer {
  const name = pathInAddress(address.slice(address.lastIndexOf('/') + 1));
  const link = Object.assign(document.createElement('a'), { textContent: name });
  link.setAttribute('href', '');
  return ownPage(200, SCRIPT + link.outerHTML);
}

function ownPage(status: number, content: string): FileAnswer {
  const page = `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">
    <style>
      body { display: grid; place-content: center; min-height: 90vh; font: 16px/1.4 system-ui, sans-serif; text-align: center }
      button { justify-self: center; min-height: 44px; padding: 0 24px; border: 0; border-radius: 4px; background: #168e64; color: #fff; font: inherit }
    </style>
    <body dir="auto">${content}`;
  return { status, headers: [['content-type', 'text/html']], body: new Response(page).body };
}
