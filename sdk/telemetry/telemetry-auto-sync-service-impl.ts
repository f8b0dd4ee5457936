/*
 * Does the periodic background work of telemetry: on each tick of a timer it may report the
 * download speed, sends pending course data and uploads telemetry. The three jobs run
 * independently, and a failure of one is logged without ending the timer or touching the others.
 * Uploads alone depend on state, namely the switch behind pause and continue and the waiting time
 * that the last answer imposed. The other services come as functions and are looked up only when a
 * job needs them.
 */
import type { SpeedLog } from '@platform/downloads';
import { firstValueFrom, interval, map, type Observable, tap } from 'rxjs';
import { pauseAfter } from '../api/refused-for-good';
import type { CourseService } from '../course/types';
import { TelemetryKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { ProfileSource, type ProfileService } from '../profile/types';
import { hasPassed } from '../util/dates';
import { logFailure } from '../util/log-failure';
import { InteractSubType, InteractType, type SdkTelemetryService, type TelemetryAutoSyncService } from './types';

const DOWNLOAD_SPEED_TELEMETRY_SYNC_INTERVAL = 60_000;

/** The upper bounds of the speeds in the download manager's log, in kB/s, and what telemetry calls them. */
const SPEEDS = {
  '32': '0-32',
  '64': '32-64',
  '128': '64-128',
  '256': '128-256',
  '512': '256-512',
  '1024': '512-1024',
  '1536': '1024-1536',
  '2048': '1536-2048',
  '2560': '2048-2560',
  '3072': '2560-3072',
  '3584': '3072-3584',
  '4096': '3584-above',
};

export class TelemetryAutoSyncServiceImpl implements TelemetryAutoSyncService {
  private shouldSync = false;
  /** While the server is busy. What the user asks for is sent all the same. */
  private busy = { since: 0, length: 0 };

  constructor(
    private readonly telemetry: () => SdkTelemetryService,
    private readonly preferences: SharedPreferences,
    private readonly profileService: () => ProfileService,
    private readonly courseService: () => CourseService,
    private readonly fetchSpeedLog: () => Promise<SpeedLog>,
  ) {}

  start(everyMs: number): Observable<undefined> {
    // Set at the call and not at the subscription, so calling start also lifts an earlier pause.
    // The timer itself belongs to the subscription and ends with it.
    this.shouldSync = true;
    return interval(everyMs).pipe(
      tap((tick) => this.work(tick, everyMs)),
      map(() => undefined),
    );
  }

  pause(): void {
    // Keeps later ticks from uploading; an upload under way goes on, and so do the ticks and their
    // other jobs.
    this.shouldSync = false;
  }

  continue(): void {
    this.shouldSync = true;
  }

  getSyncMode(): Observable<string | undefined> {
    return this.preferences.getString(TelemetryKeys.KEY_AUTO_SYNC_MODE);
  }

  setSyncMode(mode: string): Observable<undefined> {
    return this.preferences.putString(TelemetryKeys.KEY_AUTO_SYNC_MODE, mode);
  }

  private work(tick: number, everyMs: number): void {
    const log = (error: unknown) => logFailure('Auto-sync', error);
    // Ticks count from 0, so the first one reports at once. Every 30 seconds, ticks 0, 2, 4
    // report; intervals that don't divide a minute report only where the product is a multiple of
    // it.
    if ((tick * everyMs) % DOWNLOAD_SPEED_TELEMETRY_SYNC_INTERVAL === 0) this.reportDownloadSpeed(everyMs).catch(log);
    this.sendCourseData().catch(log);
    if (this.shouldSync && hasPassed(this.busy.length, this.busy.since)) this.sendTelemetry().catch(log);
  }

  private async sendTelemetry(): Promise<void> {
    const stat = await firstValueFrom(this.telemetry().sync());
    console.debug('Auto-sync', stat);
    // Replaced after each upload that returns a stat, so one without a reason to wait clears an
    // older pause. If sync rejects, this line isn't reached and the earlier value stays.
    this.busy = { since: Date.now(), length: pauseAfter(stat.error) };
  }

  private async reportDownloadSpeed(everyMs: number): Promise<void> {
    const { totalKBdownloaded, distributionInKBPS } = await this.fetchSpeedLog();
    // An empty distribution means that nothing was downloaded, so there is no speed to report.
    if (!Object.keys(distributionInKBPS).length) return;
    // Goes through the known bounds and not through the log, so each range appears, with 0 where
    // the log has none: { '64': 3 } gives 3 for '32-64'.
    const distribution = Object.entries(SPEEDS).map(([bound, name]) => [name, distributionInKBPS[bound] ?? 0]);
    await firstValueFrom(
      this.telemetry().interact({
        type: InteractType.OTHER,
        subType: InteractSubType.NETWORK_SPEED,
        env: 'sdk',
        pageId: 'sdk',
        id: 'sdk',
        pos: [],
        valueMap: {
          duration: everyMs / 1000,
          totalKBDownloaded: totalKBdownloaded,
          distributionInKBPS: Object.fromEntries(distribution),
        },
      }),
    );
  }

  /** Sends what earlier calls of the course service couldn't deliver. */
  private async sendCourseData(): Promise<void> {
    const profile = await firstValueFrom(this.profileService().getActiveSessionProfile({ requiredFields: [] }));
    // Ends the job before the course service is even looked up, since only profiles from the
    // server have course data to send.
    if (profile.source !== ProfileSource.SERVER) return;
    const courseService = this.courseService();
    // Both calls start together; if one fails the other still runs, and the failure is logged by
    // the tick.
    await Promise.all([
      firstValueFrom(courseService.syncAssessmentEvents({ persistedOnly: true })),
      firstValueFrom(courseService.syncContentStates()),
    ]);
  }
}
