import { firstValueFrom, from, of, timeout } from 'rxjs';

const MOMENT = 1000;

/** What `work` answers, or nothing when that takes longer than a moment: it then goes on by itself. */
export function soon<T>(work: Promise<T>): Promise<T | undefined> {
  return firstValueFrom(from(work).pipe(timeout({ first: MOMENT, with: () => of(undefined) })));
}
