import { downloadManager } from '@platform/downloads';
import { files } from '@platform/files';
import { openPreferences } from '@platform/preferences';
import { qvutility } from '@platform/utility';
import { strToU8, type Zippable, zipSync } from 'fflate';
import { defer, firstValueFrom, of, type Subscription } from 'rxjs';
import { ApiAuthenticator } from '../api/authenticators';
import { bindServices } from '../bindings';
import type { SdkConfig } from '../config';
import { Container } from '../container';
import type { ContentRow } from '../content/content-rows';
import type { ContentData, ContentImportResponse } from '../content/types';
import { migrations } from '../db/migrations';
import type { EventsBusEvent } from '../events/types';
import type { SharedPreferences } from '../preferences/types';
import * as tokens from '../tokens';

/** What a test can put itself in front of. */
export { downloadManager, files, qvutility };

/** A package of these items and files. */
export function packageOf(items: Partial<ContentData>[], entries: Zippable = {}, manifest: object = {}): Uint8Array {
  const archive = { ttl: 24, count: items.length, items };
  return zipSync({ 'manifest.json': strToU8(JSON.stringify({ ver: '1.1', archive, ...manifest })), ...entries });
}

/**
 * The services behind contents on a real database, real preferences and real files, with a folder as their only volume.
 * A device that is started again under its name has kept its data.
 */
export class Device {
  readonly home: string;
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
    const { container } = this;
    bindServices(container);
    container.bindValue(tokens.SDK_CONFIG, {
      ...sdkConfig,
      appConfig: { minCompatibilityLevel: 1, maxCompatibilityLevel: 4 },
      dbConfig: { dbName: `${name}.db` },
      contentServiceConfig: {
        apiPath: '/api/content/v1',
        searchApiPath: '/api/content/v1',
        contentHeirarchyAPIPath: '/api/course/v1',
      },
    });
    container.bindValue(tokens.DB_VERSION, 26);
    container.bindValue(tokens.DB_MIGRATION_LIST, migrations);
    container.bindValue(tokens.SHARED_PREFERENCES, preferencesOf(name));
    container.bindValue(tokens.APP_INFO, { getAppName: () => 'Quorvel' } as never);
    container.bindValue(tokens.TELEMETRY_SERVICE, { interact: () => of(true), share: () => of(true) } as never);
    container.bindValue(tokens.DEVICE_INFO, {
      getDeviceID: () => name,
      getAvailableInternalMemorySize: () => of(this.freeMemory),
      getStorageVolumes: () => of([{ info: { contentStoragePath: this.home } }]),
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
    return device;
  }

  stop(): void {
    this.running.unsubscribe();
  }

  /** Forgets all contents, and removes their files. */
  async empty(): Promise<void> {
    await this.db.execute('DELETE FROM content');
    for (const { nativeURL } of await files.readEntries(this.home)) await files.removeRecursively(nativeURL);
  }

  get db() {
    return this.container.get(tokens.DB_SERVICE);
  }
  get contents() {
    return this.container.get(tokens.CONTENT_SERVICE);
  }
  get downloads() {
    return this.container.get(tokens.DOWNLOAD_SERVICE);
  }

  async import(bytes: Uint8Array, isChildContent = false): Promise<ContentImportResponse[]> {
    const sourceFilePath = `${files.externalCacheDirectory}${this.name}.vkar`;
    await files.write(sourceFilePath, bytes);
    return firstValueFrom(this.contents.importVkar({ sourceFilePath, destinationFolder: this.home, isChildContent }));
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

  /** Paths of all files below a folder of this device. */
  async tree(folder = ''): Promise<string[]> {
    const found: string[] = [];
    for (const { name, isDirectory } of await files.readEntries(this.home + folder).catch(() => [])) {
      found.push(...(isDirectory ? await this.tree(`${folder}${name}/`) : [folder + name]));
    }
    return found.sort();
  }
}

function preferencesOf(name: string): SharedPreferences {
  const file = openPreferences(name);
  return {
    getString: (key) => defer(() => file.getString(key, '')),
    putString: (key, value) => defer(async () => void (await file.putString(key, value))),
    getBoolean: (key) => defer(() => file.getBoolean(key, false)),
    putBoolean: (key, value) =>
      defer(async () => {
        await file.putBoolean(key, value);
        return true;
      }),
  };
}
