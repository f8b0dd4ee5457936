import { inLanes } from './in-lanes';
import { explained, fileAt, fileError, folderAt, hasCode, ifThere, kindOf, makeFolder, on, split } from './opfs';

const UNFINISHED = 'device/unfinished';
/** The folder for unfinished files of this page or worker alone. */
let own: Promise<string> | undefined;

/** Claims a folder until this page or worker ends, and removes what ended ones have left behind. */
async function claim(): Promise<string> {
  await makeFolder(UNFINISHED);
  const folder = `${UNFINISHED}/${crypto.randomUUID()}`;
  await new Promise<void>((claimed) => {
    void navigator.locks.request(folder, () => {
      claimed();
      return new Promise(() => undefined);
    });
  });
  void removeLeftovers().catch((error) => console.warn('Unfinished files could not be removed:', error));
  return folder;
}

async function removeLeftovers() {
  const all = await folderAt(UNFINISHED);
  for await (const name of all.keys()) {
    await navigator.locks.request(`${UNFINISHED}/${name}`, { ifAvailable: true }, async (lock) => {
      if (!lock) return;
      // Another worker may have removed it by now.
      await ifThere(explained(name, () => on(all, (handle) => handle.removeEntry(name, { recursive: true }))));
    });
  }
}

/** Writes all of the data into a file or changes nothing. The first `kept` bytes stay, but for those written over. */
export async function writeInto(
  file: FileSystemFileHandle,
  data: string | Uint8Array | Blob,
  at = 0,
  kept = at,
): Promise<void> {
  await explained(file.name, async () => {
    const writer = await on(file, (handle) => handle.createWritable({ keepExistingData: kept > 0 }));
    try {
      if (kept) await on(writer, (stream) => stream.truncate(kept));
      await on(writer, (stream) => stream.write({ type: 'write', position: at, data: data as Blob }));
      await on(writer, (stream) => stream.close());
    } catch (error) {
      await writer.abort().catch(() => undefined);
      throw error;
    }
  });
}

/** Moves a file to a place, instead of a file that is there. */
export async function moveFile(file: FileSystemFileHandle, place: string): Promise<void> {
  type Movable = { move(folder: FileSystemDirectoryHandle, name: string): Promise<void> };
  const [folder, name] = split(place);
  const target = await folderAt(folder);
  try {
    await explained(place, () => on(file as unknown as Movable, (handle) => handle.move(target, name)));
  } catch (error) {
    throw hasCode(error, 'NOT_EMPTY') ? fileError('TYPE_MISMATCH', place) : error;
  }
}

/**
 * Files that are being written. They appear in their places when all are complete. Until then, also when the page is killed
 * or the storage is full, everything stays as it was.
 */
export class Staging {
  private static lastId = 0;
  private readonly files: { file: FileSystemFileHandle; unfinished: string; place: string }[] = [];
  private readonly folders = new Set<string>();
  /** Places where nothing was before; folders stand before what they hold. */
  private readonly added: string[] = [];

  private constructor(private readonly home: string) {}

  /** Runs `work` and puts the files that it has made into their places. */
  static async run<T>(work: (staging: Staging) => Promise<T>): Promise<T> {
    own ??= claim().catch((error) => {
      own = undefined;
      throw error;
    });
    const home = await own;
    await makeFolder(home);
    const staging = new Staging(home);
    try {
      const result = await work(staging);
      await staging.publish();
      return result;
    } catch (error) {
      await staging.discard();
      throw error;
    }
  }

  /** A new file that will appear at `place`, instead of one that is there. */
  async file(place: string): Promise<FileSystemFileHandle> {
    const unfinished = `${this.home}/${++Staging.lastId}`;
    const file = await fileAt(unfinished, true);
    this.files.push({ file, unfinished, place });
    return file;
  }

  async write(place: string, data: string | Uint8Array | Blob): Promise<void> {
    await writeInto(await this.file(place), data);
  }

  /** A folder that will be there, also when no file goes into it. */
  folder(place: string): void {
    this.folders.add(place);
  }

  private async publish() {
    for (const { place } of this.files) this.folder(split(place)[0]);
    for (const folder of this.folders) await this.addFolder(folder);
    const newFolders = new Set(this.added);
    await inLanes(this.files, async ({ file, place }) => {
      const isNew = newFolders.has(split(place)[0]) || !(await kindOf(place));
      await moveFile(file, place);
      if (isNew) this.added.push(place);
    });
  }

  private async addFolder(place: string) {
    if (await kindOf(place)) return;
    await this.addFolder(split(place)[0]);
    await makeFolder(place);
    this.added.push(place);
  }

  private async discard() {
    const remove = async (place: string) => {
      const [folder, name] = split(place);
      await on(await folderAt(folder), (handle) => handle.removeEntry(name));
    };
    // What has been moved already is no longer among the unfinished files, and a folder that holds others' files stays.
    await inLanes(this.files, ({ unfinished }) => remove(unfinished).catch(() => undefined));
    for (const place of this.added.reverse()) await remove(place).catch(() => undefined);
  }
}
