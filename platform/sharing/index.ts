import { readFile } from '../files/opfs';
import { freeOutbox } from './outbox';
import { type SheetAction, showSheet } from './sheet';
import type { Shared, ShareOutcome, SheetTexts } from './types';

export * from './outbox';
export * from './types';

/** How long the browser may take to begin a download: it may ask its user first. */
const DOWNLOAD_START = 5 * 60_000;
/** It doesn't tell when it has read a file that was passed on. */
const READ = 2 * DOWNLOAD_START;

/**
 * Offers a text or a file to other apps. Resolves when the sheet has closed, also by a cancel; rejects when the file isn't
 * there or the chosen way fails.
 *
 * The browser's own share wants a fresh tap, is missing on desktops and refuses files of unknown types: so a sheet comes
 * first, which offers it where it works, and copying and saving besides.
 */
export async function share({ message, subject, file, link }: Shared, texts: SheetTexts): Promise<ShareOutcome> {
  const text = [message, link].filter(Boolean).join('\n');
  const [path] = [file ?? []].flat();
  const attached = path ? await open(path) : undefined;
  if (!text && !attached) throw new Error('There is nothing to share.');

  const data: ShareData = { title: subject || undefined, text: text || undefined, files: attached && [attached] };
  const actions: SheetAction[] = [];
  if (navigator.canShare?.(data)) actions.push({ label: texts.otherApps, run: () => toOtherApp(data) });
  if (attached) actions.push({ label: texts.save, run: async () => download(attached) });
  if (text) actions.push({ label: texts.copy, run: () => copy(text) });
  const outcome = await showSheet(texts, [attached?.name ?? '', text].filter(Boolean), actions);
  if (path) freeOutbox(path, outcome === 'cancelled' ? 0 : READ);
  return outcome;
}

/**
 * Hands a finished file of the device to the browser's downloads, where the user finds it outside the app. The browser
 * reads it after this has resolved: don't remove it at once. Rejects when the file isn't there.
 */
export async function saveToDownloads(path: string): Promise<void> {
  download(await open(path));
  freeOutbox(path, READ);
}

/** Hands a text to the browser's downloads, as a file in UTF-8. It takes none of the app's own space. */
export async function saveTextToDownloads(name: string, text: string, type: string): Promise<void> {
  download(new File([text], name, { type }));
}

/** Some callers put "file://" before a path that has it already. */
const open = (path: string): Promise<File> => readFile(path.replace(/^(file:\/\/)+/, ''));

async function toOtherApp(data: ShareData): Promise<ShareOutcome> {
  try {
    await navigator.share(data);
    return 'shared';
  } catch (error) {
    const name = (error as Error).name;
    if (name === 'AbortError') return 'cancelled';
    // Some browsers agree to any file when asked, and refuse its type only now.
    if (name === 'NotAllowedError' && data.files) return download(data.files[0]);
    throw error;
  }
}

async function copy(text: string): Promise<ShareOutcome> {
  await navigator.clipboard.writeText(text);
  return 'copied';
}

function download(file: File): ShareOutcome {
  // Without a type the browser guesses one, and adds its ending to the name.
  const href = URL.createObjectURL(new Blob([file], { type: file.type || 'application/octet-stream' }));
  Object.assign(document.createElement('a'), { href, download: file.name }).click();
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_START);
  return 'saved';
}
