import type { FileAnswer, FileRequest } from '@platform/content-origin/types';
import { pathInAddress } from '@platform/files/address';

const NOT_FOUND: FileAnswer = { status: 404, headers: [], body: null };
/** Not the content policy with which the app's own origin guards itself against such a page. */
const PASSED_ON = ['content-type', 'content-length', 'content-range', 'accept-ranges', 'cache-control'];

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
  /** Where the file of this path is; nothing for what the page may not have. */
  locate(path: unknown): string | undefined;
  /** The content policy of every page among them. */
  policy?: string;
}

/** Answers the requests that come in on `port`. The other side is foreign code. */
export function serveFiles(files: ServedFiles, port: MessagePort): void {
  port.onmessage = async ({ data, ports: [reply] }: MessageEvent<FileRequest>) => {
    const answer = await read(files, data).catch(() => NOT_FOUND);
    reply?.postMessage(answer, answer.body ? [answer.body] : []);
  };
}

async function read({ locate, policy }: ServedFiles, { path, range }: FileRequest): Promise<FileAnswer> {
  const address = locate(path);
  if (!address) return NOT_FOUND;
  const { status, headers, body } = await fetch(address, { headers: range ? { Range: range } : {} });
  // The text of a failure names places on the device.
  if (status === 404) return NOT_FOUND;
  const passedOn = [...headers].filter(([name]) => PASSED_ON.includes(name));
  return { status, body, headers: policy ? [...passedOn, ['Content-Security-Policy', policy]] : passedOn };
}
