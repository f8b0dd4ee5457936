import type { ContentRow } from '../content/content-rows';
import { SdkContentUtil } from '../content/content-util';
import type { ContentChanges } from '../content/delete/content-changes';
import type { SizeOnDeviceUpdateTask } from '../content/delete/size-on-device';
import { Visibility } from '../content/types';
import type { DbService } from '../db/types';
import { groupBy } from '../util/group-by';
import { FileUtil, toStoredPath } from '../util/paths';
import { type ContentFolder, contentRootOf, listFolders, readContentFolders } from './content-folder';
import type { ContentRegistrar } from './content-registrar';

/** All that is read of the rows at a start that finds nothing changed. */
const COLUMNS = ['identifier', 'path', 'ref_count', 'visibility', 'content_state'] as const;
type Place = Pick<ContentRow, (typeof COLUMNS)[number]>;

/** Keeps the content table in step with the files: folders go with a card, and can be put on one. */
export class ContentFolderScan {
  constructor(
    private readonly db: DbService,
    private readonly changes: ContentChanges,
    private readonly sizes: SizeOnDeviceUpdateTask,
    private readonly registrarOf: (rows: ContentRow[]) => ContentRegistrar,
  ) {}

  /** `volumes` are those that are there; new folders are looked for on the one in use. */
  async execute(volumes: string[], currentStoragePath: string | undefined): Promise<void> {
    let hasChanged = false;
    await this.changes.make(async () => {
      const places = await this.db.read<Place>({ table: 'content', columns: [...COLUMNS] });
      const deletedIdentifiers = await findMissing(places, volumes);
      const added = currentStoragePath ? await findAdded(places, contentRootOf(currentStoragePath)) : new Map();
      hasChanged = deletedIdentifiers.length > 0 || added.size > 0;
      if (!hasChanged) return undefined;

      const registrar = this.registrarOf(await this.db.read<ContentRow>({ table: 'content' }));
      registrar.deleteContentsFromDb(deletedIdentifiers);
      register(registrar, added);
      return { rows: registrar.changes };
    });
    if (hasChanged) await this.sizes.execute();
  }
}

/** Each content is looked for where its own row says: not all are on the volume in use, and chapters are nowhere. */
async function findMissing(places: Place[], volumes: string[]): Promise<string[]> {
  const expected = places.filter(
    ({ path, ref_count, visibility, content_state }) =>
      path && ref_count > 0 && (visibility === Visibility.DEFAULT || SdkContentUtil.isAvailableLocally(content_state)),
  );
  const missing: Place[] = [];
  for (const [parent, members] of groupBy(expected, ({ path }) => FileUtil.getParentDir(path!))) {
    const isReachable = volumes.some((volume) => parent.startsWith(toStoredPath(volume)));
    const names = isReachable ? await listFolders(parent) : new Set();
    missing.push(...members.filter(({ path }) => !names.has(FileUtil.getDirectoryName(path!))));
  }
  return missing.map(({ identifier }) => identifier);
}

/** The folder of a deleted content has a row too, and isn't opened at every start. */
async function findAdded(places: Place[], root: string): Promise<Map<string, ContentFolder>> {
  const known = new Set(places.filter(({ path }) => path).map(({ identifier }) => identifier));
  const names = [...(await listFolders(root))].filter((name) => !known.has(name));
  return readContentFolders(root, names);
}

/** Books first: they bring their lessons, which would be counted twice if they had come on their own before. */
function register(registrar: ContentRegistrar, added: ReadonlyMap<string, ContentFolder>): void {
  const isPart = ({ item }: ContentFolder) => SdkContentUtil.readVisibility(item) === Visibility.PARENT;
  for (const folder of added.values()) if (!isPart(folder)) registrar.addDestinationContentInDb(folder, added);
  for (const [name, folder] of added) if (!registrar.isHeld(name)) registrar.addDestinationContentInDb(folder, added);
}
