// No page can be stopped until something is there. But a script can be, by an error, and then run again.
import { WAITING } from './types';

export type Answer = string | boolean | null;

const KEY = 'known when the page begins again';

/** What scripts have waited for. */
export const known = take(KEY, {
  /** Of the learner, to the script that runs. */
  answers: [] as Answer[],
  /** Of the lesson, by their paths. Null for one that it doesn't have. */
  files: {} as Record<string, { type: string; text: string } | null>,
});

/** Stops the script that runs now. */
export function stop(reason: string): never {
  throw Object.assign(new Error(`${reason} Then this script runs again.`), { name: WAITING });
}

// It is no fault of the lesson, and many tell their learners of those.
addEventListener('error', (event) => {
  if ((event.error as Error | null)?.name !== WAITING) return;
  event.preventDefault();
  event.stopImmediatePropagation();
});

/** What a former page has left for this one. */
export function take<Value>(key: string, otherwise: Value): Value {
  const kept = sessionStorage.getItem(key);
  sessionStorage.removeItem(key);
  return kept ? JSON.parse(kept) : otherwise;
}

/**
 * How the script that runs now can run again: its event is repeated, or the page begins again if it still loads. Nothing for
 * what nobody has tapped, such as a timer.
 */
export function repetition(page: Window): (() => void) | undefined {
  const { event } = page;
  const target = event?.target as Partial<HTMLFormElement> | Document | undefined;
  if (event && target && 'closest' in target) {
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.type === 'submit') return () => target.requestSubmit!((event as SubmitEvent).submitter);
    const copy: Event = Reflect.construct(event.constructor, [event.type, event]);
    return () => target.dispatchEvent!(copy);
  }
  const isLoading = page.document.readyState !== 'complete' || (event?.type === 'load' && target === page.document);
  if (!isLoading) return undefined;
  return () => {
    sessionStorage.setItem(KEY, JSON.stringify(known));
    location.reload();
  };
}
