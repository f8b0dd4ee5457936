import { files } from '@platform/files';
import { strToU8, type Zippable, zipSync } from 'fflate';
import { firstValueFrom, of, type Subscription } from 'rxjs';
import { createServices } from '../api/testing/scripted-platform';
import { bindServices } from '../bindings';
import { Container } from '../container';
import type { ContentRow } from '../content/content-rows';
import type { ContentData, ContentImportResponse } from '../content/types';
import { migrations } from '../db/migrations';
import * as tokens from '../tokens';

/** A package of these items and files. */
export function packageOf(items: Partial<ContentData>[], entries: Zippable = {}, manifest: object = {}): Uint8Array {
  const archive = { ttl: 24, count: items.length, items };
  return zipSync({ 'manifest.json': strToU8(JSON.stringify({ ver: '1.1', archive, ...manifest })), ...entries });
}

/** The services behind contents on a real database and real files, with a folder as their only volume. */
export class Device {
  readonly home = `${files.externalDataDirectory}device-${crypto.randomUUID()}/`;
  private readonly dbName = `device-${crypto.randomUUID()}.db`;
  private running?: Subscription;
  private container!: Container;
  private services!: ReturnType<typeof createServices>;

  constructor(private readonly platformUrl: string) {}

  static async start(platformUrl: string): Promise<Device> {
    const device = new Device(platformUrl);
    device.services = createServices(platformUrl);
    await files.write(`${device.home}made`, '');
    await device.restart();
    return device;
  }

  /** Drops all services, whatever they are doing, and starts new ones on the same data. */
  async restart(): Promise<void> {
    this.running?.unsubscribe();
    const { sdkConfig, preferences, eventsBus, api } = this.services;
    const container = (this.container = new Container());
    bindServices(container);
    const [appConfig, dbConfig] = [{ minCompatibilityLevel: 1, maxCompatibilityLevel: 4 }, { dbName: this.dbName }];
    const contentServiceConfig = {
      apiPath: '/api/content/v1',
      searchApiPath: '/api/content/v1',
      contentHeirarchyAPIPath: '/api/course/v1',
    };
    container.bindValue(tokens.SDK_CONFIG, { ...sdkConfig, appConfig, dbConfig, contentServiceConfig });
    container.bindValue(tokens.DB_VERSION, 26);
    container.bindValue(tokens.DB_MIGRATION_LIST, migrations);
    container.bindValue(tokens.SHARED_PREFERENCES, preferences);
    container.bindValue(tokens.EVENTS_BUS_SERVICE, eventsBus);
    container.bindValue(tokens.API_SERVICE, api);
    container.bindValue(tokens.APP_INFO, { getAppName: () => 'Quorvel' } as never);
    container.bindValue(tokens.TELEMETRY_SERVICE, { interact: () => of(true), share: () => of(true) } as never);
    container.bindValue(tokens.DEVICE_INFO, {
      getDeviceID: () => 'device-1',
      getAvailableInternalMemorySize: () => of(0),
      getStorageVolumes: () => of([{ info: { contentStoragePath: this.home } }]),
    } as never);
    await this.db.init();
    this.running = this.downloads.onInit().subscribe();
    this.running.add(this.contents.onInit().subscribe());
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
  get events() {
    return this.services.events;
  }

  async import(bytes: Uint8Array, isChildContent = false): Promise<ContentImportResponse[]> {
    const sourceFilePath = `${this.home}package.vkar`;
    await files.write(sourceFilePath, bytes);
    return firstValueFrom(
      this.contents.importVkar({ sourceFilePath, destinationFolder: this.home, isChildContent }),
    );
  }

  /** A package as the platform offers it. */
  async fetchPackage(id: string, pkgVersion = 1): Promise<Uint8Array> {
    const response = await fetch(`${this.platformUrl}/packages/${id}/${pkgVersion}/${id}.vkar`);
    return new Uint8Array(await response.arrayBuffer());
  }

  /** Rows by identifier. */
  async rows(): Promise<Record<string, ContentRow>> {
    const rows = await this.db.read<ContentRow>({ table: 'content' });
    return Object.fromEntries(rows.map((row) => [row.identifier, row]));
  }

  /** Paths of all files below a folder of this device. */
  async tree(folder = '', above = ''): Promise<string[]> {
    const found: string[] = [];
    for (const { name, isDirectory, nativeURL } of await files.readEntries(this.home + folder).catch(() => [])) {
      if (isDirectory) found.push(...(await this.tree(nativeURL.slice(this.home.length), `${above}${name}/`)));
      else found.push(above + name);
    }
    return found.sort();
  }
}
