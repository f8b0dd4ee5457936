import { firstValueFrom } from 'rxjs';
import type { ContentChanges } from '../content-upkeep/content-changes';
import type { ContentRow } from '../content-upkeep/content-rows';
import type { SizeOnDeviceUpdateTask } from '../content-upkeep/size-on-device';
import { SdkContentUtil } from '../content/content-util';
import { Visibility } from '../content/types';
import type { DbService } from '../db/types';
import { StorageKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { ArrayUtil } from '../util/array-util';
import { groupBy } from '../util/group-by';
import { parseList } from '../util/parse-record';
import { FileUtil, toStoredPath } from '../util/paths';
import type { AbandonedParts } from './abandoned-parts';
import { type ContentFolder, contentRootOf, listFolders, readContentFolders } from './content-folder';
import type { ContentRegistrar } from './content-registrar';

/** All that is read of the rows at a start that finds nothing changed. */
const COLUMNS = ['identifier', 'path', 'ref_count', 'visibility', 'content_state', 'size_on_device'] as const;
type Place = Pick<ContentRow, (typeof COLUMNS)[number]>;

/** Keeps the content table in step with the files: contents go with a card and come back with it. */
export class ContentFolderScan {
  constructor(
    private readonly db: DbService,
    private readonly preferences: SharedPreferences,
    private readonly changes: ContentChanges,
    private readonly sizes: SizeOnDeviceUpdateTask,
    private readonly abandonedParts: AbandonedParts,
    private readonly registrarOf: (rows: ContentRow[]) => ContentRegistrar,
  ) {}

  /** `volumes` are those that are there. New folders are looked for on the one in use, or on all while no content is known. */
  async execute(volumes: string[], currentStoragePath: string | undefined): Promise<void> {
    let hasChanged = false;
    const isThere = (folder: string) => volumes.some((volume) => folder.startsWith(toStoredPath(volume)));
    await this.changes.make(async () => {
      const missed = await this.readList(StorageKeys.KEY_MISSED_FOLDERS);
      const missedDownloads = await this.readList(StorageKeys.KEY_MISSED_DOWNLOADS);
      const returned = missed.filter(isThere);
      const places = await this.db.read<Place>({ table: 'content', columns: [...COLUMNS] });
      const missing = await findMissing(places, isThere);
      const added = new Map<string, ContentFolder>();
      const searched = places.length ? volumes.filter((volume) => volume === currentStoragePath) : volumes;
      for (const root of new Set([...returned, ...searched.map(contentRootOf)])) {
        for (const [name, folder] of await findAdded(places, root, returned.includes(root))) added.set(name, folder);
      }
      hasChanged = missing.length > 0 || added.size > 0;
      if (!hasChanged && !returned.length) return undefined;

      const registrar = this.registrarOf(await this.db.read<ContentRow>({ table: 'content' }));
      const lost = missing.map(({ identifier }) => identifier);
      registrar.deleteContentsFromDb(lost);
      registrar.takeBack(await this.readList(StorageKeys.KEY_LISTED_PARTS), added.values());
      registrar.register(added.values(), added, new Set(missedDownloads));
      const away = missing.filter(({ path }) => !isThere(path!));
      const gone = away.flatMap(({ identifier, visibility }) => (visibility === Visibility.DEFAULT ? identifier : []));
      const downloads = ArrayUtil.deDupe([...missedDownloads, ...gone]).filter((identifier) => !added.has(identifier));
      // Another card may be in its place.
      const isMissed = missedDownloads.length > 0 && missedDownloads.every((identifier) => !added.has(identifier));
      const folders = ArrayUtil.deDupe([...missed, ...away.map(({ path }) => FileUtil.getParentDir(path!))]);
      const stillMissed = folders.filter((folder) => isMissed || !isThere(folder));
      return {
        rows: registrar.changes,
        cleared: findDoubles(
          places.filter((place) => !missing.includes(place)),
          added,
          registrar,
        ).map((path) => ({ path, spare: '' })),
        preferences: {
          [StorageKeys.KEY_MISSED_FOLDERS]: JSON.stringify(stillMissed),
          [StorageKeys.KEY_MISSED_DOWNLOADS]: JSON.stringify(stillMissed.length ? downloads : []),
        },
      };
    });
    const hasSettled = await this.abandonedParts.settle(isThere);
    if (hasChanged || hasSettled) await this.sizes.execute();
  }

  /** What went with a card: the folders of contents, or the identifiers of those that the user had downloaded themselves. */
  private async readList(key: string): Promise<string[]> {
    return parseList<string>(await firstValueFrom(this.preferences.getString(key))) ?? [];
  }
}

/** Each content is looked for where its own row says: not all are on the volume in use, and chapters are nowhere. */
async function findMissing(places: Place[], isThere: (folder: string) => boolean): Promise<Place[]> {
  const expected = places.filter(
    ({ path, ref_count, visibility, content_state }) =>
      path && ref_count > 0 && (visibility === Visibility.DEFAULT || SdkContentUtil.isAvailableLocally(content_state)),
  );
  const missing: Place[] = [];
  for (const [parent, members] of groupBy(expected, ({ path }) => FileUtil.getParentDir(path!))) {
    const isHere = isThere(parent);
    const names = isHere ? await listFolders(parent) : new Set();
    // A part that plays from the server may have no folder.
    const isFound = ({ path, visibility, size_on_device }: Place) =>
      names.has(FileUtil.getDirectoryName(path!)) || (isHere && visibility !== Visibility.DEFAULT && !size_on_device);
    missing.push(...members.filter((place) => !isFound(place)));
  }
  return missing;
}

/**
 * The folder of a deleted content has a row too. On a card that has returned it may be one that went with the card, and so
 * may the folder of a content that was downloaded again meanwhile, or that a book on the phone still names.
 */
async function findAdded(places: Place[], root: string, hasReturned: boolean): Promise<Map<string, ContentFolder>> {
  const isPlayable = ({ path, ref_count, content_state }: Place) =>
    ref_count && path?.startsWith(root) && SdkContentUtil.isAvailableLocally(content_state);
  const isKnown = hasReturned ? isPlayable : ({ path }: Place) => path;
  const known = new Set(places.filter(isKnown).map(({ identifier }) => identifier));
  const names = [...(await listFolders(root))].filter((name) => !known.has(name));
  return readContentFolders(root, names);
}

/** Of a content that is in two places, the folder that its row doesn't name. */
function findDoubles(places: Place[], added: Map<string, ContentFolder>, registrar: ContentRegistrar): string[] {
  const held = new Map(
    places.flatMap(({ identifier, path, ref_count }) => (ref_count && path ? [[identifier, path]] : [])),
  );
  return [...added].flatMap(([identifier, folder]) => {
    const former = held.get(identifier);
    if (!former || former === folder.path) return [];
    return registrar.pathOf(identifier) === folder.path ? former : folder.path;
  });
}
