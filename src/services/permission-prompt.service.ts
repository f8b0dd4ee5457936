import { inject, Injectable } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { appName } from '@platform/app-version';
import { serverText } from '@src/texts';
import { NavigationService } from './navigation.service';
import { type Answer, QuestionService } from './question.service';
import { TextService } from './text.service';

/** How each permission is explained to the user. A reason takes the app's name. */
const TEXTS = {
  camera: { title: 'CAMERA', reason: 'CAMERA_PERMISSION_DESCRIPTION', picture: 'ic_photo_camera.png' },
  storage: { title: 'FILE_MANAGER', reason: 'FILE_MANAGER_PERMISSION_DESCRIPTION', picture: 'ic_folder_open.png' },
} as const;
type Permission = keyof typeof TEXTS;

/** What the app itself says about a permission, before the phone asks and after the user has refused. */
@Injectable({ providedIn: 'root' })
export class PermissionPromptService {
  private readonly texts = inject(TextService);
  private readonly navigation = inject(NavigationService);
  private readonly questions = inject(QuestionService);
  private readonly toasts = inject(ToastController);

  /** Whether the user wants to allow it; nothing when the popup is closed without a button. */
  async ask(permission: Permission): Promise<Answer> {
    const { title, picture } = TEXTS[permission];
    const note = serverText(await this.reason(permission));
    const question = { heading: 'PERMISSION_REQUIRED', title, note, picture, yes: 'ALLOW', no: 'NOT_NOW' } as const;
    const cssClass = 'qv-popover-permissions dw-active-downloads-popover';
    return this.questions.ask({ ...question, tone: 'primary' }, { cssClass });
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
