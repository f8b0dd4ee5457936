/*
 * Builds the services that import, preview, export and delete contents, and connects them to the
 * rest of the SDK. They share the same objects for changes, workspaces and size measuring, so that
 * work of one can be kept apart from work of another. The previewer and the exporter sit behind
 * dynamic imports, and their modules are loaded only when needed.
 */
import type { Container } from '../container';
import { CONTENT_UPKEEP } from '../content-upkeep/create-content-upkeep';
import type {
  ContentDeleteQueue,
  ContentDeletion,
  ContentExporter,
  ContentImporter,
  ContentPreviewer,
  ContentSizes,
} from '../content/collaborators';
import { ContentDeleteQueueImpl } from '../content/delete/content-delete-queue';
import { ContentDeletionImpl } from '../content/delete/content-deletion';
import { ContentSizesImpl } from '../content/delete/content-sizes-impl';
import * as tokens from '../tokens';
import { onDemand } from '../util/on-demand';
import { ContentImporterImpl } from './content-importer-impl';
import { OutlinePictures } from './outline-pictures';
import { PackageTelemetry } from './package-telemetry';
import { PayloadExtractionTask } from './payload-extraction-task';
import { VkarManifestCheckTask } from './vkar-manifest-check-task';

/** How contents get onto the device and off it again. */
export interface ContentPackages {
  importer: ContentImporter;
  previewer: ContentPreviewer;
  exporter: ContentExporter;
  deletion: ContentDeletion;
  deleteQueue: ContentDeleteQueue;
  sizes: ContentSizes;
}

export function createContentPackages(c: Container): ContentPackages {
  const { appConfig } = c.get(tokens.SDK_CONFIG);
  const db = c.get(tokens.DB_SERVICE);
  const preferences = c.get(tokens.SHARED_PREFERENCES);
  const deviceInfo = c.get(tokens.DEVICE_INFO);
  const eventsBus = c.get(tokens.EVENTS_BUS_SERVICE);
  const telemetry = new PackageTelemetry(c.get(tokens.TELEMETRY_SERVICE));
  // Taken from the container rather than created here. An export excludes a deletion only if both
  // go through the same changes object.
  const { changes, workspaces, sizeTask, usage } = c.get(CONTENT_UPKEEP);
  // Kept in a variable because the delete queue works through this same instance.
  const deletion = new ContentDeletionImpl(db, changes, sizeTask, c.get(tokens.DOWNLOAD_SERVICE));
  // Importer and previewer use one check, so a preview judges a manifest by the same rules as the
  // import that may follow.
  const manifestCheck = new VkarManifestCheckTask(db, appConfig);
  return {
    importer: new ContentImporterImpl(
      deviceInfo,
      eventsBus,
      changes,
      sizeTask,
      workspaces,
      telemetry,
      manifestCheck,
      new PayloadExtractionTask(db, appConfig, eventsBus),
      new OutlinePictures(db, changes),
      c.get(tokens.STORAGE_SERVICE),
    ),
    previewer: onDemand('previewVkar', async () => {
      // Imported inside the callback; a static import at the top would pull the module in at every
      // start.
      const { ImportPreview } = await import('./import-preview');
      return new ImportPreview(db, manifestCheck);
    }),
    exporter: onDemand('exportContent', async () => {
      // Loaded late like the previewer, but with the shared changes and workspaces, which are what
      // makes its exclusive packing work.
      const { ContentExporterImpl } = await import('./content-exporter-impl');
      return new ContentExporterImpl(db, deviceInfo, c.get(tokens.APP_INFO), changes, workspaces, telemetry);
    }),
    deletion,
    deleteQueue: new ContentDeleteQueueImpl(preferences, deletion),
    sizes: new ContentSizesImpl(changes, workspaces, sizeTask, usage, deviceInfo),
  };
}
