import { lessonStageId } from '../../core/state';
import { numberOf } from '../document/attributes';
import { MOST_AT_ONCE } from '../burst';
import { Ticker } from '../scene';

/** Holds what waits for a delay, and drops it when its stage goes. */
class Timers {
  /** The stage id of each timer. */
  private readonly waiting = new Map<ReturnType<typeof setTimeout>, string>();

  /** Hands the action on without its delay, if the same stage is still shown by then. */
  start<Delayed extends { delay?: unknown; command?: string; type?: string }>(
    action: Delayed,
    handle: (action: Delayed) => void,
  ): void {
    // Steps that each set off two more would fill the memory.
    if (this.waiting.size === MOST_AT_ONCE) return console.warn('Too many actions of the lesson wait');
    const delay = numberOf(action.delay, 0);
    const stageId = lessonStageId();
    const end = () => {
      if (this.waiting.delete(timer) && stageId === lessonStageId()) handle({ ...action, delay: undefined });
    };
    const timer = setTimeout(() => Ticker.unlessHeld(end), delay);
    this.waiting.set(timer, stageId);
    console.info(`action: ${action.command ?? action.type} delayed by ${delay}ms.`);
  }

  stopAll(stageId: string): void {
    for (const [timer, owner] of this.waiting) {
      if (owner !== stageId) continue;
      clearTimeout(timer);
      this.waiting.delete(timer);
    }
  }

  destroy(): void {
    for (const timer of this.waiting.keys()) clearTimeout(timer);
    this.waiting.clear();
  }
}

export const TimerManager = new Timers();
