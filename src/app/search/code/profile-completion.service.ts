/*
 * Finds the suggested framework that a scanned book belongs to, derives a fuller profile from the
 * book and saves it. `checkProfileData` waits for the first step only; the second goes on in the
 * background, and its promise is handed to `FirstStartService`. `completedProfile` decides whether
 * anything changes, and `use` then spreads the saved profile through the app. Both steps report
 * their own failures.
 */
import { inject, Injectable } from '@angular/core';
import { type ContentData, type Profile } from '@sdk';
import { PageId } from '@src/app/constants';
import { FRAMEWORK_SERVICE, FRAMEWORK_UTIL_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { Events } from '@src/services/events.service';
import { FirstStartService } from '@src/services/first-start.service';
import { NetworkService } from '@src/services/network.service';
import { PushTopicsService } from '@src/services/push-topics.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { ToastService } from '@src/services/toast.service';
import { activeProfile, isProfileComplete } from '@src/util/active-profile';
import { readCategories, readSuggestedFrameworks } from '@src/util/framework-categories';
import { firstValueFrom } from 'rxjs';
import { completedProfile } from './completed-profile';

/** Takes board, medium and class from a scanned textbook, so that its reader needn't choose them. */
@Injectable({ providedIn: 'root' })
export class ProfileCompletionService {
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly frameworkUtil = inject(FRAMEWORK_UTIL_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly pushTopics = inject(PushTopicsService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly firstStart = inject(FirstStartService);
  private readonly generator = inject(TelemetryGeneratorService);

  /** Answers whether the book belongs to a framework that the channel suggests. The profile is saved after that. */
  async checkProfileData(book: ContentData): Promise<boolean> {
    // `report` returns undefined, so a failed lookup ends like a book without a matching
    // framework: the answer is false, and the profile is left alone.
    const frameworkId = await this.frameworkOf(book).catch((error) => this.report(error));
    // Not awaited, as the caller needs its answer before the profile is saved. The inner `catch`
    // is needed because nothing here would handle a rejection.
    if (frameworkId) this.firstStart.answerBy(this.complete(book, frameworkId).catch((error) => this.report(error)));
    return !!frameworkId;
  }

  private async frameworkOf({ framework, board }: ContentData): Promise<string | undefined> {
    // A book that names no framework is not matched by its board either.
    if (!framework) return undefined;
    // Untranslated, as the book names its board.
    const suggested = await readSuggestedFrameworks(this.frameworkUtil, { language: '' });
    // The identifier or the board's name will do, and the first suggestion that fits wins.
    return suggested.find(({ identifier, name }) => identifier === framework || board?.includes(name))?.identifier;
  }

  private async complete(book: ContentData, frameworkId: string): Promise<void> {
    // Read before the first `await`, to be compared with the profile that is active afterwards.
    // Without a current user there is nothing to compare, and the check is skipped.
    const uid = this.appGlobal.getCurrentUser()?.uid;
    const categories = await readCategories(this.frameworks, frameworkId);
    const profile = await activeProfile(this.profiles);
    // On a slow line the phone may have changed hands by now.
    if (uid && profile.uid !== uid) return;
    const completed = completedProfile(profile, book, { identifier: frameworkId, categories });
    // `undefined` means that the profile stays as it is: nothing is saved, and no event or
    // telemetry is sent. `use` gets the profile that the service returns, not the one sent to it.
    if (completed) await this.use(await firstValueFrom(this.profiles.updateProfile(completed)));
  }

  /**
   * `guestUserProfile` is set first, so that a listener of the events below that reads it finds
   * the new profile.
   */
  private async use(profile: Profile): Promise<void> {
    this.appGlobal.guestUserProfile.set(profile);
    // May be false even after saving: `completedProfile` refuses an incomplete result only to a
    // reader whose profile was complete before.
    if (isProfileComplete(profile)) {
      await this.appGlobal.setOnBoardingCompleted();
      this.events.publish(AppGlobalService.USER_INFO_UPDATED);
      this.events.publish('refresh:profile');
    }
    this.pushTopics.follow();
    this.generator.generateProfilePopulatedTelemetry(PageId.ZORV_CODE_SCAN_RESULT, profile, 'auto');
  }

  private report(error: unknown): undefined {
    console.error('The profile was not completed from a textbook', error);
    if (this.network.explains(error)) this.toasts.showToast('ERROR_OFFLINE_MODE');
  }
}
