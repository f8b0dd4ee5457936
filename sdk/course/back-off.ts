import { firstValueFrom } from 'rxjs';
import { NetworkError } from '../api/types';
import type { AuthService } from '../auth/types';

const FIRST_PAUSE = 60_000;
const LONGEST_PAUSE = 6 * 60 * 60_000;

interface Refusal {
  /** Who was signed in. What was refused to one user may well be taken from its owner. */
  sender: string;
  at: number;
  pause: number;
}

/** Spaces out the attempts to deliver a user's data that the server refuses. A missing connection is no refusal. */
export class BackOff {
  private readonly refusals = new Map<string, Refusal>();

  constructor(private readonly auth: AuthService) {}

  /** Runs `send` when somebody is signed in and no pause holds. It answers whether all was taken, or fails. Never fails. */
  async attempt(owner: string, send: () => Promise<boolean>): Promise<void> {
    const sender = (await firstValueFrom(this.auth.getSession()).catch(() => undefined))?.userToken;
    if (!sender) return;
    const last = this.refusals.get(owner);
    const pause = last?.sender === sender ? last.pause : 0;
    // The clock may have been set back.
    if (last && Math.abs(Date.now() - last.at) < pause) return;
    try {
      if (await send()) return this.forget(owner);
    } catch (error) {
      if (error instanceof NetworkError) return;
    }
    this.refusals.set(owner, { sender, at: Date.now(), pause: Math.min(2 * pause || FIRST_PAUSE, LONGEST_PAUSE) });
  }

  /** Ends the pause: new data doesn't wait because of what was refused before. */
  forget(owner: string): void {
    this.refusals.delete(owner);
  }
}
