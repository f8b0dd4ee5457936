/*
 * Shows which permissions the app has and lets the user grant them. In the first start the user
 * allows or skips, and `goOn` opens the next page either way. From the settings each permission
 * has a toggle, handled by `stateChange`. `statuses` holds the last reading and feeds the rows,
 * and it is read again after every question a toggle puts. `beginStep` ties the two buttons
 * together: the later tap makes the earlier one outdated.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { openAppSettings } from '@platform/permissions';
import { Environment, InteractSubtype, InteractType, PageId, RouterLinks } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import {
  AndroidPermission,
  AndroidPermissionsService,
  type AndroidPermissionsStatus,
  PermissionAskedEnum,
} from '@src/services/android-permissions.service';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { QuorvelQRScanner } from '@src/services/quorvelqrscanner.service';
import { appNameSignal } from '@src/util/app-name-signal';
import { newestOnly } from '@src/util/newest-only';
import { onBack } from '@src/util/on-back';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry, type ValueMap } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import type { PermissionNavState } from './nav-state';

const { CAMERA, WRITE_EXTERNAL_STORAGE, RECORD_AUDIO } = AndroidPermission;

/**
 * The order here is the order of the rows and of the questions. `hint` is the text for a tap that
 * changed nothing: the storage is always on, the other two are changed in the browser.
 */
const PERMISSIONS = [
  {
    name: CAMERA,
    title: 'CAMERA',
    icon: 'ic_photo_camera.png',
    description: 'CAMERA_PERMISSION_DESCRIPTION',
    hint: 'PERMISSION_BROWSER_HINT',
  },
  {
    name: WRITE_EXTERNAL_STORAGE,
    title: 'FILE_MANAGER',
    icon: 'ic_folder_open.png',
    description: 'FILE_MANAGER_PERMISSION_DESCRIPTION',
    hint: 'PERMISSION_ALWAYS_ON',
  },
  {
    name: RECORD_AUDIO,
    title: 'MICROPHONE',
    icon: 'ic_keyboard_voice.png',
    description: 'MICROPHONE_PERMISSION_DESCRIPTION',
    hint: 'PERMISSION_BROWSER_HINT',
  },
] as const;

/** What the app wants to use of the phone, and why. */
@Component({
  selector: 'app-permission',
  imports: [IonContent, IonFooter, IonToggle, TranslatePipe],
  templateUrl: './permission.component.html',
  styleUrl: './permission.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PermissionComponent {
  private readonly permissions = inject(AndroidPermissionsService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.PERMISSION, Environment.ONBOARDING);
  private readonly navParams = this.navigation.state<PermissionNavState>();
  private readonly isShown = whileShown();
  /**
   * Each call outdates the one before, which is how skipping stops a grant that still waits for
   * its answer.
   */
  private readonly beginStep = newestOnly();

  protected readonly changePermissionAccess = !!this.navParams.changePermissionAccess;
  protected readonly appName = appNameSignal();
  /** The permission that the last tap could not change. */
  protected readonly unchanged = signal<AndroidPermission | undefined>(undefined);
  /**
   * Empty until the first reading, and a permission without an entry counts as not granted.
   */
  private readonly statuses = signal<Record<string, AndroidPermissionsStatus>>({});
  protected readonly permissionListDetails = computed(() =>
    PERMISSIONS.map((permission) => ({ ...permission, isGranted: this.isGranted(permission.name) })),
  );

  constructor() {
    onBack((isNavBack) => {
      this.telemetry.back(isNavBack);
      void this.navigation.back();
    });
    // Injected here and not in the handler, because `inject` works only while the component is
    // created.
    const scanner = inject(QuorvelQRScanner);
    onTopic(
      'event:showScanner',
      ({ pageName }) => pageName === PageId.PERMISSION && scanner.startScanner(pageName, true),
    );
    this.telemetry.viewed();
  }

  /**
   * Ionic calls this at each entry, so the toggles are also right when the user returns to a page
   * that was kept.
   */
  async ionViewWillEnter(): Promise<void> {
    this.header.showHeaderWithBackButton();
    this.statuses.set(await this.readStatuses());
  }

  /** Goes on whatever the user answers to the phone's questions. */
  protected readonly grantAccess = oneAtATime(async () => {
    // Marked before the questions, so the flags hold even if the user refuses or leaves in the
    // middle.
    for (const key of Object.values(PermissionAskedEnum)) this.appGlobal.setIsPermissionAsked(key, true);
    this.report(InteractSubtype.GRANT_ACCESS_CLICKED, { permissionAllowed: true });
    const isOutdated = this.beginStep();
    // A failure is only logged, since the user must get past this screen without any permission.
    await this.requestAppPermissions().catch((error) => console.error('The permissions were not asked for', error));
    // A browser's question doesn't lock the page: the user may be far ahead when she answers it.
    if (this.isShown() && !isOutdated()) await this.goOn(!!this.navParams.showProfileSettingPage);
  });

  protected readonly skipAccess = oneAtATime(async () => {
    this.report(InteractSubtype.SKIP_CLICKED, { permissionAllowed: false });
    // Outdates a grant that may still be waiting. Without it, a late answer would open a second
    // page from here.
    this.beginStep();
    // Unlike after allowing, the build has a say here: with `showTabsPage` alone, a build that
    // asks for the class still opens the profile settings.
    await this.goOn(!!this.navParams.showProfileSettingPage || this.appGlobal.DISPLAY_ONBOARDING_CATEGORY_PAGE());
  });

  /** Only the phone's own settings can take a permission away again. The toggle shows what is so, not what was tapped. */
  protected async stateChange(name: AndroidPermission, toggle: IonToggle): Promise<void> {
    this.report(InteractSubtype.APP_PERMISSION_SETTING_CLICKED);
    // The tap has already flipped the toggle. A binding wouldn't flip it back, because Angular
    // writes a value only when it changes, and the permission hasn't.
    toggle.checked = this.isGranted(name);
    try {
      await openAppSettings();
    } catch {
      // `openAppSettings` throws where there are no settings to open, and the user then stays on
      // this screen.
      return this.changeWithoutSettings(name);
    }
    await this.navigation.back();
  }

  /** A browser opens no settings: it is asked for what it may still grant, and else the user is told the way. */
  private async changeWithoutSettings(name: AndroidPermission): Promise<void> {
    // Takes away the hint of an earlier tap before a new question is put.
    this.unchanged.set(undefined);
    // Has to be noted before the statuses are read again, as the comparison below needs the old
    // value.
    const wasGranted = this.isGranted(name);
    if (!wasGranted) await firstValueFrom(this.permissions.requestPermissions([name]));
    this.statuses.set(await this.readStatuses());
    // Refused means false before and after, so the hint shows. Granted now means false, then true,
    // and no hint. A permission granted earlier isn't asked for and stays true, so the hint tells
    // where to take it away.
    if (this.isGranted(name) === wasGranted) this.unchanged.set(name);
  }

  private isGranted(name: AndroidPermission): boolean {
    return !!this.statuses()[name]?.hasPermission;
  }

  private async requestAppPermissions(): Promise<void> {
    // Reads afresh instead of using `statuses`, which may still be empty if the user taps early.
    const statuses = await this.readStatuses();
    const missing = PERMISSIONS.map(({ name }) => name).filter((name) => !statuses[name]!.hasPermission);
    // One event for each missing permission, reported under the language page of the first start
    // and not under this screen.
    for (const permission of missing) {
      this.telemetry.interact(InteractType.OTHER, InteractSubtype.PERMISSION_POPUP, {
        env: Environment.HOME,
        pageId: PageId.ONBOARDING_LANGUAGE_SETTING,
        values: { permission, permissionStatus: statuses[permission] },
      });
    }
    // With everything granted there is nothing to ask, and the user goes straight on.
    if (missing.length) await firstValueFrom(this.permissions.requestPermissions(missing));
  }

  /**
   * The profile settings are one more step, so the first start is not yet marked as done. On the
   * way to the tabs it is marked first, and the tabs open only after that.
   */
  private async goOn(showProfileSettingPage: boolean): Promise<void> {
    if (showProfileSettingPage) {
      await this.navigation.open(RouterLinks.PROFILE_SETTINGS, { hideBackButton: false });
    } else {
      // In a build that doesn't ask for the class, this is the last screen of the first start.
      await this.appGlobal.setOnBoardingCompleted();
      await this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' }, { replace: true });
    }
  }

  /**
   * Takes the first answer and ends. The record has the permission's name as its key, which
   * `isGranted` relies on.
   */
  private readStatuses(): Promise<Record<string, AndroidPermissionsStatus>> {
    return firstValueFrom(this.permissions.checkPermissions(PERMISSIONS.map(({ name }) => name)));
  }

  private report(subtype: InteractSubtype, values: ValueMap = {}): void {
    this.telemetry.touched(subtype, { values });
  }
}
