/*
 * Wires the SDK's services together in one container and brings them up in a fixed order. `init`
 * binds the platform's preferences, the configuration and the database's settings, leaves the rest
 * to `bindServices`, and sets the authenticators. It then waits for the database, the app's info,
 * the framework and the profile in turn, before it subscribes to the work that goes on. The
 * getters look their token up in the container when they are called, so they throw until `init`
 * has made one. The update methods change the configuration object that the container hands out.
 */
import { defer, merge, type Observable, catchError, EMPTY, type Subscription } from 'rxjs';
import { ApiAuthenticator, SessionAuthenticator } from './api/authenticators';
import { bindServices } from './bindings';
import type { SdkConfig } from './config';
import { Container, type Token } from './container';
import { DB_VERSION, migrations } from './db/migrations';
import { NativeSharedPreferences } from './preferences/native-shared-preferences';
import { WebSharedPreferences } from './preferences/web-shared-preferences';
import * as tokens from './tokens';

/** The one entry to the SDK: the app calls `init` once, before any screen exists, and then asks the getters for services. */
export class QuorvelSdk {
  private static sdk?: QuorvelSdk;
  private container?: Container;
  private initialised = false;
  /**
   * Set at the very end of `init`. The next `init` overwrites it, so `stop` has to come first, or
   * the earlier work can no longer be ended from here.
   */
  private running?: Subscription;

  static get instance(): QuorvelSdk {
    return (this.sdk ??= new QuorvelSdk());
  }

  /** True once the database, the channel and a profile session are in place. */
  get isInitialised(): boolean {
    return this.initialised;
  }

  async init(sdkConfig: SdkConfig): Promise<void> {
    // The field is set before anything is bound because the getters used further down, such as
    // `apiService`, reach the container through it. After a second `init` the getters answer from
    // the new container.
    const container = (this.container = new Container());
    container.bindValue(tokens.CONTAINER, container);
    container.bindValue(tokens.DB_VERSION, DB_VERSION);
    container.bindValue(tokens.DB_MIGRATION_LIST, migrations);
    // A value that gets past the type ends in the default case, and `init` rejects before
    // `bindServices` runs.
    switch (sdkConfig.platform) {
      case 'native':
        container.bind(tokens.SHARED_PREFERENCES, () => new NativeSharedPreferences());
        break;
      case 'web':
        container.bind(tokens.SHARED_PREFERENCES, () => new WebSharedPreferences());
        break;
      default:
        throw new Error('FATAL_ERROR: Invalid platform');
    }
    container.bindValue(tokens.SDK_CONFIG, sdkConfig);
    bindServices(container);

    // Comes after `bindServices`, since the getter needs the binding, and before the awaited
    // steps, so that a request sent during them finds the authenticators in place.
    this.apiService.setDefaultApiAuthenticators([
      new ApiAuthenticator(this.sharedPreferences, sdkConfig.apiConfig, this.deviceInfo, this.apiService),
    ]);
    this.apiService.setDefaultSessionAuthenticators([new SessionAuthenticator(this.apiService, this.authService)]);
    // The first screen may ask for the contents' folder. When this fails, the service reports it after start-up.
    await Promise.all([this.dbService.init(), this.storageService.preInit().catch(() => undefined)]);
    // Reached only when the database has opened: its failure rejects `init` and leaves
    // `initialised` false, while that of the storage service was swallowed above.
    await this.appInfo.init();
    await this.preInit();
    // Set before the subscription, so that a service which asks at once in its `onInit` already
    // reads true.
    this.initialised = true;
    // Not awaited: `init` resolves while this work goes on. It needs no error handler, as
    // `postInit` ends a failed stream quietly.
    this.running = this.postInit().subscribe();
  }

  /** Ends the timers and subscriptions of all services. What is stored stays, and `init` may be called again. */
  stop(): void {
    // Unsubscribing from the merged stream unsubscribes from those of the services too. The
    // container is kept, so the getters still answer after a stop.
    this.running?.unsubscribe();
    this.initialised = false;
  }

  /**
   * The profile's step starts only once the framework's has fulfilled, and a failure of either
   * rejects `init`.
   */
  private async preInit(): Promise<void> {
    await this.frameworkService.preInit();
    await this.profileService.preInit();
  }

  /** The work that goes on as long as the app runs. One that fails doesn't stop the others. */
  private postInit(): Observable<unknown> {
    // The streams are subscribed to in this order, none waiting for an earlier one to complete.
    const services: Token<{ onInit(): Observable<unknown> }>[] = [
      tokens.API_SERVICE,
      tokens.SUMMARIZER_SERVICE,
      tokens.ERROR_LOGGER_SERVICE,
      tokens.EVENTS_BUS_SERVICE,
      tokens.DOWNLOAD_SERVICE,
      tokens.CONTENT_SERVICE,
      tokens.STORAGE_SERVICE,
      tokens.TELEMETRY_SERVICE,
    ];
    const container = this.bound;
    // `defer` puts the lookup and the call of `onInit` inside the stream. An exception thrown by
    // either then reaches `catchError`; without it, it would leave `postInit` and keep the other
    // services from starting.
    return merge(
      ...services.map((token) =>
        defer(() => container.get(token).onInit()).pipe(
          catchError((error) => {
            console.error(`${token.name} stopped after start-up`, error);
            // Completes this one stream, so the merged one goes on with the rest. The service
            // isn't subscribed to again before the next `init`.
            return EMPTY;
          }),
        ),
      ),
    );
  }

  /** Copies the given values into the telemetry section of the configuration; a key without a value unsets it. */
  updateTelemetryConfig(values: Partial<SdkConfig['telemetryConfig']>): void {
    // Whoever holds this same object sees the new values, but a value copied out of it earlier
    // stays as it was.
    Object.assign(this.sdkConfig.telemetryConfig, values);
  }
  /**
   * The copy is shallow: a nested object replaces the former one whole.
   */
  updateContentServiceConfig(values: Partial<SdkConfig['contentServiceConfig']>): void {
    Object.assign(this.sdkConfig.contentServiceConfig, values);
  }
  updatePageServiceConfig(values: Partial<SdkConfig['pageServiceConfig']>): void {
    Object.assign(this.sdkConfig.pageServiceConfig, values);
  }
  /** A new push token makes the next telemetry sync register the device again. */
  updateDeviceRegisterConfig(values: Partial<SdkConfig['deviceRegisterConfig']>): void {
    Object.assign(this.sdkConfig.deviceRegisterConfig, values);
    // Asks for the key, not for a value: `{ fcmToken: undefined }` resets the registration as
    // well, while values without the key leave it alone.
    if ('fcmToken' in values) {
      this.telemetryService.resetDeviceRegisterTTL().subscribe({
        error: (error) => console.error('The device registration could not be reset', error),
      });
    }
  }

  /**
   * Checks only that a container exists, not that `init` has finished, which is what lets `init`
   * use the getters itself.
   */
  private get bound(): Container {
    if (!this.container) throw new Error('QuorvelSdk.init has not been called');
    return this.container;
  }

  //#region One getter for each service
  get sdkConfig() {
    return this.bound.get(tokens.SDK_CONFIG);
  }
  get appInfo() {
    return this.bound.get(tokens.APP_INFO);
  }
  get pageAssembleService() {
    return this.bound.get(tokens.PAGE_ASSEMBLE_SERVICE);
  }
  get dbService() {
    return this.bound.get(tokens.DB_SERVICE);
  }
  get telemetryService() {
    return this.bound.get(tokens.TELEMETRY_SERVICE);
  }
  get authService() {
    return this.bound.get(tokens.AUTH_SERVICE);
  }
  get apiService() {
    return this.bound.get(tokens.API_SERVICE);
  }
  get keyValueStore() {
    return this.bound.get(tokens.KEY_VALUE_STORE);
  }
  get profileService() {
    return this.bound.get(tokens.PROFILE_SERVICE);
  }
  get groupService() {
    return this.bound.get(tokens.GROUP_SERVICE);
  }
  get contentService() {
    return this.bound.get(tokens.CONTENT_SERVICE);
  }
  get contentFeedbackService() {
    return this.bound.get(tokens.CONTENT_FEEDBACK_SERVICE);
  }
  get courseService() {
    return this.bound.get(tokens.COURSE_SERVICE);
  }
  get formService() {
    return this.bound.get(tokens.FORM_SERVICE);
  }
  get frameworkService() {
    return this.bound.get(tokens.FRAMEWORK_SERVICE);
  }
  get frameworkUtilService() {
    return this.bound.get(tokens.FRAMEWORK_UTIL_SERVICE);
  }
  get sharedPreferences() {
    return this.bound.get(tokens.SHARED_PREFERENCES);
  }
  get systemSettingsService() {
    return this.bound.get(tokens.SYSTEM_SETTINGS_SERVICE);
  }
  get eventsBusService() {
    return this.bound.get(tokens.EVENTS_BUS_SERVICE);
  }
  get summarizerService() {
    return this.bound.get(tokens.SUMMARIZER_SERVICE);
  }
  get downloadService() {
    return this.bound.get(tokens.DOWNLOAD_SERVICE);
  }
  get playerService() {
    return this.bound.get(tokens.PLAYER_SERVICE);
  }
  get deviceInfo() {
    return this.bound.get(tokens.DEVICE_INFO);
  }
  get storageService() {
    return this.bound.get(tokens.STORAGE_SERVICE);
  }
  get notificationService() {
    return this.bound.get(tokens.NOTIFICATION_SERVICE);
  }
  get errorLoggerService() {
    return this.bound.get(tokens.ERROR_LOGGER_SERVICE);
  }
  get networkInfoService() {
    return this.bound.get(tokens.NETWORKINFO_SERVICE);
  }
  get searchHistoryService() {
    return this.bound.get(tokens.SEARCH_HISTORY_SERVICE);
  }
  get codePushExperimentService() {
    return this.bound.get(tokens.CODEPUSH_EXPERIMENT_SERVICE);
  }
  get faqService() {
    return this.bound.get(tokens.FAQ_SERVICE);
  }
  get deviceRegisterService() {
    return this.bound.get(tokens.DEVICE_REGISTER_SERVICE);
  }
  get archiveService() {
    return this.bound.get(tokens.ARCHIVE_SERVICE);
  }
  //#endregion
}
