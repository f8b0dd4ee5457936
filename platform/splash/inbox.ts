// Copies of the files that other apps hand over, each in a folder of its own. The page and the service worker write here.
import { fileAt, folderAt, kindOf, makeFolder, on, split } from '../files/opfs';
import { writeInto } from '../files/staging';
import { forgetOriginal } from './originals';
import { INBOX, isReceived } from './received';

const PLACE = INBOX.slice(1, -1);
/** In characters. The end of a longer name is kept: its extension tells the kind of file. */
const LONGEST_NAME = 120;
/** What this page has stored is no leftover, though no action may name it yet. */
const ownCopies: string[] = [];

/** Copies a file to the device and answers its path. When that fails, as on a full phone, nothing is at that path. */
export async function receive(file: File): Promise<string> {
  const path = `${INBOX}${crypto.randomUUID()}/${plainName(file.name)}`;
  const place = path.slice(1);
  ownCopies.push(path);
  try {
    await makeFolder(split(place)[0]);
    await writeInto(await fileAt(place, true), file);
  } catch (error) {
    console.error('A file from another app was not stored', error);
    await discardReceived(path);
  }
  return path;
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

/** The sender chooses the name: only its last part counts, without the marks that would show it as another. */
function plainName(name: string): string {
  const last = name.replace(/^.*[/\\]/s, '').replace(/[\p{Cc}\p{Bidi_Control}]/gu, '');
  return /^\.*$/.test(last) ? 'file' : [...last].slice(-LONGEST_NAME).join('');
}
