import { inject, Injectable } from '@angular/core';
import type { CategoryTerm, Profile, ServerProfile } from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { FRAMEWORK_UTIL_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { readTerms } from '@src/util/framework-categories';
import { firstValueFrom } from 'rxjs';
import { Events } from './events.service';

/** `status` says whether the user has a medium and a grade now; without them, the screens ask for them. */
export interface ProfileUpdate {
  status: boolean;
  profile?: Profile;
}

type Term = Pick<CategoryTerm, 'code' | 'name'>;

/** Brings a signed-in user's categories from the platform, which knows them by name, into the local profile, which needs codes. */
@Injectable({ providedIn: 'root' })
export class LoggedInProfileService {
  private readonly frameworkUtil = inject(FRAMEWORK_UTIL_SERVICE);
  private readonly profileService = inject(PROFILE_SERVICE);
  private readonly events = inject(Events);

  /** Never fails. What can't be looked up stays as it was stored. */
  async update({ framework }: ServerProfile, stored: Profile): Promise<ProfileUpdate> {
    const frameworkId = framework?.id?.[0];
    if (!frameworkId) return { status: false };
    const [board, medium, grade, subject] = await Promise.all([
      this.findTerms(frameworkId, 'board', framework.board),
      this.findTerms(frameworkId, 'medium', framework.medium),
      this.findTerms(frameworkId, 'gradeLevel', framework.gradeLevel),
      this.findTerms(frameworkId, 'subject', framework.subject),
    ]);
    return this.updateProfileInfo({
      uid: stored.uid,
      handle: stored.uid,
      profileType: stored.profileType,
      source: stored.source,
      createdAt: stored.createdAt,
      syllabus: [frameworkId],
      board: board ? codes(board).slice(0, 1) : stored.board,
      medium: medium ? codes(medium) : stored.medium,
      grade: grade ? codes(grade) : stored.grade,
      gradeValue: grade ? Object.fromEntries(grade.map(({ code, name }) => [code, name])) : stored.gradeValue,
      subject: subject ? codes(subject) : stored.subject,
    });
  }

  /** Leaves out names that the framework doesn't know; answers nothing when it can't be asked. */
  private async findTerms(frameworkId: string, category: string, names: string[] = []): Promise<Term[] | undefined> {
    if (!names.length) return [];
    try {
      // The names as the framework has them: `namesOf` adds the translations.
      const request = { frameworkId, currentCategoryCode: category, language: '' };
      const terms = await readTerms(this.frameworkUtil, request);
      return names.flatMap((name) => {
        const term = terms.find((candidate) => namesOf(candidate).includes(name));
        return term ? { code: term.code, name } : [];
      });
    } catch (error) {
      logFailure(`The ${category} of the signed-in user was not found`, error);
      return undefined;
    }
  }

  private async updateProfileInfo(profile: Profile): Promise<ProfileUpdate> {
    try {
      const updated = await firstValueFrom(this.profileService.updateProfile(profile));
      this.events.publish('refresh:loggedInProfile');
      return updated.grade?.length && updated.medium?.length ? { status: true } : { status: false, profile: updated };
    } catch (error) {
      console.error("The signed-in user's profile was not updated", error);
      return { status: false };
    }
  }
}

const codes = (terms: Term[]): string[] => terms.map(({ code }) => code);

/** The platform keeps the name that the user saw when choosing, whatever the language was. */
function namesOf({ name, translations }: CategoryTerm): unknown[] {
  try {
    return [name, ...Object.values(JSON.parse(translations || '{}'))];
  } catch {
    return [name];
  }
}
