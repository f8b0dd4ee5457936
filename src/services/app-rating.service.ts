import { inject, Injectable } from '@angular/core';
import { files } from '@platform/files';
import { PreferenceKey, StoreRating } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { toLocalIso } from '@sdk/util/dates';
import { firstValueFrom } from 'rxjs';

const MARKER = `${files.dataDirectory}${StoreRating.FOLDER_NAME}/${StoreRating.FILE_NAME}`;

type Counter = typeof PreferenceKey.APP_RATE_LATER_CLICKED | typeof PreferenceKey.APP_RATING_POPUP_APPEARED;

/** Knows since when the user has the app, how often a rating of it was asked for and put off, and whether it was given. */
@Injectable({ providedIn: 'root' })
export class AppRatingService {
  private readonly preferences = inject(SHARED_PREFERENCES);

  async checkInitialDate(): Promise<void> {
    if (!(await this.getInitialDate())) await this.setInitialDate();
  }

  getInitialDate(): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(PreferenceKey.APP_RATING_DATE));
  }

  /** The time is counted from now on. */
  async setInitialDate(): Promise<void> {
    await firstValueFrom(this.preferences.putString(PreferenceKey.APP_RATING_DATE, toLocalIso()));
  }

  /** Notes that the user has gone to the store. When that fails, the app merely asks again. */
  setEndStoreRate(rate: number): Promise<void> {
    return this.createFolder(rate).catch((error) => console.error('The visit to the store was not noted', error));
  }

  async createFolder(rate: number): Promise<void> {
    await files.getDirectory(files.dataDirectory, StoreRating.FOLDER_NAME, { create: true });
    await this.writeFile(rate);
  }

  writeFile(rate: number): Promise<void> {
    return files.write(MARKER, `${StoreRating.FILE_TEXT} = ${rate}`);
  }

  /** Whether the user has gone to the store. */
  checkReadFile(): Promise<boolean> {
    return files.readAsText(MARKER).then(
      () => true,
      () => false,
    );
  }

  /** Counts one more "later", and answers how many there were. */
  rateLaterClickedCount(): Promise<number> {
    return this.checkRateLaterCount();
  }

  async checkRateLaterCount(): Promise<number> {
    return this.increaseRateLaterClickedCount((await this.readCount(PreferenceKey.APP_RATE_LATER_CLICKED)) + 1);
  }

  increaseRateLaterClickedCount(value: number): Promise<number> {
    return this.storeCount(PreferenceKey.APP_RATE_LATER_CLICKED, value);
  }

  /** Counts one more appearance of the popup, and answers how many there were. */
  async countAppRatingPopupAppeared(): Promise<number> {
    const key = PreferenceKey.APP_RATING_POPUP_APPEARED;
    return this.storeCount(key, (await this.readCount(key)) + 1);
  }

  private async readCount(key: Counter): Promise<number> {
    return Number(await firstValueFrom(this.preferences.getString(key))) || 0;
  }

  private async storeCount(key: Counter, count: number): Promise<number> {
    await firstValueFrom(this.preferences.putString(key, String(count)));
    return count;
  }
}
