import { firstValueFrom } from 'rxjs';
import { pauseAfter } from '../api/refused-for-good';
import type { AuthService } from '../auth/types';
import { hasPassed } from '../util/dates';
import { logFailure } from '../util/log-failure';

const MINUTE = 60_000;
const LONGEST_REFUSAL = 6 * 60 * MINUTE;

interface Pause {
  since: number;
  length: number;
  /** How long the last pause after a refusal was. */
  refusal?: number;
}

/**
 * Spaces out the attempts to deliver a user's data: those after a refusal more and more, those to a busy server by some
 * minutes. A missing connection is neither.
 */
export class BackOff {
  private readonly pauses = new Map<string, Pause>();

  constructor(private readonly auth: AuthService) {}

  /**
   * Runs `send` for the user who is signed in, unless a pause holds: what others left behind waits for its owner.
   * It answers how many were refused, and fails when the server is busy. Never fails.
   */
  async attempt(send: (userId: string) => Promise<number>): Promise<void> {
    const userId = await this.signedIn();
    if (!userId) return;
    const last = this.pauses.get(userId);
    if (last && !hasPassed(last.length, last.since)) return;
    const pause = (length: number, refusal = last?.refusal) =>
      this.pauses.set(userId, { since: Date.now(), length, refusal });
    try {
      if (!(await send(userId))) return void this.pauses.delete(userId);
      const refusal = Math.min(2 * (last?.refusal ?? 0) || MINUTE, LONGEST_REFUSAL);
      pause(refusal, refusal);
    } catch (error) {
      if ((await this.signedIn()) !== userId) return;
      logFailure('What was done in courses could not be delivered', error, 'warn');
      pause(pauseAfter(error));
    }
  }

  /** What is new, or what the user asks for, doesn't wait because of what was before. */
  endPause(): void {
    for (const pause of this.pauses.values()) pause.length = 0;
  }

  private async signedIn(): Promise<string | undefined> {
    return (await firstValueFrom(this.auth.getSession()).catch(() => undefined))?.userToken;
  }
}
