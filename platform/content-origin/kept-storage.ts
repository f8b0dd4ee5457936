import { openPreferences, type PreferenceFile } from '../preferences';

/** Who finds a lesson's local storage again. */
export interface StorageOwner {
  content: string;
  /** Pupils who share a phone don't share their answers. Empty when nobody is known to play. */
  user: string;
  /** Who has brought the lesson: anybody can write one with any identifier. Not known of those that came long ago. */
  source?: 'platform' | 'file';
}

/** Whoever changes what is kept, or hands the second origin over, holds the lock of this name. */
export const STEP = 'second-origin-step';

/** The entry that names the lesson to which the storage of the second origin belongs now. */
export const HOLDER = '';

export function openKept(): PreferenceFile {
  const kept = openPreferences('web-lessons');
  // Another page may have written it since.
  kept.refresh();
  return kept;
}

export const keyOf = ({ content, user, source }: StorageOwner): string =>
  `${content} ${user}${source ? ` ${source}` : ''}`;

/** Until it was noted who has brought a lesson, its storage had no source. No file may read what the platform's has there. */
export async function readKept(kept: PreferenceFile, owner: StorageOwner): Promise<Record<string, string>> {
  const former =
    owner.source === 'platform' ? await kept.getString(keyOf({ ...owner, source: undefined }), '{}') : '{}';
  return JSON.parse(await kept.getString(keyOf(owner), former));
}

/** Forgets what these have stored, also what still lies on the second origin. */
export async function forgetStorage(isGone: (owner: StorageOwner) => boolean): Promise<void> {
  const isMeant = (key: string) => {
    const [, content, user = '', source] = /^(.+?) (\S*?)(?: (platform|file))?$/.exec(key) ?? [];
    return !!content && isGone({ content, user, source: source as StorageOwner['source'] });
  };
  await navigator.locks.request(STEP, async () => {
    const kept = openKept();
    if (isMeant(await kept.getString(HOLDER, ''))) await kept.putString(HOLDER, '');
    await kept.removeAll(isMeant);
  });
}
