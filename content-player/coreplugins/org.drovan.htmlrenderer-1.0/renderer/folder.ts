import type { FileAnswer, FileRequest } from '@platform/content-origin/types';

const NOT_FOUND: FileAnswer = { status: 404, headers: [], body: null };
/** Not the content policy with which the app's own origin guards itself against such a page. */
const PASSED_ON = ['content-type', 'content-length', 'content-range', 'accept-ranges', 'cache-control'];

/**
 * The address of a file that a foreign page asks for, or nothing when it doesn't lie below `folder` (a path with a closing
 * "/"). Whatever encoding came in, each name goes out encoded exactly once, so that no later reader finds a ".." in it.
 */
export function addressInside(folder: string, path: unknown): string | undefined {
  if (typeof path !== 'string' || !path.startsWith(folder)) return undefined;
  const names = decoded(path.slice(folder.length)).split(/[/\\]/);
  if (names.includes('..')) return undefined;
  if (!names.at(-1)) names[names.length - 1] = 'index.html';
  return folder + names.map(encodeURIComponent).join('/');
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    // A "%" that stands for itself.
    return path;
  }
}

/** Answers the requests that come in on `port` with the files below `folder`. The other side is foreign code. */
export function serveFolder(folder: string, port: MessagePort): void {
  port.onmessage = async ({ data, ports: [reply] }: MessageEvent<FileRequest>) => {
    const answer = await read(folder, data).catch(() => NOT_FOUND);
    reply?.postMessage(answer, answer.body ? [answer.body] : []);
  };
}

async function read(folder: string, { path, range }: FileRequest): Promise<FileAnswer> {
  const address = addressInside(folder, path);
  if (!address) return NOT_FOUND;
  const { status, headers, body } = await fetch(address, { headers: range ? { Range: range } : {} });
  // The text of a failure names places on the device.
  if (status === 404) return NOT_FOUND;
  return { status, body, headers: [...headers].filter(([name]) => PASSED_ON.includes(name)) };
}
