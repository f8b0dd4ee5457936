import { firstValueFrom } from 'rxjs';
import { isRefusedForGood } from '../api/refused-for-good';
import { NetworkError } from '../api/types';
import type { AuthService } from '../auth/types';
import { hasPassed } from '../util/dates';

const FIRST_PAUSE = 60_000;
const LONGEST_PAUSE = 6 * 60 * 60_000;

/** Spaces out the attempts to deliver a user's data that the server refuses. A missing connection is no refusal. */
export class BackOff {
  private readonly refusals = new Map<string, { at: number; pause: number }>();

  constructor(private readonly auth: AuthService) {}

  /**
   * Runs `send` for the user who is signed in, unless a pause holds: what others left behind waits for its owner.
   * It answers whether all was taken, or fails. Never fails.
   */
  async attempt(send: (userId: string) => Promise<boolean>): Promise<void> {
    const userId = await this.signedIn();
    if (!userId) return;
    const last = this.refusals.get(userId);
    if (last && !hasPassed(last.pause, last.at)) return;
    try {
      if (await send(userId)) return this.forget(userId);
    } catch (error) {
      const hadNoReply = error instanceof NetworkError && !isRefusedForGood(error);
      if (hadNoReply || (await this.signedIn()) !== userId) return;
      console.warn('What was done in courses could not be delivered', error);
    }
    const pause = Math.min(2 * (last?.pause ?? 0) || FIRST_PAUSE, LONGEST_PAUSE);
    this.refusals.set(userId, { at: Date.now(), pause });
  }

  /** Ends the pause: new data doesn't wait because of what was refused before. */
  forget(userId: string): void {
    this.refusals.delete(userId);
  }

  private async signedIn(): Promise<string | undefined> {
    return (await firstValueFrom(this.auth.getSession()).catch(() => undefined))?.userToken;
  }
}
