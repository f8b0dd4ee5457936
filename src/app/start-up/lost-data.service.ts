import { inject, Injectable } from '@angular/core';
import { ProfileKeys } from '@sdk/preference-keys';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { FirstStartService } from '@src/services/first-start.service';
import { ToastService } from '@src/services/toast.service';
import { firstValueFrom } from 'rxjs';

/** Long enough to be read on a screen that the user didn't expect. */
const DURATION = 10_000;

/** After a damage of the database, nobody's profile is left. */
@Injectable({ providedIn: 'root' })
export class LostDataService {
  private readonly firstStart = inject(FirstStartService);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly toasts = inject(ToastService);

  /** Has the first start ask again who uses the phone. Answers whether it has to. */
  async askAgain(): Promise<boolean> {
    if (!(await this.isLost())) return false;
    await this.firstStart.beginAnew();
    return true;
  }

  /** Says once why. */
  async tell(): Promise<void> {
    if (!(await this.isLost())) return;
    this.toasts.showToast('DATA_WAS_DAMAGED', { duration: DURATION });
    await firstValueFrom(this.preferences.putString(ProfileKeys.KEY_PROFILES_LOST, ''));
  }

  private async isLost(): Promise<boolean> {
    return (await firstValueFrom(this.preferences.getString(ProfileKeys.KEY_PROFILES_LOST))) === 'true';
  }
}
