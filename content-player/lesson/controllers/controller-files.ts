import { fetchUntilSilent } from '@platform/http/silence';
import { listOf } from '../document/attributes';
import { lessonFile, textIn } from '../document/files';
import type { ThemeRecord } from '../document/types';

/** The files of the running lesson that have arrived, by address. */
const arrived = new Map<string, unknown>();
let lesson = new AbortController();

/** Gives nothing when the file cannot be read, or its lesson has ended meanwhile. */
async function fetchFile(baseDir: string, path: string): Promise<unknown> {
  const { signal } = lesson;
  const address = lessonFile(baseDir, path);
  try {
    if (!address) throw new Error("It lies outside the lesson's folder.");
    const response = await fetchUntilSilent(address, { signal });
    if (!response.ok) throw new Error(`Status ${response.status}`);
    const data: unknown = JSON.parse(await textIn(response));
    signal.throwIfAborted();
    arrived.set(address, data);
    return data;
  } catch (error) {
    if (!signal.aborted) console.error(`error while fetching json: ${address ?? path}`, error);
    return undefined;
  }
}

export const isFileAtHand = (baseDir: string, path: string): boolean => arrived.has(lessonFile(baseDir, path) ?? '');

/** Hands over a copy of the file's data: at once when it was fetched before, never when it cannot be read. */
export function readControllerFile(baseDir: string, path: string, onData: (data: unknown) => void): void {
  const deliver = (data: unknown) => data !== undefined && onData(structuredClone(data));
  const known = arrived.get(lessonFile(baseDir, path) ?? '');
  if (known !== undefined) deliver(known);
  else fetchFile(baseDir, path).then(deliver).catch(console.error);
}

/** Fetches the files of all controllers of a lesson, so that its first stage finds them loaded. Never fails. */
export async function preloadControllerFiles(theme: ThemeRecord, baseDir: string): Promise<unknown[]> {
  const paths = [theme, ...listOf(theme.stage)]
    .flatMap((owner) => listOf(owner.controller))
    .filter(({ type, id, __cdata }) => type && id && !__cdata)
    .map(({ type, id }) => `${type}/${id}.json`);
  return Promise.all([...new Set(paths)].map((path) => fetchFile(baseDir, path)));
}

/** Drops the files of a lesson that has ended, and those still on their way. */
export function forgetControllerFiles(): void {
  lesson.abort();
  lesson = new AbortController();
  arrived.clear();
}
