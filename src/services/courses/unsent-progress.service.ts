import { inject, Injectable } from '@angular/core';
import type { UnsentLesson } from '@sdk';
import { parseList } from '@sdk/util/parse-record';
import { PreferenceKey } from '@src/app/constants';
import { AUTH_SERVICE, COURSE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { signedInUserId } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { LoaderService } from '../loader.service';
import { NavigationService } from '../navigation.service';
import { QuestionService } from '../question.service';
import { ToastService } from '../toast.service';

/** It comes unasked, while the user looks at something else. */
const NEWS_SHOWN_FOR = 8000;

/** What a user has done in courses and the platform doesn't know yet. Nobody else who uses the phone can send it. */
@Injectable({ providedIn: 'root' })
export class UnsentProgressService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly courses = inject(COURSE_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly loaders = inject(LoaderService);
  private readonly navigation = inject(NavigationService);
  private readonly questions = inject(QuestionService);
  private readonly toasts = inject(ToastService);
  /** The user who was asked, and is about to go. */
  private leaving?: string;

  /**
   * Sends it before the user signs out. Answers whether to go on: who goes back, or has something left to send, may stay. Of
   * what the platform refuses the user is told once, as staying doesn't help.
   */
  async letGo(): Promise<boolean> {
    const userId = await signedInUserId(this.auth);
    const unsent = await this.loaders.untilBack(this.send(userId));
    const mayGo = !!unsent && (!unsent.length || (await this.ask(unsent)));
    this.leaving = mayGo ? userId : undefined;
    return mayGo;
  }

  /**
   * Call it right before a session ends, whatever ends it. Who wasn't asked, as somebody else has the phone or she may not stay,
   * is told what could not be sent. Never rejects.
   */
  async sendLast(userId: string): Promise<void> {
    const wasAsked = this.leaving === userId;
    this.leaving = undefined;
    const unsent = wasAsked ? [] : await this.send(userId);
    if (!unsent.length) return;
    const text = unsent.every(isRefused) ? 'REFUSED_PROGRESS_EXPLANATION' : 'UNSENT_PROGRESS_STAYS';
    const look = { duration: NEWS_SHOWN_FOR, position: 'top' } as const;
    // At a start, there is no screen yet.
    void this.navigation.settled().then(() => this.toasts.showToast(text, look));
    await this.noteAsTold(unsent);
  }

  private async ask(unsent: UnsentLesson[]): Promise<boolean> {
    const answer = await this.questions.ask({
      heading: 'UNSENT_PROGRESS',
      title: ['UNSENT_PROGRESS_LESSONS', new Set(unsent.map(({ contentId }) => contentId)).size],
      text: unsent.every(isRefused) ? 'REFUSED_PROGRESS_EXPLANATION' : 'UNSENT_PROGRESS_EXPLANATION',
      yes: 'LOGOUT',
      no: 'CANCEL',
    });
    await this.noteAsTold(unsent);
    return !!answer;
  }

  /** Answers what is left and new to the user. */
  private async send(userId?: string): Promise<UnsentLesson[]> {
    if (!userId) return [];
    try {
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

  private async noteAsTold(unsent: UnsentLesson[]): Promise<void> {
    try {
      const told = [...(await this.told()), ...unsent.filter(isRefused).map(keyOf)];
      await firstValueFrom(this.preferences.putString(PreferenceKey.REFUSED_PROGRESS_TOLD, JSON.stringify(told)));
    } catch (error) {
      console.error('The user may be told again what was refused', error);
    }
  }
}

const isRefused = (lesson: UnsentLesson) => lesson.isRefused;
const keyOf = ({ userId, courseId, batchId, contentId }: UnsentLesson) =>
  [userId, courseId, batchId, contentId].join(' ');
