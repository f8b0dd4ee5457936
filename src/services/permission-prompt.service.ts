import { inject, Injectable } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { appName } from '@platform/app-version';
import { QvPopoverComponent } from '@src/app/components/popups/qv-popover/qv-popover.component';
import { NavigationService } from './navigation.service';
import { PopoverService } from './popover.service';
import { TextService } from './text.service';

/** How each permission is explained to the user. A reason takes the app's name. */
const TEXTS = {
  camera: { title: 'CAMERA', reason: 'CAMERA_PERMISSION_DESCRIPTION', picture: 'ic_photo_camera.png' },
  storage: { title: 'FILE_MANAGER', reason: 'FILE_MANAGER_PERMISSION_DESCRIPTION', picture: 'ic_folder_open.png' },
} as const;
type Permission = keyof typeof TEXTS;

/** More letters than these need a wider button. */
const SHORT_LABEL = 10;

/** What the app itself says about a permission, before the phone asks and after the user has refused. */
@Injectable({ providedIn: 'root' })
export class PermissionPromptService {
  private readonly texts = inject(TextService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly toasts = inject(ToastController);

  /** Whether the user wants to allow it; nothing when the popup is closed without a button. */
  async ask(permission: Permission): Promise<boolean | undefined> {
    let isAllowed: boolean | undefined;
    const allow = this.texts.translateMessage('ALLOW');
    const notNow = this.texts.translateMessage('NOT_NOW');
    const inputs = {
      qvPopoverHeading: this.texts.translateMessage('PERMISSION_REQUIRED'),
      qvPopoverMainTitle: this.texts.translateMessage(TEXTS[permission].title),
      metaInfo: await this.reason(permission),
      img: { path: `assets/imgs/${TEXTS[permission].picture}` },
      actionsButtons: [
        { btntext: notNow, btnClass: `popover-button-cancel${notNow.length > SHORT_LABEL ? '-longlength' : ''}` },
        { btntext: allow, btnClass: 'popover-button-allow' },
      ],
      handler: (btntext: string) => void (isAllowed = btntext === allow),
    };
    const cssClass = 'qv-popover qv-popover-permissions primary dw-active-downloads-popover';
    await this.popovers.openPopover(QvPopoverComponent, inputs, { cssClass });
    return isAllowed;
  }

  /** A toast whose button leads to the permissions. `onTaken` is told when it is tapped. */
  async offerSettings(permission: Permission, onTaken?: () => void): Promise<void> {
    const handler = () => {
      onTaken?.();
      void this.navigation.open('settings/permission', { changePermissionAccess: true });
    };
    const toast = await this.toasts.create({
      message: await this.reason(permission),
      cssClass: 'permissionSettingToast',
      buttons: [{ text: this.texts.translateMessage('SETTINGS'), role: 'cancel', handler }],
      position: 'bottom',
      duration: 3000,
    });
    void toast.present();
  }

  private async reason(permission: Permission): Promise<string> {
    return this.texts.translateMessage(TEXTS[permission].reason, await appName());
  }
}
