import { firstValueFrom, from, of, timeout } from 'rxjs';

const MOMENT = 1000;

/** What `work` answers, or nothing when that takes longer than `limit` milliseconds, a moment: it then goes on by itself. */
export function soon<T>(work: Promise<T>, limit = MOMENT): Promise<T | undefined> {
  return firstValueFrom(from(work).pipe(timeout({ first: limit, with: () => of(undefined) })));
}
