import { inject, Injectable } from '@angular/core';
import type { UnsentLesson } from '@sdk';
import { parseList } from '@sdk/util/parse-record';
import { PreferenceKey } from '@src/app/constants';
import { AUTH_SERVICE, COURSE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { signedInUserId } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { LoaderService } from '../loader.service';
import { QuestionService } from '../question.service';

/** What a user has done in courses and the platform doesn't know yet. Nobody else who uses the phone can send it. */
@Injectable({ providedIn: 'root' })
export class UnsentProgressService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly courses = inject(COURSE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly loaders = inject(LoaderService);
  private readonly questions = inject(QuestionService);

  /**
   * Sends it before the user signs out. Answers whether to go on: who goes back, or has something left to send, may stay. Of
   * what the platform refuses the user is told once, as staying doesn't help.
   */
  async letGo(): Promise<boolean> {
    const unsent = await this.loaders.untilBack(this.send());
    if (!unsent?.length) return !!unsent;
    const answer = await this.questions.ask({
      heading: 'UNSENT_PROGRESS',
      title: ['UNSENT_PROGRESS_LESSONS', new Set(unsent.map(({ contentId }) => contentId)).size],
      text: unsent.every(isRefused) ? 'REFUSED_PROGRESS_EXPLANATION' : 'UNSENT_PROGRESS_EXPLANATION',
      yes: 'LOGOUT',
      no: 'CANCEL',
    });
    await this.noteAsTold(unsent.filter(isRefused)).catch((error) => console.error(error));
    return !!answer;
  }

  /** Answers what is left and new to the user. */
  private async send(): Promise<UnsentLesson[]> {
    try {
      const userId = await signedInUserId(this.auth);
      if (!userId) return [];
      const unsent = await firstValueFrom(this.courses.sendUnsent(userId));
      const told = await this.told();
      return unsent.filter((lesson) => !isRefused(lesson) || !told.includes(keyOf(lesson)));
    } catch (error) {
      console.error('What waits for the platform could not be read', error);
      return [];
    }
  }

  private async told(): Promise<string[]> {
    return parseList(await firstValueFrom(this.preferences.getString(PreferenceKey.REFUSED_PROGRESS_TOLD))) ?? [];
  }

  private async noteAsTold(lessons: UnsentLesson[]): Promise<void> {
    const told = [...(await this.told()), ...lessons.map(keyOf)];
    await firstValueFrom(this.preferences.putString(PreferenceKey.REFUSED_PROGRESS_TOLD, JSON.stringify(told)));
  }
}

const isRefused = (lesson: UnsentLesson) => lesson.isRefused;
const keyOf = ({ userId, courseId, batchId, contentId }: UnsentLesson) =>
  [userId, courseId, batchId, contentId].join(' ');
