/*
 * Tells the container how to make the services of the SDK: each factory gets its dependencies from
 * the container by token, so the first request for a service makes whatever it needs before it and
 * later requests share the same instances. A factory that asks for a service still being made
 * throws, so dependencies that would run in a circle are passed as functions and looked up later.
 * The config, the shared preferences, the database version and the list of migrations are not
 * bound here; the container must hold them by the time a service needs them.
 */
import { connectionType } from '@platform/network';
import { ApiServiceImpl } from './api/api-service-impl';
import { createArchiveService } from './archive/create-archive-service';
import { AuthServiceImpl } from './auth/auth-service-impl';
import type { Container } from './container';
import { CONTENT_UPKEEP, createContentUpkeep } from './content-upkeep/create-content-upkeep';
import { createContentService } from './content/create-content-service';
import { createCourseService } from './course/create-course-service';
import { DbServiceImpl } from './db/db-service-impl';
import { DeviceRegisterServiceImpl } from './device-register/device-register-service-impl';
import { AppInfoImpl } from './device/app-info-impl';
import { DeviceInfoImpl } from './device/device-info-impl';
import { NetworkInfoServiceImpl } from './device/network-info-service-impl';
import { ZipServiceImpl } from './device/zip-service-impl';
import { DownloadServiceImpl } from './download/download-service-impl';
import { ErrorLoggerServiceImpl } from './error-log/error-logger-service-impl';
import { ErrorStackSyncHandler } from './error-log/error-stack-sync-handler';
import { EventsBusServiceImpl } from './events/events-bus-service-impl';
import { ContentFeedbackServiceImpl } from './feedback/content-feedback-service-impl';
import { FileServiceImpl } from './file/file-service-impl';
import { FaqServiceImpl } from './form/faq-service-impl';
import { FormServiceImpl } from './form/form-service-impl';
import { FrameworkServiceImpl } from './framework/framework-service-impl';
import { FrameworkUtilServiceImpl } from './framework/framework-util-service-impl';
import { GroupServiceImpl } from './group/group-service-impl';
import { NotificationServiceImpl } from './notification/notification-service-impl';
import { createPageAssembleService } from './page/create-page-assemble-service';
import { PlayerServiceImpl } from './player/player-service-impl';
import { ProfileServiceImpl } from './profile/profile-service-impl';
import { UserRequests } from './profile/user-requests';
import { SearchHistoryServiceImpl } from './search-history/search-history-service-impl';
import { CodePUshExperimentServiceImpl } from './settings/code-push-experiment-service-impl';
import { SystemSettingsServiceImpl } from './settings/system-settings-service-impl';
import { createStorageService } from './storage/create-storage-service';
import { CachedItemStoreImpl } from './store/cached-item-store-impl';
import { KeyValueStoreImpl } from './store/key-value-store-impl';
import { ENDED_PLAYS, EndedPlays } from './summarizer/ended-plays';
import { SummarizerServiceImpl } from './summarizer/summarizer-service-impl';
import { ClockOffset } from './telemetry/clock-offset';
import { createTelemetryService } from './telemetry/create-telemetry-service';
import { TelemetryDecoratorImpl } from './telemetry/telemetry-decorator-impl';
import * as tokens from './tokens';
import { onDemand } from './util/on-demand';

/** Binds every service to its token. Nothing is created here, so the order has no effect. */
export function bindServices(container: Container): void {
  // Most of the stored data hangs on this one instance, so the version and the migrations have to
  // be bound before the first service that stores something is asked for.
  container.bind(
    tokens.DB_SERVICE,
    (c) =>
      new DbServiceImpl(c.get(tokens.SDK_CONFIG).dbConfig, c.get(tokens.DB_VERSION), c.get(tokens.DB_MIGRATION_LIST)),
  );
  container.bind(tokens.KEY_VALUE_STORE, (c) => new KeyValueStoreImpl(c.get(tokens.DB_SERVICE)));
  // Builds a key-value store of its own over the dispensable part of the database. Taking
  // KEY_VALUE_STORE instead would put cached items among the entries that the clock offset and
  // others rely on.
  container.bind(
    tokens.CACHED_ITEM_STORE,
    (c) =>
      new CachedItemStoreImpl(
        new KeyValueStoreImpl(c.get(tokens.DB_SERVICE).dispensable),
        c.get(tokens.SHARED_PREFERENCES),
        c.get(tokens.SDK_CONFIG).apiConfig,
      ),
  );
  container.bind(tokens.FILE_SERVICE, () => new FileServiceImpl());
  container.bind(tokens.DEVICE_INFO, () => new DeviceInfoImpl());
  container.bind(tokens.APP_INFO, (c) => new AppInfoImpl(c.get(tokens.SDK_CONFIG), c.get(tokens.SHARED_PREFERENCES)));
  container.bind(tokens.NETWORKINFO_SERVICE, () => new NetworkInfoServiceImpl());
  container.bind(tokens.ZIP_SERVICE, () => new ZipServiceImpl());
  container.bind(tokens.EVENTS_BUS_SERVICE, (c) => new EventsBusServiceImpl(c.get(tokens.SDK_CONFIG)));
  // The auth service needs this one, so asking for AUTH_SERVICE here would close a circle and make
  // both fail.
  container.bind(
    tokens.API_SERVICE,
    (c) => new ApiServiceImpl(c.get(tokens.SDK_CONFIG), c.get(tokens.DEVICE_INFO), c.get(tokens.EVENTS_BUS_SERVICE)),
  );
  // An example of the order: with nothing made yet, the first request for this service makes the
  // device info, the events bus and the API service, and only then the auth service itself.
  container.bind(
    tokens.AUTH_SERVICE,
    (c) =>
      new AuthServiceImpl(
        c.get(tokens.API_SERVICE),
        c.get(tokens.SHARED_PREFERENCES),
        c.get(tokens.EVENTS_BUS_SERVICE),
      ),
  );
  container.bind(
    tokens.SYSTEM_SETTINGS_SERVICE,
    (c) =>
      new SystemSettingsServiceImpl(
        c.get(tokens.SDK_CONFIG),
        c.get(tokens.API_SERVICE),
        c.get(tokens.FILE_SERVICE),
        c.get(tokens.CACHED_ITEM_STORE),
      ),
  );
  container.bind(
    tokens.CODEPUSH_EXPERIMENT_SERVICE,
    (c) => new CodePUshExperimentServiceImpl(c.get(tokens.SHARED_PREFERENCES)),
  );
  // Shares the API service, file service and item cache with the system settings, which are made
  // first if nobody has asked for them yet.
  container.bind(
    tokens.FRAMEWORK_SERVICE,
    (c) =>
      new FrameworkServiceImpl(
        c.get(tokens.SDK_CONFIG),
        c.get(tokens.API_SERVICE),
        c.get(tokens.FILE_SERVICE),
        c.get(tokens.CACHED_ITEM_STORE),
        c.get(tokens.SHARED_PREFERENCES),
        c.get(tokens.SYSTEM_SETTINGS_SERVICE),
      ),
  );
  // Needs the finished profile service, so the factory below must not ask for this one in turn; it
  // takes FRAMEWORK_SERVICE instead.
  container.bind(
    tokens.FRAMEWORK_UTIL_SERVICE,
    (c) =>
      new FrameworkUtilServiceImpl(
        c.get(tokens.FRAMEWORK_SERVICE),
        c.get(tokens.PROFILE_SERVICE),
        c.get(tokens.SHARED_PREFERENCES),
      ),
  );
  // The factory with the most dependencies. What the profile needs at once is fetched directly;
  // telemetry and the two archive tasks are deferred until they are used.
  container.bind(tokens.PROFILE_SERVICE, (c) => {
    // Looked up when called, not now. Making the profile thus does not make telemetry, and
    // telemetry may depend on the profile without a circle.
    const telemetry = () => c.get(tokens.TELEMETRY_SERVICE);
    // Serves both run and preview of the import, and loads the code only when one of them is
    // called.
    const archiveImport = async () => {
      const { ProfileArchiveImport } = await import('./profile/profile-archive-import');
      // Has to stay behind the await: the summarizer's factory asks for the profile service, so a
      // request made while the profile is still being made would throw. By now that has long
      // finished.
      const summarizer = c.get(tokens.SUMMARIZER_SERVICE);
      // Passes on a single question instead of the whole summarizer, and the arrow function keeps
      // its this.
      return new ProfileArchiveImport(c.get(tokens.DB_SERVICE), telemetry, (uid, contentId) =>
        summarizer.isBeingAnswered(uid, contentId),
      );
    };
    return new ProfileServiceImpl(
      c.get(tokens.SDK_CONFIG),
      c.get(tokens.DB_SERVICE),
      c.get(tokens.SHARED_PREFERENCES),
      c.get(tokens.FRAMEWORK_SERVICE),
      new UserRequests(
        c.get(tokens.SDK_CONFIG),
        c.get(tokens.API_SERVICE),
        c.get(tokens.CACHED_ITEM_STORE),
        c.get(tokens.FILE_SERVICE),
        c.get(tokens.AUTH_SERVICE),
        c.get(tokens.SHARED_PREFERENCES),
      ),
      telemetry,
      onDemand('run', async () => {
        // Loaded on demand like the import, so an app that never exports a profile does not load
        // this module.
        const { ProfileArchiveExport } = await import('./profile/profile-archive-export');
        return new ProfileArchiveExport(c.get(tokens.DB_SERVICE), c.get(tokens.DEVICE_INFO), telemetry);
      }),
      { ...onDemand('run', archiveImport), ...onDemand('preview', archiveImport) },
    );
  });
  // Takes the profile directly, so the profile must not ask for groups while it is made; telemetry
  // is again looked up only when called.
  container.bind(
    tokens.GROUP_SERVICE,
    (c) =>
      new GroupServiceImpl(
        c.get(tokens.DB_SERVICE),
        c.get(tokens.PROFILE_SERVICE),
        c.get(tokens.SHARED_PREFERENCES),
        () => c.get(tokens.TELEMETRY_SERVICE),
      ),
  );
  // Gets only its own section of the config, and the object itself: a value changed in it can be
  // seen by the service, but a new object put in its place later can not. The function
  // connectionType is handed over uncalled, so the connection can be asked for when it matters.
  container.bind(
    tokens.FORM_SERVICE,
    (c) =>
      new FormServiceImpl(
        c.get(tokens.SDK_CONFIG).formServiceConfig,
        c.get(tokens.API_SERVICE),
        c.get(tokens.FILE_SERVICE),
        c.get(tokens.CACHED_ITEM_STORE),
        connectionType,
      ),
  );
  container.bind(
    tokens.FAQ_SERVICE,
    (c) =>
      new FaqServiceImpl(
        c.get(tokens.SDK_CONFIG).faqServiceConfig,
        c.get(tokens.API_SERVICE),
        c.get(tokens.FILE_SERVICE),
        c.get(tokens.CACHED_ITEM_STORE),
      ),
  );
  // Uses the lasting key-value store and not the one of the cache, so the offset is not kept among
  // dispensable entries.
  container.bind(tokens.CLOCK_OFFSET, (c) => new ClockOffset(c.get(tokens.KEY_VALUE_STORE), c.get(tokens.SDK_CONFIG)));
  // Here and wherever a create function is passed by name, the function receives the container and
  // fetches its dependencies itself, under the same rule against circles.
  container.bind(tokens.TELEMETRY_SERVICE, createTelemetryService);
  container.bind(
    tokens.TELEMETRY_DECORATOR,
    (c) =>
      new TelemetryDecoratorImpl(
        c.get(tokens.SDK_CONFIG),
        c.get(tokens.DEVICE_INFO),
        c.get(tokens.APP_INFO),
        c.get(tokens.CODEPUSH_EXPERIMENT_SERVICE),
      ),
  );
  // The framework service comes as a function and is not made together with this service; the
  // others are needed at once.
  container.bind(
    tokens.DEVICE_REGISTER_SERVICE,
    (c) =>
      new DeviceRegisterServiceImpl(
        c.get(tokens.SDK_CONFIG),
        c.get(tokens.DEVICE_INFO),
        c.get(tokens.SHARED_PREFERENCES),
        () => c.get(tokens.FRAMEWORK_SERVICE),
        c.get(tokens.APP_INFO),
        c.get(tokens.API_SERVICE),
      ),
  );
  // The sync handler has no token: it is made here, belongs to this logger alone and can not be
  // asked for elsewhere.
  container.bind(
    tokens.ERROR_LOGGER_SERVICE,
    (c) =>
      new ErrorLoggerServiceImpl(
        c.get(tokens.SYSTEM_SETTINGS_SERVICE),
        c.get(tokens.DB_SERVICE),
        c.get(tokens.APP_INFO),
        c.get(tokens.SHARED_PREFERENCES),
        new ErrorStackSyncHandler(
          c.get(tokens.DB_SERVICE),
          c.get(tokens.SDK_CONFIG),
          c.get(tokens.DEVICE_INFO),
          c.get(tokens.APP_INFO),
          c.get(tokens.API_SERVICE),
          c.get(tokens.NETWORKINFO_SERVICE),
        ),
      ),
  );
  // Telemetry is taken directly here, so its factory must not ask for downloads; if it ever has
  // to, this needs a function as in the profile.
  container.bind(
    tokens.DOWNLOAD_SERVICE,
    (c) =>
      new DownloadServiceImpl(
        c.get(tokens.SHARED_PREFERENCES),
        c.get(tokens.EVENTS_BUS_SERVICE),
        c.get(tokens.TELEMETRY_SERVICE),
      ),
  );
  // This token and ENDED_PLAYS come from the modules of their own services instead of the common
  // list, but work in the same way.
  container.bind(CONTENT_UPKEEP, createContentUpkeep);
  container.bind(tokens.CONTENT_SERVICE, createContentService);
  container.bind(tokens.STORAGE_SERVICE, createStorageService);
  container.bind(
    tokens.CONTENT_FEEDBACK_SERVICE,
    (c) =>
      new ContentFeedbackServiceImpl(
        c.get(tokens.DB_SERVICE),
        c.get(tokens.PROFILE_SERVICE),
        c.get(tokens.TELEMETRY_SERVICE),
      ),
  );
  container.bind(
    tokens.SEARCH_HISTORY_SERVICE,
    (c) => new SearchHistoryServiceImpl(c.get(tokens.DB_SERVICE), c.get(tokens.PROFILE_SERVICE)),
  );
  container.bind(
    tokens.NOTIFICATION_SERVICE,
    (c) => new NotificationServiceImpl(c.get(tokens.DB_SERVICE), c.get(tokens.SHARED_PREFERENCES)),
  );
  // Bound under a token and not built inside the summarizer, so that whoever asks for it shares
  // one instance.
  container.bind(ENDED_PLAYS, (c) => new EndedPlays(c.get(tokens.SHARED_PREFERENCES)));
  container.bind(tokens.COURSE_SERVICE, createCourseService);
  // Needs the finished content, course and profile services. None of them may ask for the
  // summarizer while being made, which is why the import of profiles waits until it is called.
  container.bind(
    tokens.SUMMARIZER_SERVICE,
    (c) =>
      new SummarizerServiceImpl(
        c.get(tokens.DB_SERVICE),
        c.get(tokens.CONTENT_SERVICE),
        c.get(tokens.EVENTS_BUS_SERVICE),
        c.get(tokens.COURSE_SERVICE),
        c.get(tokens.SHARED_PREFERENCES),
        c.get(tokens.PROFILE_SERVICE),
        c.get(ENDED_PLAYS),
      ),
  );
  container.bind(tokens.ARCHIVE_SERVICE, createArchiveService);
  container.bind(tokens.PAGE_ASSEMBLE_SERVICE, createPageAssembleService);
  // Fetches the profile, group and framework services at once, so the first request for a player
  // can also open the way to the database through them.
  container.bind(
    tokens.PLAYER_SERVICE,
    (c) =>
      new PlayerServiceImpl(
        c.get(tokens.SDK_CONFIG),
        c.get(tokens.DEVICE_INFO),
        c.get(tokens.APP_INFO),
        c.get(tokens.PROFILE_SERVICE),
        c.get(tokens.GROUP_SERVICE),
        c.get(tokens.FRAMEWORK_SERVICE),
      ),
  );
}
