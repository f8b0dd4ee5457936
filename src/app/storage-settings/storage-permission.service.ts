import { inject, Injectable } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { QvPopoverComponent } from '@src/app/components/popups/qv-popover/qv-popover.component';
import {
  AndroidPermission,
  AndroidPermissionsService,
  PermissionAskedEnum,
} from '@src/services/android-permissions.service';
import { CommonUtilService } from '@src/services/common-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { PermissionsAskedService } from '@src/services/permissions-asked.service';
import { PopoverService } from '@src/services/popover.service';
import { firstValueFrom } from 'rxjs';

const STORAGE = AndroidPermission.WRITE_EXTERNAL_STORAGE;

/** Obtains the leave to write to the phone's storages. */
@Injectable({ providedIn: 'root' })
export class StoragePermissionService {
  private readonly permissions = inject(AndroidPermissionsService);
  private readonly asked = inject(PermissionsAskedService);
  private readonly commonUtil = inject(CommonUtilService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly toasts = inject(ToastController);

  /** Asks where it has to, and answers whether the app has it in the end. */
  async obtain(): Promise<boolean> {
    const { [STORAGE]: status } = await firstValueFrom(this.permissions.checkPermissions([STORAGE]));
    if (status.hasPermission) return true;
    // The phone calls "denied for good" also what was never asked for.
    if (status.isPermissionAlwaysDenied && (await this.asked.get(PermissionAskedEnum.isStorageAsked))) {
      return this.showSettingsPageToast();
    }

    const isAllowed = await this.showStoragePermissionPopup();
    if (isAllowed === undefined) return false;
    if (!isAllowed) return this.showSettingsPageToast();
    await this.asked.set(PermissionAskedEnum.isStorageAsked, true);
    const answer = await firstValueFrom(this.permissions.requestPermission(STORAGE));
    return answer.hasPermission || (!!answer.isPermissionAlwaysDenied && this.showSettingsPageToast());
  }

  /** Answers nothing when the popup is closed without a button. */
  private async showStoragePermissionPopup(): Promise<boolean | undefined> {
    let isAllowed: boolean | undefined;
    const allow = this.commonUtil.translateMessage('ALLOW');
    const inputs = {
      qvPopoverHeading: this.commonUtil.translateMessage('PERMISSION_REQUIRED'),
      qvPopoverMainTitle: this.commonUtil.translateMessage('FILE_MANAGER'),
      metaInfo: await this.reason(),
      img: { path: 'assets/imgs/ic_folder_open.png' },
      actionsButtons: [
        { btntext: this.commonUtil.translateMessage('NOT_NOW'), btnClass: 'popover-button-cancel' },
        { btntext: allow, btnClass: 'popover-button-allow' },
      ],
      handler: (btntext: string) => void (isAllowed = btntext === allow),
    };
    const cssClass = 'qv-popover qv-popover-permissions primary dw-active-downloads-popover';
    await this.popovers.openPopover(QvPopoverComponent, inputs, { cssClass });
    return isAllowed;
  }

  private async showSettingsPageToast(): Promise<false> {
    const handler = () => void this.navigation.open('settings/permission', { changePermissionAccess: true });
    const toast = await this.toasts.create({
      message: await this.reason(),
      cssClass: 'permissionSettingToast',
      buttons: [{ text: this.commonUtil.translateMessage('SETTINGS'), role: 'cancel', handler }],
      position: 'bottom',
      duration: 3000,
    });
    void toast.present();
    return false;
  }

  private async reason(): Promise<string> {
    return this.commonUtil.translateMessage('FILE_MANAGER_PERMISSION_DESCRIPTION', await this.commonUtil.getAppName());
  }
}
