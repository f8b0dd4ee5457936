import { inject, Injectable } from '@angular/core';
import { permissionStatus } from '@platform/permissions';
import { scanner } from '@platform/scanner';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import type { TextKey } from '@src/texts';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { AndroidPermission, AndroidPermissionsService, PermissionAskedEnum } from '../android-permissions.service';
import { PermissionPromptService } from '../permission-prompt.service';
import { PermissionsAskedService } from '../permissions-asked.service';
import { ToastService } from '../toast.service';

/** Obtains the leave to use the camera. */
@Injectable({ providedIn: 'root' })
export class CameraPermissionService {
  private readonly toasts = inject(ToastService);
  private readonly permissions = inject(AndroidPermissionsService);
  private readonly asked = inject(PermissionsAskedService);
  private readonly prompt = inject(PermissionPromptService);
  private readonly telemetry = screenTelemetry(PageId.QRCodeScanner, Environment.ONBOARDING);

  /** A second tap opens no second popup. */
  private isAsking = false;

  /**
   * Asks where it has to, and tells the user what stands in the way. "held" is what the app had before, "granted" what the
   * user has just given.
   */
  async obtain(): Promise<'held' | 'granted' | 'refused'> {
    if (!(await scanner.hasCamera())) return this.refuse('NO_CAMERA');
    const status = await permissionStatus('CAMERA').catch(console.error);
    if (!status) return this.refuse('PERMISSION_DENIED');
    if (status === 'granted') return 'held';
    // A browser forgets "allow this time", and then asks again: only its plain no is for good.
    if (status === 'denied always' && (await this.asked.get(PermissionAskedEnum.isCameraAsked))) {
      return this.showSettingErrorToast();
    }

    if (this.isAsking) return 'refused';
    this.isAsking = true;
    const isAllowed = await this.prompt.ask('camera').finally(() => (this.isAsking = false));
    if (isAllowed === undefined) return 'refused';
    if (!isAllowed) {
      this.telemetry.touched(InteractSubtype.PERMISSION_POPOVER_NOT_NOW_CLICKED);
      return this.showSettingErrorToast();
    }
    this.telemetry.touched(InteractSubtype.PERMISSION_POPOVER_ALLOW_CLICKED);
    await this.asked.set(PermissionAskedEnum.isCameraAsked, true);
    const { hasPermission } = await firstValueFrom(this.permissions.requestPermissions([AndroidPermission.CAMERA]));
    return hasPermission ? 'granted' : this.showSettingErrorToast();
  }

  private refuse(reason: TextKey): 'refused' {
    this.toasts.showToast(reason);
    return 'refused';
  }

  private async showSettingErrorToast(): Promise<'refused'> {
    await this.prompt.offerSettings('camera', () => this.telemetry.touched(InteractSubtype.SETTINGS_CLICKED));
    return 'refused';
  }
}
