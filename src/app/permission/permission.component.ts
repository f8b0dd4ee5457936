import { Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { openAppSettings } from '@platform/permissions';
import { Environment, InteractSubtype, InteractType, PageId, RouterLinks } from '@src/app/constants';
import {
  AndroidPermission,
  AndroidPermissionsService,
  type AndroidPermissionsStatus,
  PermissionAskedEnum,
} from '@src/services/android-permissions.service';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { CommonUtilService } from '@src/services/common-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { firstValueFrom } from 'rxjs';

export interface PermissionNavState {
  /** Shows what is granted, and leads to the phone's settings. Without it, the screen is a step of the first start. */
  changePermissionAccess?: boolean;
  showProfileSettingPage?: boolean;
  showTabsPage?: boolean;
}

const { CAMERA, WRITE_EXTERNAL_STORAGE, RECORD_AUDIO } = AndroidPermission;

const PERMISSIONS = [
  { name: CAMERA, title: 'CAMERA', icon: 'ic_photo_camera.png', description: 'CAMERA_PERMISSION_DESCRIPTION' },
  {
    name: WRITE_EXTERNAL_STORAGE,
    title: 'FILE_MANAGER',
    icon: 'ic_folder_open.png',
    description: 'FILE_MANAGER_PERMISSION_DESCRIPTION',
  },
  {
    name: RECORD_AUDIO,
    title: 'MICROPHONE',
    icon: 'ic_keyboard_voice.png',
    description: 'MICROPHONE_PERMISSION_DESCRIPTION',
  },
];

/** What the app wants to use of the phone, and why. */
@Component({
  selector: 'app-permission',
  imports: [IonContent, IonFooter, IonToggle, TranslatePipe],
  templateUrl: './permission.component.html',
  styleUrl: './permission.component.scss',
})
export class PermissionComponent {
  private readonly permissions = inject(AndroidPermissionsService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly navParams = this.navigation.state<PermissionNavState>();

  protected readonly changePermissionAccess = !!this.navParams.changePermissionAccess;
  protected readonly appName = signal('');
  private readonly statuses = signal<Record<string, AndroidPermissionsStatus>>({});
  protected readonly permissionListDetails = computed(() =>
    PERMISSIONS.map((permission) => ({ ...permission, isGranted: !!this.statuses()[permission.name]?.hasPermission })),
  );

  constructor() {
    onBack((isNavBack) => {
      this.telemetry.generateBackClickedTelemetry(PageId.PERMISSION, Environment.ONBOARDING, isNavBack);
      void this.navigation.back();
    });
    void inject(CommonUtilService)
      .getAppName()
      .then((name) => this.appName.set(name));
    this.telemetry.generatePageViewTelemetry(PageId.PERMISSION, Environment.ONBOARDING);
  }

  async ionViewWillEnter(): Promise<void> {
    this.header.showHeaderWithBackButton();
    this.statuses.set(await this.readStatuses());
  }

  /** Goes on whatever the user answers to the phone's questions. */
  protected readonly grantAccess = oneAtATime(async () => {
    for (const key of Object.values(PermissionAskedEnum)) this.appGlobal.setIsPermissionAsked(key, true);
    this.report(InteractSubtype.GRANT_ACCESS_CLICKED, { permissionAllowed: true });
    await this.requestAppPermissions();
    await this.goOn(!!this.navParams.showProfileSettingPage);
  });

  protected readonly skipAccess = oneAtATime(async () => {
    this.report(InteractSubtype.SKIP_CLICKED, { permissionAllowed: false });
    await this.goOn(!!this.navParams.showProfileSettingPage || this.appGlobal.DISPLAY_ONBOARDING_CATEGORY_PAGE());
  });

  /** Only the phone's own settings can take a permission away again. */
  protected async stateChange(): Promise<void> {
    this.report(InteractSubtype.APP_PERMISSION_SETTING_CLICKED);
    await this.navigation.back();
    await openAppSettings().catch((error) => console.warn(error));
  }

  private async requestAppPermissions(): Promise<void> {
    const statuses = await this.readStatuses();
    const missing = PERMISSIONS.map(({ name }) => name).filter((name) => !statuses[name]!.hasPermission);
    for (const permission of missing) {
      this.telemetry.generateInteractTelemetry(
        InteractType.OTHER,
        InteractSubtype.PERMISSION_POPUP,
        Environment.HOME,
        PageId.ONBOARDING_LANGUAGE_SETTING,
        undefined,
        { permission, permissionStatus: statuses[permission] },
      );
    }
    if (missing.length) await firstValueFrom(this.permissions.requestPermissions(missing));
  }

  private async goOn(showProfileSettingPage: boolean): Promise<void> {
    if (showProfileSettingPage) await this.navigation.open(RouterLinks.PROFILE_SETTINGS, { hideBackButton: false });
    else await this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' }, { replace: true });
  }

  private readStatuses(): Promise<Record<string, AndroidPermissionsStatus>> {
    return firstValueFrom(this.permissions.checkPermissions(PERMISSIONS.map(({ name }) => name)));
  }

  private report(subtype: string, values?: object): void {
    const { ONBOARDING } = Environment;
    const pageId = PageId.PERMISSION;
    this.telemetry.generateInteractTelemetry(InteractType.TOUCH, subtype, ONBOARDING, pageId, undefined, { ...values });
  }
}
