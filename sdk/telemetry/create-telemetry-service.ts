/*
 * Builds the telemetry service from its parts: automatic sync, the recording of events, packing
 * and uploading, and the import of archives. The shared parts are taken from the container once
 * and handed to several of these. Services that may not exist yet are passed as functions, which
 * ask the container at the time of use.
 */
import { downloadManager } from '@platform/downloads';
import { connectionType } from '@platform/network';
import type { Container } from '../container';
import * as tokens from '../tokens';
import { onDemand } from '../util/on-demand';
import { EventRecorder } from './event-recorder';
import { RegistrationSchedule } from './registration-schedule';
import { SdkTelemetryServiceImpl } from './sdk-telemetry-service-impl';
import { TelemetryAutoSyncServiceImpl } from './telemetry-auto-sync-service-impl';
import { TelemetryPacker } from './telemetry-packer';
import { TelemetrySyncHandler } from './telemetry-sync-handler';
import { TelemetryUploader } from './telemetry-uploader';
import type { SdkTelemetryService } from './types';

/** Puts the telemetry service together. Services that need it in turn are only asked for when they are first used. */
export function createTelemetryService(c: Container): SdkTelemetryService {
  const config = c.get(tokens.SDK_CONFIG);
  const db = c.get(tokens.DB_SERVICE);
  const preferences = c.get(tokens.SHARED_PREFERENCES);
  const keyValueStore = c.get(tokens.KEY_VALUE_STORE);
  // The recorder, the registration schedule and the sync handler must share this one object: it
  // keeps the offset in memory, so a correction set through one is seen by the others.
  const clockOffset = c.get(tokens.CLOCK_OFFSET);
  // Has to stay a function, since the service it asks for is the one being put together here.
  const telemetry = () => c.get(tokens.TELEMETRY_SERVICE);
  const profileService = () => c.get(tokens.PROFILE_SERVICE);

  return new SdkTelemetryServiceImpl(
    new TelemetryAutoSyncServiceImpl(
      telemetry,
      preferences,
      profileService,
      () => c.get(tokens.COURSE_SERVICE),
      () => downloadManager.fetchSpeedLog(),
    ),
    new EventRecorder(
      db,
      c.get(tokens.TELEMETRY_DECORATOR),
      c.get(tokens.EVENTS_BUS_SERVICE),
      clockOffset,
      profileService,
      () => c.get(tokens.FRAMEWORK_SERVICE),
    ),
    new TelemetrySyncHandler(
      db,
      config,
      new RegistrationSchedule(
        c.get(tokens.DEVICE_REGISTER_SERVICE),
        keyValueStore,
        preferences,
        clockOffset,
        telemetry,
      ),
      new TelemetryPacker(db, config, c.get(tokens.DEVICE_INFO)),
      new TelemetryUploader(db, config, preferences, c.get(tokens.API_SERVICE), connectionType),
      clockOffset,
    ),
    onDemand('run', async () => {
      // Importing inside the function keeps the archive code from being loaded until an import is
      // run.
      const { TelemetryArchiveImport } = await import('./telemetry-archive-import');
      return new TelemetryArchiveImport(db, telemetry);
    }),
    c.get(tokens.ERROR_LOGGER_SERVICE),
    db,
    preferences,
    c.get(tokens.NETWORKINFO_SERVICE),
  );
}
