import { inject, Injectable } from '@angular/core';
import {
  AndroidPermission,
  AndroidPermissionsService,
  PermissionAskedEnum,
} from '@src/services/android-permissions.service';
import { PermissionPromptService } from '@src/services/permission-prompt.service';
import { PermissionsAskedService } from '@src/services/permissions-asked.service';
import { firstValueFrom } from 'rxjs';

const STORAGE = AndroidPermission.WRITE_EXTERNAL_STORAGE;

/** Obtains the leave to write to the phone's storages. */
@Injectable({ providedIn: 'root' })
export class StoragePermissionService {
  private readonly permissions = inject(AndroidPermissionsService);
  private readonly asked = inject(PermissionsAskedService);
  private readonly prompt = inject(PermissionPromptService);

  /** Asks where it has to, and answers whether the app has it in the end. */
  async obtain(): Promise<boolean> {
    const { [STORAGE]: status } = await firstValueFrom(this.permissions.checkPermissions([STORAGE]));
    if (status.hasPermission) return true;
    // The phone calls "denied for good" also what was never asked for.
    if (status.isPermissionAlwaysDenied && (await this.asked.get(PermissionAskedEnum.isStorageAsked))) {
      return this.showSettingsPageToast();
    }

    const isAllowed = await this.prompt.ask('storage');
    if (isAllowed === undefined) return false;
    if (!isAllowed) return this.showSettingsPageToast();
    await this.asked.set(PermissionAskedEnum.isStorageAsked, true);
    const answer = await firstValueFrom(this.permissions.requestPermission(STORAGE));
    return answer.hasPermission || (!!answer.isPermissionAlwaysDenied && this.showSettingsPageToast());
  }

  private async showSettingsPageToast(): Promise<false> {
    await this.prompt.offerSettings('storage');
    return false;
  }
}
