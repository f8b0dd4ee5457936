import { inject, Injectable } from '@angular/core';
import { AUTH_SERVICE, COURSE_SERVICE } from '@src/config/sdk-tokens';
import { signedInUserId } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { LoaderService } from '../loader.service';
import { QuestionService } from '../question.service';

/** What a user has done in courses and the platform doesn't know yet. Nobody else who uses the phone can send it. */
@Injectable({ providedIn: 'root' })
export class UnsentProgressService {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly courses = inject(COURSE_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly questions = inject(QuestionService);

  /** Sends it before the user signs out. Answers whether to go on: who goes back, or has something left to send, may stay. */
  async letGo(): Promise<boolean> {
    const unsent = await this.loaders.untilBack(this.send());
    if (!unsent) return unsent === 0;
    const answer = await this.questions.ask({
      heading: 'UNSENT_PROGRESS',
      title: ['UNSENT_PROGRESS_LESSONS', unsent],
      text: 'UNSENT_PROGRESS_EXPLANATION',
      yes: 'LOGOUT',
      no: 'CANCEL',
    });
    return !!answer;
  }

  /** Answers in how many lessons something is left. */
  private async send(): Promise<number> {
    try {
      const userId = await signedInUserId(this.auth);
      return userId ? await firstValueFrom(this.courses.sendUnsent(userId)) : 0;
    } catch (error) {
      console.error('What waits for the platform could not be read', error);
      return 0;
    }
  }
}
