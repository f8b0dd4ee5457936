/*
 * Builds packages in memory and runs the content services on a device that is made of a database,
 * preferences and folders under its own name. `lesson` gives an item with its files, `book` and
 * `course` put several into one package, and `packageOf` zips it all. `Device.start` binds the
 * services in a container, creates the folder and starts them in order; `import` and `preview`
 * then write the bytes to the cache as a file for the content service, and `rows`, `summary` and
 * `tree` read what came of it.
 */
import { downloadManager } from '@platform/downloads';
import { files } from '@platform/files';
import { openPreferences } from '@platform/preferences';
import { qvutility } from '@platform/utility';
import { strToU8, unzipSync, type Zippable, zipSync } from 'fflate';
import { defer, firstValueFrom, type Observable, of, type Subscription } from 'rxjs';
import { ApiAuthenticator } from '../api/authenticators';
import { bindServices } from '../bindings';
import type { SdkConfig } from '../config';
import { Container } from '../container';
import type { ContentRow } from '../content-upkeep/content-rows';
import { CONTENT_UPKEEP } from '../content-upkeep/create-content-upkeep';
import { type ContentData, type ContentImportResponse, MimeType, State, type VkarPreview } from '../content/types';
import { DB_VERSION, migrations } from '../db/migrations';
import type { EventsBusEvent } from '../events/types';
import type { SharedPreferences } from '../preferences/types';
import { LAST_PHONE } from '../storage/last-phone';
import * as tokens from '../tokens';

const CARDS = 'file:///device/sdcard/files/';

/** What a test can put itself in front of. */
export { downloadManager, files, qvutility };

/** A package of these items and files. */
export function packageOf(items: Partial<ContentData>[], entries: Zippable = {}, manifest: object = {}): Uint8Array {
  const archive = { ttl: 24, count: items.length, items };
  // `manifest` is spread last, so a test can replace `ver` or the whole `archive`; likewise an
  // entry named `manifest.json` would replace the generated one.
  return zipSync({ 'manifest.json': strToU8(JSON.stringify({ ver: '1.1', archive, ...manifest })), ...entries });
}

export const PARENT = { visibility: 'Parent' };

/** A lesson of one page and a picture, and what a package holds of it. */
export function lesson(identifier: string, pkgVersion = 1, more: Partial<ContentData> = {}) {
  // `more` comes last and so overrides a default, as `contentDisposition: 'online'` does. The
  // entries below keep the paths made from `identifier`, whatever it changes.
  const item: Partial<ContentData> = {
    ...{ identifier, name: `Lesson ${identifier}`, contentType: 'Resource', pkgVersion },
    ...{ mimeType: MimeType.HTML, contentDisposition: 'inline', contentEncoding: 'gzip' },
    ...{ artifactUrl: `${identifier}/files.zip`, appIcon: `${identifier}/cover.png`, ...more },
  };
  // The page says which package it came from: `lesson('sums', 2)` gives “sums in version 2”. Tests
  // read this to see whose files are on the device.
  const page = zipSync({ 'index.html': strToU8(`${identifier} in version ${pkgVersion}`) });
  const entries: Zippable = { [`${identifier}/files.zip`]: page, [`${identifier}/cover.png`]: strToU8('picture') };
  return { item, entries, package: packageOf([item], entries) };
}

/** The package with so many bytes in each lesson. */
export function withLessonsOf(bytes: number, source: Uint8Array): Uint8Array {
  // Zeros compress to very little, so the package stays small while its unpacked lessons are
  // large. All lessons share this one archive.
  const page = zipSync({ 'index.html': new Uint8Array(bytes) });
  const entries = Object.entries(unzipSync(source));
  return zipSync(Object.fromEntries(entries.map(([path, data]) => [path, path.endsWith('/files.zip') ? page : data])));
}

/** A book with its lessons in one chapter. */
export function book(identifier: string, lessons: string[], pkgVersion = 1, more: Partial<ContentData> = {}) {
  const parts = lessons.map((id) => lesson(id, 1, PARENT));
  // The chapter's identifier follows from the book's: `maths` gets `maths-1`. Tests rely on that
  // when they name the chapter.
  const chapter = { identifier: `${identifier}-1`, name: 'Chapter', mimeType: MimeType.COLLECTION, ...PARENT };
  const listed = (ids: string[]) => ids.map((id, index) => ({ identifier: id, index }));
  // `children` holds the first level only, here the chapter, while `childNodes` names the chapter
  // and all lessons below it.
  const root: Partial<ContentData> = {
    ...{ identifier, name: `Book ${identifier}`, mimeType: MimeType.COLLECTION, contentType: 'TextBook', pkgVersion },
    ...{ children: listed([chapter.identifier]), childNodes: [chapter.identifier, ...lessons], ...more },
  };
  const items = [root, { ...chapter, children: listed(lessons) }, ...parts.map(({ item }) => item)];
  return packageOf(items, Object.assign({}, ...parts.map(({ entries }) => entries)));
}

/** A course whose one chapter is a book. */
export function course(identifier: string, bookId: string, lessons: string[]): Uint8Array {
  const parts = lessons.map((id) => lesson(id, 1, PARENT));
  const collection = (id: string, children: string[], childNodes: string[]) => ({
    ...{ identifier: id, name: id, mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes },
    children: children.map((child) => ({ identifier: child })),
  });
  // The book is a part here, by `PARENT`, and directly holds the lessons; the course has the book
  // as its child and names the lessons only in `childNodes`.
  const items = [
    collection(identifier, [bookId], [bookId, ...lessons]),
    { ...collection(bookId, lessons, lessons), ...PARENT },
  ];
  return packageOf(
    [...items, ...parts.map(({ item }) => item)],
    Object.assign({}, ...parts.map(({ entries }) => entries)),
  );
}

/**
 * The services behind contents on a real database, real preferences and real files, with two folders as their volumes.
 * A device that is started again under its name has kept its data.
 */
export class Device {
  readonly home: string;
  /** The SD card. It is in the device as long as its folder exists. */
  readonly card: string;
  readonly events: EventsBusEvent[] = [];
  /** 0: the device can't tell. */
  freeMemory = 0;
  private readonly container = new Container();
  private readonly running: Subscription;

  private constructor(
    sdkConfig: SdkConfig,
    readonly name: string,
  ) {
    this.home = `${files.externalDataDirectory}${name}/`;
    this.card = `${CARDS}${name}/`;
    const { container } = this;
    bindServices(container);
    // The database is named after the device, which keeps devices apart that run side by side.
    container.bindValue(tokens.SDK_CONFIG, {
      ...sdkConfig,
      dbConfig: { dbName: `${name}.db` },
    });
    container.bindValue(tokens.DB_VERSION, DB_VERSION);
    container.bindValue(tokens.DB_MIGRATION_LIST, migrations);
    container.bindValue(tokens.SHARED_PREFERENCES, preferencesOf(name));
    container.bindValue(tokens.APP_INFO, { getAppName: () => 'Quorvel' } as never);
    container.bindValue(tokens.TELEMETRY_SERVICE, { interact: () => of(true), share: () => of(true) } as never);
    container.bindValue(tokens.DEVICE_INFO, {
      getDeviceID: () => name,
      // Read at each call, so a test can change `freeMemory` while the device runs.
      getAvailableInternalMemorySize: () => of(this.freeMemory),
      // Deferred, so each subscriber looks for the card anew and notices one that was inserted
      // after the start.
      getStorageVolumes: () => defer(() => this.readVolumes()),
    } as never);
    const api = container.get(tokens.API_SERVICE);
    const preferences = container.get(tokens.SHARED_PREFERENCES);
    const deviceInfo = container.get(tokens.DEVICE_INFO);
    api.setDefaultApiAuthenticators([new ApiAuthenticator(preferences, sdkConfig.apiConfig, deviceInfo, api)]);
    this.running = container
      .get(tokens.EVENTS_BUS_SERVICE)
      .events()
      .subscribe((event) => this.events.push(event));
  }

  static async start(sdkConfig: SdkConfig, name = `device-${crypto.randomUUID()}`): Promise<Device> {
    const device = new Device(sdkConfig, name);
    await files.getDirectory(files.externalDataDirectory, name, { create: true });
    await device.db.init();
    device.running.add(device.downloads.onInit().subscribe());
    device.running.add(device.contents.onInit().subscribe());
    // Waits for one value, so the device is handed out only after the storage service has
    // answered; the two subscriptions above go on until `stop`.
    await firstValueFrom(device.storage.onInit());
    return device;
  }

  stop(): void {
    this.running.unsubscribe();
  }

  private async readVolumes() {
    const volume = (storageDestination: string, path: string) => ({
      storageDestination,
      info: { contentStoragePath: path },
    });
    // A rejection counts as no card, which is the case until `insertCard` has made the folder.
    const hasCard = await files.resolve(this.card).catch(() => false);
    return [volume('INTERNAL_STORAGE', this.home), ...(hasCard ? [volume('EXTERNAL_STORAGE', this.card)] : [])];
  }

  async insertCard(): Promise<void> {
    await files.getDirectory(CARDS, this.name, { create: true });
  }

  /** Forgets all contents, and removes their files. */
  async empty(): Promise<void> {
    // Pictures of the last outline may still come.
    await this.container.get(CONTENT_UPKEEP).changes.exclusively(async () => {
      // Rows and files go within one exclusive change, so that no other change that takes its turn
      // there can write in between. Folders on the card stay, and so do `events` and the
      // preferences.
      await this.db.execute('DELETE FROM content');
      for (const { nativeURL } of await files.readEntries(this.home)) await files.removeRecursively(nativeURL);
    });
  }

  get db() {
    return this.container.get(tokens.DB_SERVICE);
  }
  get contents() {
    return this.container.get(tokens.CONTENT_SERVICE);
  }
  get storage() {
    return this.container.get(tokens.STORAGE_SERVICE);
  }
  get preferences() {
    return this.container.get(tokens.SHARED_PREFERENCES);
  }
  get downloads() {
    return this.container.get(tokens.DOWNLOAD_SERVICE);
  }

  /** Takes in a file from elsewhere or, with the `identifier` that was ordered, what the platform sends. */
  async import(bytes: Uint8Array, isChildContent = false, identifier?: string): Promise<ContentImportResponse[]> {
    const destinationFolder = this.storage.getStorageDestinationDirectoryPath()!;
    return this.withPackage(bytes, (sourceFilePath) =>
      this.contents.importVkar({ sourceFilePath, destinationFolder, isChildContent, identifier }),
    );
  }

  preview(bytes: Uint8Array): Promise<VkarPreview> {
    return this.withPackage(bytes, (path) => this.contents.previewVkar(path));
  }

  private async withPackage<T>(bytes: Uint8Array, work: (path: string) => Observable<T>): Promise<T> {
    // Packages can come side by side.
    const path = `${files.externalCacheDirectory}${this.name}-${crypto.randomUUID()}.vkar`;
    await files.write(path, bytes);
    // The package is removed after success and failure alike, but not before the first value has
    // come, since the service is given only its path.
    return firstValueFrom(work(path)).finally(() => files.remove(path));
  }

  async delete(contentId: string, isChildContent = false) {
    const request = { contentDeleteList: [{ contentId, isChildContent }] };
    const [{ status }] = await firstValueFrom(this.contents.deleteContent(request));
    return status;
  }

  /** Rows by identifier. */
  async rows(): Promise<Record<string, ContentRow>> {
    const rows = await this.db.read<ContentRow>({ table: 'content' });
    return Object.fromEntries(rows.map((row) => [row.identifier, row]));
  }

  /** Who holds these contents, and whether they have their files. */
  async summary(...identifiers: string[]): Promise<string[]> {
    const rows = await this.rows();
    // Gives texts such as `sums: 1 Parent ARTIFACT_AVAILABLE`. An identifier without a row throws
    // here, so absence has to be checked through `rows` or `tree`.
    return identifiers.map(
      (id) => `${id}: ${rows[id].ref_count} ${rows[id].visibility} ${State[rows[id].content_state]}`,
    );
  }

  /** Paths of all files of contents below a folder of this device. */
  async tree(folder = '', volume = this.home): Promise<string[]> {
    const found: string[] = [];
    // A folder that can't be read counts as empty, so tests can ask for the tree after everything
    // was removed.
    for (const { name, isDirectory } of await files.readEntries(volume + folder).catch(() => [])) {
      if (name === LAST_PHONE) continue;
      // Paths stay relative to the volume because the folder's name is carried along: `content/`,
      // then `content/sums/`, then `content/sums/index.html`.
      found.push(...(isDirectory ? await this.tree(`${folder}${name}/`, volume) : [folder + name]));
    }
    return found.sort();
  }
}

function preferencesOf(name: string): SharedPreferences {
  const file = openPreferences(name);
  return {
    // `defer` puts off the reading until somebody subscribes, and repeats it for each subscriber,
    // so a later one sees what was written since.
    getString: (key) => defer(() => file.getString(key, '')),
    putString: (key, value) => defer(async () => void (await file.putString(key, value))),
    getBoolean: (key) => defer(() => file.getBoolean(key, false)),
    putBoolean: (key, value) =>
      defer(async () => {
        // Emits `true` once the write is through, while `putString` emits undefined.
        await file.putBoolean(key, value);
        return true;
      }),
  };
}
