import {
  explained,
  fileAt,
  fileError,
  hasCode,
  kindOf,
  makeFolder,
  openSync,
  split,
  type SyncFile,
  writeAt,
} from '../files/opfs';
import { moveFile } from '../files/staging';
import { chunksOf } from '../http/chunks';
import { SilenceTimer } from '../http/silence';
import { runsElsewhere } from '../http/withheld';
import type { TransferEnd, TransferMessage, TransferOrder } from './transfer';

const PATIENCE = 30_000;
/** After so long, others need not wait for this server. */
const PATIENCE_OF_OTHERS = 5000;
const REPORT_EVERY = 500;

/** A server that answers so asks to be tried again later, whatever the file. */
const BUSY = [408, 425, 429, 503];

/** A refusal that another attempt won't change. */
class Refusal extends Error {}

/** The server wants to be left alone for a while. */
class Busy extends Error {}

/** The server runs, but can't deliver this file. */
class ServerFailure extends Error {}

/** No reply has come from a server that runs. */
class Withheld extends Error {}

let silence: SilenceTimer;
let nextCheck: ReturnType<typeof setTimeout>;
/** Nothing comes, though the app's own server answers. */
let isServerSilent = false;

onmessage = async ({ data }: MessageEvent<TransferOrder | 'stop'>) => {
  if (data === 'stop') return silence.end();
  silence = new SilenceTimer(PATIENCE);
  awaitSilence();
  const end = await attempt(data);
  // Replies that weren't read to their end would keep their connections.
  silence.end();
  post({ end });
};

const post = (message: TransferMessage) => postMessage(message);

function awaitSilence(): void {
  isServerSilent = false;
  clearTimeout(nextCheck);
  const check = (nextCheck = setTimeout(async () => {
    const isLineOpen = await hasLine();
    // Something may have come meanwhile.
    if (!isLineOpen || check !== nextCheck) return;
    isServerSilent = true;
    post('silence');
  }, PATIENCE_OF_OTHERS));
}

async function attempt(order: TransferOrder): Promise<TransferEnd> {
  try {
    const partial = await openPartial(order);
    const file = await openSync(partial, 'readwrite');
    try {
      await explained(order.place, () => receive(order, file));
      file.flush();
    } finally {
      file.close();
    }
    await makeFolder(split(order.place)[0]);
    await moveFile(partial, order.place);
    return { is: 'done' };
  } catch (error) {
    const isFull = hasCode(error, 'QUOTA');
    const isRefused = error instanceof Refusal;
    // The browser's own words for a failed request tell nobody anything.
    const reason = error instanceof TypeError ? 'The connection was lost.' : (error as Error).message;
    return {
      is: isRefused || isFull ? 'failed' : 'interrupted',
      reason,
      isFull,
      isRefused,
      isWithheld: error instanceof Withheld,
      isServerFailure: error instanceof ServerFailure || (silence.signal.aborted && isServerSilent),
      isBusy: error instanceof Busy,
    };
  }
}

async function openPartial({ partial, place, version }: TransferOrder): Promise<FileSystemFileHandle> {
  await makeFolder(split(partial)[0]);
  // The app may have ended between the last byte and the news of it: the complete file is in its place already.
  if (version && !(await kindOf(partial)) && (await kindOf(place))) await moveFile(await fileAt(place), partial);
  return fileAt(partial, true);
}

async function receive({ uri, version }: TransferOrder, file: SyncFile): Promise<void> {
  // The last byte comes again, so that even a complete file is compared with the server's.
  let start = version ? Math.max(0, file.getSize() - 1) : 0;
  let reply = await ask(uri, start);
  if (start > 0 && isOtherFile(reply, version)) {
    start = 0;
    reply = await ask(uri, start);
  }
  // There is no first byte, as the file is empty, or something on the way refuses each range.
  if (reply.status === 416) reply = await ask(uri);
  if (!reply.ok) throw refusal(reply.status);
  if (await isPage(reply))
    throw new ServerFailure(`${new URL(reply.url).origin} sends a page in the place of the file.`);
  if (reply.status !== 206) start = 0;
  file.truncate(start);
  await write(reply, file, start);
}

/** Also the first request names a range: servers then never compress the file, whose size would be unknown. */
async function ask(uri: string, start?: number): Promise<Response> {
  const address = new URL(uri);
  // Old contents have addresses from before their server had a certificate. The page's policy mends them only for the page.
  if (location.protocol === 'https:') address.protocol = 'https:';
  try {
    const headers = start === undefined ? undefined : { Range: `bytes=${start}-` };
    return await fetch(address, { headers, cache: 'no-store', signal: silence.signal });
  } catch (error) {
    throw error instanceof TypeError ? await explain(error, address) : error;
  }
}

/** Tells a server that keeps its files back, or is gone, from a line that is down. */
async function explain(error: TypeError, address: URL): Promise<Error> {
  if (await runsElsewhere(address)) {
    return new Withheld(`${address.origin} doesn't let ${location.origin} read its files.`);
  }
  return (await hasLine()) ? new ServerFailure(`${address.origin} can't be reached.`) : error;
}

/** Asks the app's own server. The service worker only answers for it when the method is GET. */
const hasLine = () =>
  fetch(location.origin, { method: 'HEAD', cache: 'no-store', signal: silence.signal }).then(
    () => true,
    () => false,
  );

/**
 * Whether the rest on the server belongs to another file than the piece that is here. Comparing the replies does what an
 * "If-Range" header would do, which servers of other origins seldom allow.
 */
const isOtherFile = (reply: Response, version?: string) =>
  reply.status === 416 || (reply.status === 206 && versionOf(reply) !== version);

/**
 * Filters of schools, networks that want a login, and proxies say what is wrong on a page, often with status 200. Some servers
 * call each file a page that they don't know, so its beginning decides.
 */
async function isPage(reply: Response): Promise<boolean> {
  if (reply.status === 206 || !/^text\/html\b/i.test(reply.headers.get('Content-Type') ?? '')) return false;
  const reader = reply.clone().body!.getReader();
  const { value } = await reader.read();
  // It ends when the reply itself does.
  void reader.cancel();
  return /^\s*</.test(new TextDecoder().decode(value));
}

function versionOf({ headers }: Response): string | undefined {
  const tag = headers.get('ETag');
  // A weak tag stays the same when bytes change.
  return (tag?.startsWith('W/') ? null : tag) ?? headers.get('Last-Modified') ?? undefined;
}

function refusal(status: number): Error {
  const failure = `The server failed with ${status}.`;
  if (BUSY.includes(status)) return new Busy(failure);
  if (status >= 500) return new ServerFailure(failure);
  const isMissing = status === 404 || status === 410;
  return new Refusal(isMissing ? "The file isn't on the server." : `The server refused with ${status}.`);
}

async function write(reply: Response, file: SyncFile, start: number): Promise<void> {
  const total = sizeOf(reply, start);
  await requireSpace(total - start);
  let received = start;
  let reportedAt = performance.now();
  const report = () => post({ progress: { received, total, version: versionOf(reply) } });
  report();
  try {
    for await (const chunk of chunksOf(reply)) {
      silence.heard();
      awaitSilence();
      received = writeAt(file, chunk, received);
      if (performance.now() - reportedAt < REPORT_EVERY) continue;
      reportedAt = performance.now();
      report();
    }
  } finally {
    report();
  }
  // The next attempt goes on from here.
  if (received < total) throw new Error('Only a part of the file has come.');
}

/** Of the whole file; -1 when it isn't known. Something on the way may send less of it than was asked for. */
function sizeOf({ headers }: Response, start: number): number {
  const [, size] = /\/(\d+)$/.exec(headers.get('Content-Range') ?? '') ?? [];
  const length = headers.get('Content-Length');
  return size ? Number(size) : length === null ? -1 : start + Number(length);
}

/** Better no download than one that eats a data plan and then doesn't fit. */
async function requireSpace(bytes: number): Promise<void> {
  const { quota = Infinity, usage = 0 } = await navigator.storage.estimate();
  if (bytes > quota - usage) throw fileError('QUOTA', '');
}
