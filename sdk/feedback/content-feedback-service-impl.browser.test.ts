/*
 * Rates contents as two users who share one database and one telemetry fake, and then reads the
 * ratings back. It shows that a second rating by the same user replaces the first in the table,
 * while telemetry gets both.
 */
import { firstValueFrom, of, throwError } from 'rxjs';
import { beforeAll, expect, it } from 'vitest';
import { openDatabase, profilesOf } from '../content/testing';
import type { DbService } from '../db/types';
import type { SdkTelemetryService } from '../telemetry/types';
import { ContentFeedbackServiceImpl } from './content-feedback-service-impl';
import type { ContentFeedbackFilterCriteria } from './types';

let db: DbService;
beforeAll(async () => {
  db = await openDatabase();
});

const film = { contentId: 'film', comments: '', contentVersion: '7' };

it("keeps each user's latest rating of a content, and records all of them", async () => {
  const events: object[] = [];
  // `push` returns the new length, so this records the event and answers true.
  const telemetry = { feedback: (event: object) => of(events.push(event) > 0) } as Partial<SdkTelemetryService>;
  const serviceOf = (uid: string) =>
    new ContentFeedbackServiceImpl(db, profilesOf(uid), telemetry as SdkTelemetryService);
  const rate = (uid: string, rating: number) => firstValueFrom(serviceOf(uid).sendFeedback({ ...film, rating }));
  const ratings = async (criteria: ContentFeedbackFilterCriteria) =>
    (await firstValueFrom(serviceOf('asha').getFeedback(criteria))).map(({ rating }) => rating);

  expect([await rate('asha', 2), await rate('asha', 5), await rate('ravi', 3)]).toEqual([true, true, true]);
  expect(events).toMatchObject([{ rating: 2, objId: 'film', objVer: '7' }, { rating: 5 }, { rating: 3 }]);
  // Three ratings leave two rows: the 5 of asha has taken the place of her 2.
  expect(await ratings({ contentId: 'film' })).toEqual([5, 3]);
  expect(await ratings({ uid: 'asha' })).toEqual([5]);
  expect(await ratings({ uid: 'asha', contentId: 'song' })).toEqual([]);
  expect(await ratings({})).toEqual([5, 3]);

  telemetry.feedback = () => throwError(() => new Error('full'));
  await expect(rate('asha', 1)).rejects.toThrow('full');
  // Telemetry failed before anything was written, so the 1 wasn't stored and the 5 remains.
  expect(await ratings({ uid: 'asha' })).toEqual([5]);
});
