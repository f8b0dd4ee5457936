/*
 * Stores each logged error in the database and, once the period from the system settings has
 * passed, has the sync handler send what is stored. There is no timer: logging an error is what
 * sets off a sending. The time of the last attempt lives in the preferences, and `onInit` must
 * have written it once, since without it nothing is sent.
 */
import { defer, firstValueFrom, type Observable } from 'rxjs';
import { ErrorStackEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { AppInfo } from '../device/types';
import { ErrorLogKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { SystemSettingsService } from '../settings/types';
import type { TelemetryErrorRequest } from '../telemetry/types';
import { singleFlight } from '../util/concurrency';
import { hasPassed } from '../util/dates';
import { logFailure } from '../util/log-failure';
import { ErrorStackMapper } from './error-stack-mapper';
import type { ErrorStackSyncHandler } from './error-stack-sync-handler';
import type { ErrorLoggerService } from './types';

const ERROR_LOG_SYNC_SETTINGS = 'errorLogSyncSettings';

export class ErrorLoggerServiceImpl implements ErrorLoggerService {
  /** Errors often come in crowds: those that are logged while the stored ones are sent start no sending of their own. */
  private readonly syncWhenDue = singleFlight(() => this.sync());

  constructor(
    private readonly systemSettingsService: SystemSettingsService,
    private readonly db: DbService,
    private readonly appInfo: AppInfo,
    private readonly preferences: SharedPreferences,
    private readonly syncHandler: ErrorStackSyncHandler,
  ) {}

  /** The first sending waits a full period from the first start. */
  onInit(): Observable<undefined> {
    return defer(async () => {
      if (!(await this.readLastAttempt())) await this.noteAttempt();
      return undefined;
    });
  }

  logError({ pageId = '', stacktrace = '' }: TelemetryErrorRequest): Observable<undefined> {
    // Runs on subscription, and once more for each further one, which would store the error again.
    return defer(async () => {
      await this.db.dispensable.insert({
        table: ErrorStackEntry.TABLE_NAME,
        modelJson: ErrorStackMapper.mapErrorStackToErrorStackDBEntry({
          appver: this.appInfo.getVersionName(),
          pageid: pageId,
          ts: Date.now(),
          log: stacktrace,
        }),
      });
      // Comes after the insert, so that the new error can go out with this sending. A failure to
      // read the settings fails the call, but the error is stored by then.
      await this.syncWhenDue();
      return undefined;
    });
  }

  private async sync(): Promise<void> {
    const settings = await firstValueFrom(
      this.systemSettingsService.getSystemSettings({ id: ERROR_LOG_SYNC_SETTINGS }),
    );
    const { frequency, bandwidth } = JSON.parse(settings.value);
    const lastAttempt = await this.readLastAttempt();
    // With a `frequency` of 3600000, an attempt 59 minutes ago returns here and one 61 minutes ago
    // goes on.
    if (!lastAttempt || !hasPassed(Number(frequency), lastAttempt)) return;
    await this.syncHandler
      .handle(Number.parseInt(bandwidth, 10))
      .catch((error) => logFailure('Errors not sent', error));
    // Also reached after a failed sending, so what is left waits a full period.
    await this.noteAttempt();
  }

  private async readLastAttempt(): Promise<number> {
    // An empty string becomes 0, which both callers take as no attempt yet.
    return Number(await firstValueFrom(this.preferences.getString(ErrorLogKeys.KEY_ERROR_LOG_LAST_SYNCED_TIME_STAMP)));
  }

  private async noteAttempt(): Promise<void> {
    await firstValueFrom(
      this.preferences.putString(ErrorLogKeys.KEY_ERROR_LOG_LAST_SYNCED_TIME_STAMP, String(Date.now())),
    );
  }
}
