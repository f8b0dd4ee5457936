// Copies of the files that other apps hand over, each in a folder of its own. The page and the service worker write here.
import { fileAt, folderAt, hasCode, kindOf, makeFolder, on, split } from '../files/opfs';
import { writeInto } from '../files/staging';
import { walk } from '../files/tree';
import { plainName } from './file-name';
import { forgetOriginal } from './originals';
import { INBOX, isReceived } from './received';

const PLACE = INBOX.slice(1, -1);
/** What this page has stored isn't forgotten, though no action may name it yet. */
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

/** Removes the copy at this path; a file that isn't one stays. Never rejects: the next start finds what is left. */
export async function discardReceived(path: string): Promise<void> {
  if (!isReceived(path)) return;
  forgetOriginal(path);
  await removeFolder(folderOf(path)).catch((error) => console.warn('A received file was not removed', error));
}

/**
 * The copies of earlier runs, but for those that `known` names when the inbox has been read: the app has ended before it could
 * note them. One that was cut short is empty, or not there.
 */
export async function findForgotten(known: () => string[]): Promise<string[]> {
  if (!(await kindOf(PLACE))) return [];
  const entries = (await walk(PLACE)).map(({ path }) => path);
  const others = [...ownCopies, ...known()].filter(isReceived).map(folderOf);
  const folders = entries.filter((path) => !path.includes('/') && !others.includes(path));
  const fileIn = (folder: string) => entries.find((path) => path.startsWith(`${folder}/`)) ?? `${folder}/file.vkar`;
  return folders.map((folder) => INBOX + fileIn(folder)).filter(isReceived);
}

const folderOf = (path: string) => path.slice(INBOX.length).split('/')[0];
const removeFolder = async (name: string) =>
  on(await folderAt(PLACE), (inbox) => inbox.removeEntry(name, { recursive: true }));
