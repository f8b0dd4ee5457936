/*
 * Exports telemetry to a zip file and imports it again, with progress reported by async generators
 * that `defer` turns into observables. Both directions work in a temporary folder of their own. An
 * export fills the folder, adds the manifest that lists the items and zips it all; an import reads
 * the manifest straight from the zip, unpacks, checks the items and only then imports them. Each
 * direction also records a share event along the way.
 */
import { files as deviceFiles } from '@platform/files';
import { readZipEntry } from '@platform/zip';
import { defer, firstValueFrom, type Observable } from 'rxjs';
import type { DbService } from '../db/types';
import type { ZipService } from '../device/types';
import type { FileService } from '../file/types';
import { recordEvent } from '../telemetry/record-event';
import { type SdkTelemetryService, ShareDirection, ShareType } from '../telemetry/types';
import { parseRecord } from '../util/parse-record';
import { generateUniqueId } from '../util/unique-id';
import { InvalidArchiveError } from './errors';
import { TelemetryArchiveExporter } from './telemetry-archive-exporter';
import { TelemetryArchiveImporter } from './telemetry-archive-importer';
import {
  type ArchiveExportProgress,
  type ArchiveExportRequest,
  type ArchiveImportProgress,
  type ArchiveImportRequest,
  type ArchiveItem,
  ArchiveObjectType,
  type ArchiveService,
  type DataArchiveManifest,
  InvalidRequestError,
} from './types';

const MANIFEST = 'manifest.json';
/** Bytes: room for some 50,000 items. */
const LARGEST_MANIFEST = 10 * 1024 * 1024;

const ofTelemetry = <T>(progress: T) => new Map([[ArchiveObjectType.TELEMETRY, progress]]);

export class ArchiveServiceImpl implements ArchiveService {
  private readonly exporter: TelemetryArchiveExporter;
  private readonly importer: TelemetryArchiveImporter;

  constructor(
    private readonly files: FileService,
    db: DbService,
    private readonly telemetry: SdkTelemetryService,
    private readonly zip: ZipService,
  ) {
    this.exporter = new TelemetryArchiveExporter(db, files);
    this.importer = new TelemetryArchiveImporter(db, files);
  }

  export(request: ArchiveExportRequest): Observable<ArchiveExportProgress> {
    // Nothing happens before a subscription, and each one gets its own run and folder. RxJS
    // notices an unsubscription when the generator next yields; it then ends the generator, which
    // runs the cleanup.
    return defer(() => this.inWorkspace(request, (workspace) => this.pack(workspace)));
  }

  import(request: ArchiveImportRequest): Observable<ArchiveImportProgress> {
    return defer(() => this.inWorkspace(request, (workspace) => this.unpack(request.filePath, workspace)));
  }

  /** Gives the work a folder of its own, which goes when the work ends, fails or is given up. */
  private async *inWorkspace<T>({ objects }: ArchiveExportRequest, work: (workspace: string) => AsyncGenerator<T>) {
    // Both checks come before the folder is made, so a request that fails them leaves nothing to
    // remove.
    if (!objects.length) throw new InvalidRequestError('No archive objects to export');
    if (objects.some(({ type }) => type !== ArchiveObjectType.TELEMETRY)) throw new Error('To be implemented');
    // No separator is added, so the directory has to end with one.
    const workspace = deviceFiles.externalCacheDirectory + generateUniqueId();
    await this.files.createDir(workspace);
    try {
      yield* work(workspace);
    } finally {
      // A failed removal is only logged: thrown from `finally`, it would hide the error that ended
      // the work, or turn a finished run into a failed one.
      await this.files.removeRecursively(workspace).catch((error) => console.warn(`${workspace} stays`, error));
    }
  }

  private async *pack(workspace: string): AsyncGenerator<ArchiveExportProgress> {
    let progress: ArchiveExportProgress['progress'] = new Map();
    for await (const step of this.exporter.export(workspace)) {
      // Each step replaces the one before, so after the loop this holds the last one, whose
      // `completed` items go into the manifest. If the exporter yields nothing, the manifest lists
      // no items and its count is 0.
      progress = ofTelemetry(step);
      yield { task: 'BUILDING', progress };
    }

    const items = [...progress.values()].flatMap(({ completed }) => completed);
    const manifest: DataArchiveManifest = {
      id: 'quorvel.data.archive',
      ver: '1.0',
      ts: new Date().toISOString(),
      producer: (await firstValueFrom(this.telemetry.buildContext())).pdata,
      archive: { count: items.length, items },
    };
    // Has to be written before the zipping, as the archive is made from what lies in the folder.
    await this.files.writeFile(workspace, MANIFEST, JSON.stringify(manifest), { replace: true });
    yield { task: 'BUILDING_MANIFEST', progress };

    // Beside the workspace, not in it, so the archive outlives the cleanup.
    const filePath = `${deviceFiles.externalCacheDirectory}archive-${new Date().toISOString()}.zip`;
    await this.zip.zip(workspace, { target: filePath });
    yield { task: 'COMPLETE', progress, filePath };
    // The yield before this is a stopping point: when the subscriber has left during the zipping,
    // the generator ends there and no share is recorded. The same progress is then yielded again
    // once the event is dealt with.
    await this.report(ShareDirection.OUT);
    yield { task: 'COMPLETE', progress, filePath };
  }

  private async *unpack(filePath: string, workspace: string): AsyncGenerator<ArchiveImportProgress> {
    // First: somebody else's zip file may need more room than the phone has.
    const items = await readItems(filePath);
    await this.zip.unzip(filePath, { target: workspace });
    yield { task: 'EXTRACTING', progress: new Map(), filePath };

    // Checks the whole list before the first item is imported; if this rejects, the import never
    // starts.
    await this.importer.check(workspace, items);
    const progress = ofTelemetry({ task: 'INITIALISING', pending: items });
    yield { task: 'VALIDATING', progress, filePath };
    await this.report(ShareDirection.IN);
    // Another stopping point: whoever unsubscribes while the event is recorded still prevents the
    // import.
    yield { task: 'VALIDATING', progress, filePath };

    for await (const step of this.importer.import(workspace, items)) {
      yield { task: 'IMPORTING', progress: ofTelemetry(step), filePath };
    }
    yield { task: 'COMPLETE', progress, filePath };
  }

  private report(dir: ShareDirection): Promise<void> {
    const request = { dir, type: ShareType.FILE, items: [], env: 'sdk' };
    return recordEvent('The transfer of an archive', () => this.telemetry.share(request));
  }
}

/** The telemetry items of an archive's manifest; at least one. */
async function readItems(filePath: string): Promise<ArchiveItem[]> {
  const bytes = await readZipEntry(filePath, MANIFEST, LARGEST_MANIFEST);
  const manifest = parseRecord<Partial<DataArchiveManifest>>(new TextDecoder().decode(bytes));
  if (!manifest) throw new InvalidArchiveError('Invalid manfiest.json');
  // The file may come from anywhere, so its shape isn't taken for granted: `items` that is missing
  // or no array counts as empty and ends in the error below.
  const all = Array.isArray(manifest.archive?.items) ? manifest.archive.items : [];
  // Entries that are null or of another type are dropped without an error. Of three items with one
  // of telemetry, that one is imported.
  const items = all.filter((item) => item?.objectType === ArchiveObjectType.TELEMETRY);
  if (!items.length) throw new InvalidArchiveError('Nothing to import');
  return items;
}
