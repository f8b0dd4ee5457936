// Copies of the files that other apps hand over, each in a folder of its own. The page and the service worker write here.
import { fileAt, folderAt, hasCode, kindOf, makeFolder, on, split } from '../files/opfs';
import { writeInto } from '../files/staging';
import { plainName } from './file-name';
import { forgetOriginal } from './originals';
import { INBOX, isReceived } from './received';

const PLACE = INBOX.slice(1, -1);
/** What this page has stored is no leftover, though no action may name it yet. */
const ownCopies: string[] = [];

export interface Received {
  /** Nothing is there when the file could not be copied. */
  filePath: string;
  /** That was for want of room. */
  hasNoRoom?: boolean;
}

/** Copies a file to the device. */
export async function receive(file: File): Promise<Received> {
  const filePath = `${INBOX}${crypto.randomUUID()}/${plainName(file)}`;
  const place = filePath.slice(1);
  ownCopies.push(filePath);
  try {
    await makeFolder(split(place)[0]);
    await writeInto(await fileAt(place, true), file);
    return { filePath };
  } catch (error) {
    console.error('A file from another app was not stored', error);
    await discardReceived(filePath);
    return hasCode(error, 'QUOTA') ? { filePath, hasNoRoom: true } : { filePath };
  }
}

/** Removes the copy at this path; a file that isn't one stays. Never rejects: the next start removes what is left. */
export async function discardReceived(path: string): Promise<void> {
  if (!isReceived(path)) return;
  forgetOriginal(path);
  await removeFolder(folderOf(path)).catch((error) => console.warn('A received file was not removed', error));
}

/** Removes the copies of earlier runs, but for those that `needed` names when the inbox has been read. */
export async function removeLeftovers(needed: () => string[]): Promise<void> {
  if (!(await kindOf(PLACE))) return;
  const names = [];
  for await (const name of (await folderAt(PLACE)).keys()) names.push(name);
  const spared = [...ownCopies, ...needed()].filter(isReceived).map(folderOf);
  for (const name of names) if (!spared.includes(name)) await removeFolder(name);
}

const folderOf = (path: string) => path.slice(INBOX.length).split('/')[0];
const removeFolder = async (name: string) =>
  on(await folderAt(PLACE), (inbox) => inbox.removeEntry(name, { recursive: true }));
