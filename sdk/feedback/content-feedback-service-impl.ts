/*
 * Sends a rating to telemetry and then keeps it in the `feedback` table under the user of the
 * active session. Reading goes by the given criteria alone and doesn't look at the session.
 */
import { defer, firstValueFrom, type Observable } from 'rxjs';
import { SdkContentUtil } from '../content/content-util';
import { put } from '../db/put';
import type { DbService } from '../db/types';
import type { ProfileService } from '../profile/types';
import type { SdkTelemetryService } from '../telemetry/types';
import type {
  ContentFeedback,
  ContentFeedbackFilterCriteria,
  ContentFeedbackRecord,
  ContentFeedbackService,
} from './types';

type FeedbackRow = { identifier: string; rating: string; comments: string; createdAt: number };

export class ContentFeedbackServiceImpl implements ContentFeedbackService {
  constructor(
    private readonly db: DbService,
    private readonly profiles: ProfileService,
    private readonly telemetry: SdkTelemetryService,
  ) {}

  sendFeedback({ contentId, rating, comments, contentVersion }: ContentFeedback): Observable<boolean> {
    return defer(async () => {
      const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
      // Waited for before the table is touched: when telemetry fails, the call fails and the
      // earlier rating stays. When the write fails afterwards, the event has already been
      // recorded.
      await firstValueFrom(
        this.telemetry.feedback({
          env: 'sdk',
          rating,
          comments,
          objId: contentId,
          objType: 'Content',
          objVer: contentVersion,
        }),
      );
      const modelJson = { uid, identifier: contentId, rating, comments, createdAt: Date.now() };
      // The user and the content together name the row to replace, so rating 2 and then 5 leaves
      // one row with 5.
      const known = { selection: 'uid = ? AND identifier = ?', selectionArgs: [uid, contentId] };
      return this.db.transaction((tx) => put(tx, { table: 'feedback', ...known, modelJson }));
    });
  }

  getFeedback({ uid, contentId }: ContentFeedbackFilterCriteria): Observable<ContentFeedbackRecord[]> {
    return defer(async () => {
      const filter = SdkContentUtil.getUidnIdentifierFiler(uid, contentId);
      const rows = await this.db.read<FeedbackRow>({ table: 'feedback', ...filter });
      // The version and the stage aren't stored with the rating, so they come back empty. The
      // rating is typed as text in the row and becomes a number here.
      return rows.map((row) => ({
        contentId: row.identifier,
        rating: Number(row.rating),
        comments: row.comments,
        createdAt: Number(row.createdAt),
        stageId: '',
        contentVersion: '',
      }));
    });
  }
}
