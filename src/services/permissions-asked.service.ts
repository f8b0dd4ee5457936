import { inject, Injectable } from '@angular/core';
import { serialQueue } from '@sdk/util/concurrency';
import { parseRecord } from '@sdk/util/parse-record';
import { PreferenceKey } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';
import type { PermissionAskedEnum } from './android-permissions.service';

type Asked = Record<PermissionAskedEnum, boolean>;

const NOTHING_ASKED: Asked = { isCameraAsked: false, isStorageAsked: false, isRecordAudioAsked: false };

/** Remembers which permissions the user was asked for: the phone itself doesn't tell "never asked" from "refused for good". */
@Injectable({ providedIn: 'root' })
export class PermissionsAskedService {
  private readonly preferences = inject(SHARED_PREFERENCES);
  /** All keys share one record: side by side, one change would undo another. */
  private readonly inTurn = serialQueue();

  get(key: PermissionAskedEnum): Promise<boolean> {
    return this.inTurn(async () => (await this.read())[key] ?? false);
  }

  set(key: PermissionAskedEnum, value: boolean): Promise<void> {
    return this.inTurn(async () => this.write({ ...(await this.read()), [key]: value }));
  }

  private async read(): Promise<Asked> {
    const stored = await firstValueFrom(this.preferences.getString(PreferenceKey.APP_PERMISSION_ASKED));
    const asked = parseRecord<Asked>(stored);
    if (asked) return asked;
    await this.write(NOTHING_ASKED);
    return NOTHING_ASKED;
  }

  private async write(asked: Asked): Promise<void> {
    await firstValueFrom(this.preferences.putString(PreferenceKey.APP_PERMISSION_ASKED, JSON.stringify(asked)));
  }
}
