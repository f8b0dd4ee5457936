/*
 * Launches the jobs of an app start in two waves. `run` first sets up what must not miss anything,
 * waits until `navigation.settled()` resolves, and then sets off a list of tasks side by side. The
 * tasks pass through `start`, which turns a throw or a rejection into a logged warning, so they
 * neither wait for nor break one another. The private methods are the longer tasks of that list
 * and their helper. The listeners for pause and resume come last, and a resume looks for code
 * updates again.
 */
import { inject, Injectable } from '@angular/core';
import { files } from '@platform/files';
import { onPause, onResume } from '@platform/lifecycle';
import { setStatusBarStyle } from '@platform/screen';
import { makeEntryInQuorvelSupportFile } from '@platform/support-file';
import { logFailure } from '@sdk/util/log-failure';
import { PreferenceKey } from '@src/app/constants';
import { AUTH_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppRatingService } from '@src/services/app-rating.service';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { CourseContextService } from '@src/services/courses/course-context.service';
import { DeclaredLocationService } from '@src/services/declared-location.service';
import { FirstStartService } from '@src/services/first-start.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkAvailabilityToastService } from '@src/services/network-availability-toast.service';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { firstValueFrom } from 'rxjs';
import { CampaignService } from './campaign.service';
import { CodeUpdatesService } from './code-updates.service';
import { ContentServerService } from './content-server.service';
import { DeviceLocationService } from './device-location.service';
import { FullStorageService } from './full-storage.service';
import { LostDataService } from './lost-data.service';
import { PlayerFilesService } from './player-files.service';
import { PushMessagesService } from './push-messages.service';
import { RunTelemetryService } from './run-telemetry.service';
import { SignInService } from './sign-in.service';
import { UpgradeCheckService } from './upgrade-check.service';
import { WebViewService } from './web-view.service';

/** What the app does once at each start. Nobody waits for it, and a step that fails doesn't stop the others. */
@Injectable({ providedIn: 'root' })
export class StartUpService {
  /**
   * Angular creates those of these services that don't exist yet while it creates this class, so
   * their constructors run before `run` does. None of them can inject this class in turn, as that
   * would be a circle.
   */
  private readonly auth = inject(AUTH_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly courseContext = inject(CourseContextService);
  private readonly navigation = inject(NavigationService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly splashScreen = inject(SplashScreenService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly networkToast = inject(NetworkAvailabilityToastService);
  private readonly push = inject(PushMessagesService);
  private readonly codeUpdates = inject(CodeUpdatesService);
  private readonly runTelemetry = inject(RunTelemetryService);
  private readonly contentServer = inject(ContentServerService);
  private readonly deviceLocation = inject(DeviceLocationService);
  private readonly declaredLocation = inject(DeclaredLocationService);
  private readonly signIn = inject(SignInService);
  private readonly appRating = inject(AppRatingService);
  private readonly campaign = inject(CampaignService);
  private readonly playerFiles = inject(PlayerFilesService);
  private readonly fullStorage = inject(FullStorageService);
  private readonly downloads = inject(DownloadWatchService);
  private readonly webView = inject(WebViewService);
  private readonly lostData = inject(LostDataService);
  private readonly upgrades = inject(UpgradeCheckService);
  private readonly firstStart = inject(FirstStartService);

  /**
   * Resolves when everything is launched, not when it is finished: most of the work may still be
   * going on then.
   */
  async run(): Promise<void> {
    this.runTelemetry.watchTabs();
    this.runTelemetry.reportNetworkType();
    this.networkToast.init();
    this.fullStorage.follow();
    this.downloads.makeRoom();
    this.push.receiveNotification();
    // The first screen may learn it already.
    this.signIn.handleAuthErrors();
    // Not awaited, so a slow report can't hold up the rest. `start` calls its task at once, so
    // these three still begin in this order.
    void start(() => this.runTelemetry.reportStart());
    void start(() => this.push.reportLaunchByReminder());
    void start(() => this.push.fcmTokenWatcher());

    // The first screen comes first; and a check that opens a screen must not race with it.
    await this.navigation.settled();
    this.runTelemetry.syncRegularly();
    // The flag is read at this one point of the start. Where it turns true later, following begins
    // with the next `run`.
    if (this.appGlobal.HARLUNEDISCOVERY_ENABLED()) this.contentServer.follow();
    this.signIn.handleAuthAutoMigrateEvents();
    // Functions rather than calls: building the list starts nothing, and each task begins inside
    // the `try` of `start`. A bare call here would run outside it.
    const tasks = [
      () => this.lostData.tell(),
      () => this.forms.init(),
      () => this.codeUpdates.getSystemConfig(),
      () => this.codeUpdates.checkForExperiment(),
      () => this.setDefaultSyncType(),
      () => this.upgrades.checkForUpgrade(),
      () => this.keepReserve(),
      () => this.noteInSupportFile(),
      () => this.deviceLocation.getDeviceProfile(),
      () => this.checkUser(),
      () => this.signIn.takeUpSignIn(),
      () => this.signIn.takeUpMerge(),
      () => this.declaredLocation.send(),
      // After a reload in the middle of a course, what is played next still counts for it.
      () => this.courseContext.forgetOutsideCourse(),
      () => setStatusBarStyle('black-translucent'),
      () => this.appRating.checkInitialDate(),
      () => this.splashScreen.followArrivals(),
      () => this.campaign.getUtmParameter(),
      () => this.codeUpdates.checkForCodeUpdates(),
      () => this.webView.checkAndroidWebViewVersion(),
      () => this.playerFiles.follow(),
      async () => (await import('@platform/sharing/outbox')).removeOutbox(),
    ];
    // The tasks begin in the order of the list, but each one gives way at its first wait. From
    // there on they interleave, so no task may count on the result of an earlier one; what depends
    // on another belongs in the same task.
    for (const task of tasks) void start(task);
    // Attached after the list, so the first look for code updates comes from there, and a resume
    // during the wait for the first screen doesn't add another.
    this.watchPauseAndResume();
  }

  /** What came from outside while the user was away is looked at on the return. */
  private watchPauseAndResume(): void {
    onPause(() => this.telemetry.generateInterruptTelemetry('background', ''));
    onResume(() => {
      this.telemetry.generateInterruptTelemetry('resume', '');
      void start(() => this.splashScreen.handleQuorvelSplashScreenActions());
      void start(() => this.codeUpdates.checkForCodeUpdates());
    });
  }

  /**
   * Fills a gap only: with a value in the store it returns at once, so a choice made earlier
   * survives each start. An absent or an empty value becomes 'ALWAYS_ON'.
   */
  private async setDefaultSyncType(): Promise<void> {
    if (await firstValueFrom(this.preferences.getString(PreferenceKey.SYNC_CONFIG))) return;
    await this.setPreference(PreferenceKey.SYNC_CONFIG, 'ALWAYS_ON');
  }

  /** On a phone that fills up later, the next start takes its room from there. */
  private async keepReserve(): Promise<void> {
    // Only a first start waits for `atHome()`; once it is over, the reserve is taken straight
    // away.
    if (!(await this.firstStart.isOver())) await this.navigation.atHome();
    await files.keepReserve();
  }

  private async noteInSupportFile(): Promise<void> {
    // The argument is worked out before the call, so the entry is made first and its result is
    // what gets stored. If making it fails, the stored path stays as it was.
    await this.setPreference(PreferenceKey.KEY_QUORVEL_SUPPORT_FILE_PATH, await makeEntryInQuorvelSupportFile());
  }

  /**
   * Parts the users by session: without one, only the device's location is checked and the rest is
   * skipped.
   */
  private async checkUser(): Promise<void> {
    if (!(await firstValueFrom(this.auth.getSession()))) return this.deviceLocation.checkDeviceLocation();
    // Has a `start` of its own, so that neither its duration nor its failure keeps the sign-in
    // events from being reloaded.
    void start(() => this.signIn.checkAccessAPI());
    await this.signIn.reloadSigninEvents();
  }

  /**
   * Waits for the first value of the write, so a failed one rejects here and reaches the log
   * through the `start` of the calling task.
   */
  private async setPreference(key: string, value: string): Promise<void> {
    await firstValueFrom(this.preferences.putString(key, value));
  }
}

/**
 * Callers may drop the promise because failures end in the `catch`. That needs both the call and
 * the `await` inside the `try`: the call for a task that throws at once, the `await` for one that
 * rejects later.
 */
async function start(task: () => unknown): Promise<void> {
  try {
    await task();
  } catch (error) {
    logFailure('A step of the start failed', error, 'warn');
  }
}
