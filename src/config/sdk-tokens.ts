/*
 * Makes the SDK's services injectable, each by a token and by a plain string. Every call of
 * service creates a root token and adds an alias for its name to a shared list while the module
 * loads; the services themselves are fetched from the SDK only at the first injection. The tokens
 * work without being provided, but the names work only where the list from sdkDriverFactory is
 * among the providers.
 */
import { InjectionToken, type Provider } from '@angular/core';
import { QuorvelSdk } from '@sdk';

/**
 * Filled by the calls below as the module loads, so it must be declared above them.
 * sdkDriverFactory hands out this very array and no copy: a change made by one caller would reach
 * the others.
 */
const named: Provider[] = [];

/** The SDK's one instance of a service. It exists once the SDK is initialised, so nothing created earlier may inject it. */
function service<T>(name: string, get: (sdk: QuorvelSdk) => T): InjectionToken<T> {
  // The instance is looked up inside the factory, which runs at the first injection; the module
  // can thus be imported before the SDK has started. The root injector keeps the result, so get
  // runs once per injector.
  const token = new InjectionToken<T>(name, { providedIn: 'root', factory: () => get(QuorvelSdk.instance) });
  // useExisting leads the name to the token, so both give one object. A name must be used only
  // once, since of two equal ones the later provider wins.
  named.push({ provide: name, useExisting: token });
  return token;
}

/** The same services by their names alone, as in `injector.get('PROFILE_SERVICE')`. */
export const sdkDriverFactory = (): Provider[] => named;

export const SDK_CONFIG = service('SDK_CONFIG', (sdk) => sdk.sdkConfig);
export const AUTH_SERVICE = service('AUTH_SERVICE', (sdk) => sdk.authService);
export const DB_SERVICE = service('DB_SERVICE', (sdk) => sdk.dbService);
export const COURSE_SERVICE = service('COURSE_SERVICE', (sdk) => sdk.courseService);
export const SHARED_PREFERENCES = service('SHARED_PREFERENCES', (sdk) => sdk.sharedPreferences);
export const API_SERVICE = service('API_SERVICE', (sdk) => sdk.apiService);
export const PAGE_ASSEMBLE_SERVICE = service('PAGE_ASSEMBLE_SERVICE', (sdk) => sdk.pageAssembleService);
export const GROUP_SERVICE = service('GROUP_SERVICE', (sdk) => sdk.groupService);
export const PROFILE_SERVICE = service('PROFILE_SERVICE', (sdk) => sdk.profileService);
export const DEVICE_REGISTER_SERVICE = service('DEVICE_REGISTER_SERVICE', (sdk) => sdk.deviceRegisterService);
export const FRAMEWORK_SERVICE = service('FRAMEWORK_SERVICE', (sdk) => sdk.frameworkService);
export const FRAMEWORK_UTIL_SERVICE = service('FRAMEWORK_UTIL_SERVICE', (sdk) => sdk.frameworkUtilService);
export const FORM_SERVICE = service('FORM_SERVICE', (sdk) => sdk.formService);
export const SYSTEM_SETTINGS_SERVICE = service('SYSTEM_SETTINGS_SERVICE', (sdk) => sdk.systemSettingsService);
export const TELEMETRY_SERVICE = service('TELEMETRY_SERVICE', (sdk) => sdk.telemetryService);
export const CONTENT_SERVICE = service('CONTENT_SERVICE', (sdk) => sdk.contentService);
export const CONTENT_FEEDBACK_SERVICE = service('CONTENT_FEEDBACK_SERVICE', (sdk) => sdk.contentFeedbackService);
export const SUMMARIZER_SERVICE = service('SUMMARIZER_SERVICE', (sdk) => sdk.summarizerService);
export const EVENTS_BUS_SERVICE = service('EVENTS_BUS_SERVICE', (sdk) => sdk.eventsBusService);
export const DEVICE_INFO = service('DEVICE_INFO', (sdk) => sdk.deviceInfo);
export const PLAYER_SERVICE = service('PLAYER_SERVICE', (sdk) => sdk.playerService);
export const DOWNLOAD_SERVICE = service('DOWNLOAD_SERVICE', (sdk) => sdk.downloadService);
export const STORAGE_SERVICE = service('STORAGE_SERVICE', (sdk) => sdk.storageService);
export const NOTIFICATION_SERVICE = service('NOTIFICATION_SERVICE', (sdk) => sdk.notificationService);
export const ERROR_LOGGER_SERVICE = service('ERROR_LOGGER_SERVICE', (sdk) => sdk.errorLoggerService);
export const SEARCH_HISTORY_SERVICE = service('SEARCH_HISTORY_SERVICE', (sdk) => sdk.searchHistoryService);
export const CODEPUSH_EXPERIMENT_SERVICE = service(
  'CODEPUSH_EXPERIMENT_SERVICE',
  (sdk) => sdk.codePushExperimentService,
);
export const NETWORK_INFO_SERVICE = service('NETWORK_INFO_SERVICE', (sdk) => sdk.networkInfoService);
export const FAQ_SERVICE = service('FAQ_SERVICE', (sdk) => sdk.faqService);
export const ARCHIVE_SERVICE = service('ARCHIVE_SERVICE', (sdk) => sdk.archiveService);
