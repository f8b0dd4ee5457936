import { computed, inject, Injectable, signal } from '@angular/core';
import {
  CachedItemRequestSourceFrom,
  type ContentData,
  type EnrolledCourse,
  type FrameworkCategory,
  LearningStatus,
  SearchType,
  type ServerProfile,
  SortOrder,
} from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { ContentFilterConfig } from '@src/app/constants';
import { AUTH_SERVICE, CONTENT_SERVICE, FRAMEWORK_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { Events } from '@src/services/events.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { LocalCourseService } from '@src/services/local-course.service';
import { activeProfile, serverProfile, signedInUserId } from '@src/util/active-profile';
import { readCategories } from '@src/util/framework-categories';
import { newestOnly } from '@src/util/newest-only';
import { firstValueFrom } from 'rxjs';
import { mapTrainingsToCertificates, type TrainingCertificateEntry } from './profile-facts';

const MOST_CONTRIBUTIONS = 100;

/** What the platform knows of the signed-in user. A part that can't be read stays as it was. */
@Injectable()
export class ProfileData {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly localCourses = inject(LocalCourseService);
  private readonly events = inject(Events);
  private readonly beginRead = newestOnly();
  private readonly beginLists = newestOnly();

  readonly profile = signal<Partial<ServerProfile>>({});
  /** Of the user's framework: her record has the names of her terms in one language only. */
  readonly categories = signal<FrameworkCategory[]>([]);
  /** The user belongs to no state: she keeps her name and place herself. */
  readonly isCustodianOrgId = signal(false);
  readonly isDefaultChannelProfile = signal(false);
  readonly mappedTrainingCertificates = computed((): TrainingCertificateEntry[] =>
    this.profile().userId ? mapTrainingsToCertificates(this.appGlobal.getEnrolledCourseList() ?? []) : [],
  );
  readonly contentCreatedByMe = signal<ContentData[]>([]);

  /** Reads everything, and settles when the user's record is there: with false when that couldn't be read. */
  async doRefresh(): Promise<boolean> {
    const isOutdated = this.beginLists();
    try {
      const userId = await this.refreshProfileData();
      if (!userId || isOutdated()) return true;
      void this.localCourses.getEnrolledCourses(true);
      void this.searchContent(userId, isOutdated);
      this.events.publish('refresh:profile');
      return true;
    } catch (error) {
      logFailure('Error while Fetching Data', error);
      return false;
    }
  }

  /** For a return to the tab: a course may have been finished meanwhile. */
  async refreshTrainings(): Promise<void> {
    if (!this.profile().userId) return;
    const known = await this.localCourses.getEnrolledCourses();
    if (known?.some(isJustFinished) || this.localCourses.mayHaveNews())
      await this.localCourses.getEnrolledCourses(true);
  }

  /** After an edit on another screen. Saved categories hold even when only the device's older copy can be read. */
  async takeEdit(framework?: ServerProfile['framework']): Promise<void> {
    if (framework) this.profile.update((profile) => ({ ...profile, framework }));
    await this.refreshProfileData(framework).catch((error) => logFailure('Error while Fetching Data', error));
  }

  /** The next person at this phone must see nothing of the last one. */
  forget(): void {
    this.beginRead();
    this.beginLists();
    this.profile.set({});
    this.isCustodianOrgId.set(false);
    this.contentCreatedByMe.set([]);
  }

  /** Answers the user's id; nothing when nobody is signed in. */
  private async refreshProfileData(framework?: ServerProfile['framework']): Promise<string | undefined> {
    const isOutdated = this.beginRead();
    const userId = await signedInUserId(this.auth);
    if (!userId) return undefined;
    const [read, custodianOrgId, isDefaultChannel] = await Promise.all([
      serverProfile(this.profiles, userId, CachedItemRequestSourceFrom.SERVER),
      this.forms.getCustodianOrgId().catch(() => undefined),
      firstValueFrom(this.profiles.isDefaultChannelProfile()).catch(() => false),
    ]);
    if (isOutdated()) return userId;
    const profile = { ...read, ...(framework && { framework }) };
    this.profile.set(profile);
    void this.readTerms(profile.framework?.id?.[0], isOutdated);
    this.isCustodianOrgId.set(!!custodianOrgId && profile.rootOrg?.rootOrgId === custodianOrgId);
    this.isDefaultChannelProfile.set(isDefaultChannel);
    const local = await activeProfile(this.profiles);
    // After a sign-out meanwhile, the active profile is a guest's.
    if (local.uid === userId) void this.forms.updateLoggedInUser(profile, local);
    return userId;
  }

  private async readTerms(frameworkId: string | undefined, isOutdated: () => boolean): Promise<void> {
    try {
      const categories = await readCategories(this.frameworks, frameworkId);
      if (!isOutdated()) this.categories.set(categories);
    } catch (error) {
      logFailure("The user's categories stay untranslated", error);
    }
  }

  private async searchContent(userId: string, isOutdated: () => boolean): Promise<void> {
    try {
      const search = this.contents.searchContent({
        searchType: SearchType.SEARCH,
        createdBy: [userId],
        limit: MOST_CONTRIBUTIONS,
        contentTypes: await this.forms.getSupportedContentFilterConfig(ContentFilterConfig.NAME_DOWNLOADS),
        sortCriteria: [{ sortAttribute: 'lastUpdatedOn', sortOrder: SortOrder.DESC }],
      });
      const { contentDataList } = await firstValueFrom(search);
      if (!isOutdated()) this.contentCreatedByMe.set(contentDataList);
    } catch (error) {
      logFailure("The user's contributions were not read", error);
    }
  }
}

/** The device counts lessons by itself, but only the platform closes a course and issues its certificate. */
const isJustFinished = ({ completionPercentage, status }: EnrolledCourse) =>
  completionPercentage === 100 && status !== LearningStatus.COMPLETED;
