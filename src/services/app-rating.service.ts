import { inject, Injectable } from '@angular/core';
import { PreferenceKey } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { toLocalIso } from '@sdk/util/dates';
import { firstValueFrom } from 'rxjs';

/** Knows since when the user has the app, and so when to ask for a rating of it. */
@Injectable({ providedIn: 'root' })
export class AppRatingService {
  private readonly preferences = inject(SHARED_PREFERENCES);

  async checkInitialDate(): Promise<void> {
    if (!(await firstValueFrom(this.preferences.getString(PreferenceKey.APP_RATING_DATE)))) await this.setInitialDate();
  }

  /** The time is counted from now on. */
  async setInitialDate(): Promise<void> {
    await firstValueFrom(this.preferences.putString(PreferenceKey.APP_RATING_DATE, toLocalIso()));
  }
}
