import type { FileAnswer, FileRequest } from '@platform/content-origin/types';
import { pathInAddress } from '@platform/files/address';

const NOT_FOUND: FileAnswer = { status: 404, headers: [], body: null };
/** Not the content policy with which the app's own origin guards itself against such a page. */
const PASSED_ON = ['content-type', 'content-length', 'content-range', 'accept-ranges', 'cache-control'];

/** Leads the page's links out of the lesson. It is short, since browsers look for a page's encoding in its first kilobyte. */
const SCRIPT = new TextEncoder().encode('<script src="/page.js"></script>');
/** What stands before it: in front of the doctype it would give the page the look of another age. */
const BEFORE_SCRIPT = /^(\xef\xbb\xbf)?(\s|<!--[^]*?-->)*(<!doctype[^>]*>)?/i;
const UTF_16 = /^(\xff\xfe|\xfe\xff)/;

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
  /** The content policy of every page among them. */
  policy?: string;
}

/** Answers the requests that come in on `port` for what lies below `play`. The other side is foreign code. */
export function serveFiles(files: ServedFiles, play: string, port: MessagePort): void {
  port.onmessage = async ({ data, ports: [reply] }: MessageEvent<FileRequest>) => {
    const [address] = files.folders.flatMap(([name, root]) => addressInside(play + name, data.path, root) ?? []);
    const answer = address ? await read(address, data, files.policy).catch(() => NOT_FOUND) : NOT_FOUND;
    reply?.postMessage(answer, answer.body ? [answer.body] : []);
  };
}

async function read(address: string, { range, isPage }: FileRequest, policy?: string): Promise<FileAnswer> {
  const { status, headers, body } = await fetch(address, { headers: range ? { Range: range } : {} });
  // The text of a failure names places on the device.
  if (status === 404) return NOT_FOUND;
  const answer: FileAnswer = { status, body, headers: [...headers].filter(([name]) => PASSED_ON.includes(name)) };
  if (policy) answer.headers.push(['content-security-policy', policy]);
  if (status === 206 && !headers.has('content-range')) answer.headers.push(['content-range', rangeOf(range, headers)]);
  if (!isPage || !headers.get('content-type')?.startsWith('text/html')) return answer;
  return {
    status,
    body: body && body.pipeThrough(withScript()),
    headers: answer.headers.filter(([name]) => name !== 'content-length'),
  };
}

/** Servers of other sites seldom let a page read which part they have sent, and no film plays without. */
function rangeOf(asked: string | null, headers: Headers): string {
  const [, start = '0', end] = /(\d+)-(\d*)/.exec(asked ?? '') ?? [];
  const next = Number(start) + Number(headers.get('content-length'));
  return `bytes ${start}-${next - 1}/${end ? '*' : next}`;
}

function withScript(): TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>> {
  let isStart = true;
  return new TransformStream({
    transform(bytes, onward) {
      const text = isStart ? String.fromCharCode(...bytes.subarray(0, 10_000)) : '';
      const place = BEFORE_SCRIPT.exec(text)![0].length;
      onward.enqueue(bytes.subarray(0, place));
      // Of such a page the browser would read nothing but signs.
      if (isStart && !UTF_16.test(text)) onward.enqueue(SCRIPT);
      onward.enqueue(bytes.subarray(place));
      isStart = false;
    },
  });
}
