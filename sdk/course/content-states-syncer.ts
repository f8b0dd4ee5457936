import { KeyValueStoreEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { KeyValueStore } from '../store/types';
import { serialQueue, singleFlight } from '../util/concurrency';
import { groupBy } from '../util/group-by';
import { parseRecord } from '../util/parse-record';
import type { BackOff } from './back-off';
import type { CourseCache } from './course-cache';
import { type CourseRequests, FAILED } from './course-requests';
import { sendApart } from './send-apart';
import type { UpdateContentStateRequest } from './types';

const UPDATE_CONTENT_STATE_KEY_PREFIX = 'updateContentState';

/** One that the platform has refused stays: it may be taken when an organiser opens the batch again. */
export type Update = UpdateContentStateRequest & { isRefused?: boolean };

const keyOf = ({ userId, courseId, contentId, batchId }: Update) =>
  UPDATE_CONTENT_STATE_KEY_PREFIX + userId + courseId + contentId + batchId;

/** The updates of content states that the server hasn't accepted yet. They are sent one request after the other. */
export class ContentStatesSyncer {
  private readonly inTurn = serialQueue();
  /** Not with the requests, which can take long. */
  private readonly addInTurn = serialQueue();

  /** Sends what is waiting for the user who is signed in. Fails only when the queue can't be read. */
  readonly sendAll = singleFlight(() =>
    this.inTurn(async () => {
      const waiting = await this.waiting();
      await this.backOff.attempt((userId) => this.sendOf(waiting.filter((update) => update.userId === userId)));
    }),
  );

  constructor(
    private readonly db: DbService,
    private readonly store: KeyValueStore,
    private readonly cache: CourseCache,
    private readonly requests: CourseRequests,
    private readonly backOff: BackOff,
    /** Has the screens that show a course read it again. */
    private readonly tellOfNews: (courseId: string) => void,
  ) {}

  /** The same whatever pause holds: for what the user asks for. */
  sendNow(): Promise<void> {
    this.backOff.endPause();
    return this.sendAll();
  }

  /** Queues an update in the place of an earlier one of its content and batch, unless that one was further. */
  add(update: Update): Promise<void> {
    return this.addInTurn(async () => {
      const queued = await this.queued(update);
      if ((queued?.status ?? 0) > (update.status ?? 0)) return;
      await this.store.setValue(keyOf(update), JSON.stringify(update));
    });
  }

  /** Tries to deliver one queued update. Answers whether it still waits, as what isn't accepted does. Never fails. */
  async send(update: Update): Promise<boolean> {
    const isWaiting = await this.inTurn(async () => {
      const queued = await this.queued(update);
      // It may have gone with the others, or been replaced, while it waited for its turn.
      if (!queued || queued.status !== update.status) return false;
      return queued.isRefused || (await this.offer([queued])).length > 0;
    }).catch(() => true);
    if (isWaiting) this.backOff.endPause();
    return isWaiting;
  }

  /** The queued updates of all users, oldest first. */
  async waiting(): Promise<Update[]> {
    const rows = await this.db.read({
      table: KeyValueStoreEntry.TABLE_NAME,
      columns: ['value'],
      // By the begin of the key: the rest of other keys can come from a stranger's archive.
      selection: 'key GLOB ?',
      selectionArgs: [`${UPDATE_CONTENT_STATE_KEY_PREFIX}*`],
      orderBy: '_id',
    });
    return rows.map(({ value }) => parseRecord<Update>(value)).filter((update): update is Update => !!update?.userId);
  }

  private async sendOf(updates: Update[]): Promise<number> {
    let refused = 0;
    for (const request of withEachContentOnce(updates)) {
      const left = await this.offer(request);
      const taken = request.filter((update) => !left.includes(update));
      for (const courseId of new Set(taken.map((update) => update.courseId))) this.tellOfNews(courseId);
      refused += left.length;
    }
    return refused;
  }

  /** Answers those that the platform hasn't said that it took. They stay. */
  private async offer(updates: Update[]): Promise<Update[]> {
    const refused = await sendApart(updates, async (portion) => {
      const verdicts = await this.requests.updateContentStates(portion[0].userId, portion);
      const isTaken = ({ contentId }: Update) => (verdicts[contentId] ?? FAILED) !== FAILED;
      const taken = portion.filter(isTaken);
      await this.cache.noteTaken(taken);
      await this.remove(taken);
      return portion.filter((update) => !isTaken(update));
    });
    for (const update of refused) if (!update.isRefused) await this.noteRefusal(update);
    return refused;
  }

  private async noteRefusal(update: Update): Promise<void> {
    await this.db.executeMany(`UPDATE ${KeyValueStoreEntry.TABLE_NAME} SET value = ? WHERE key = ? AND value = ?`, [
      [JSON.stringify({ ...update, isRefused: true }), keyOf(update), JSON.stringify(update)],
    ]);
  }

  private async queued(update: Update): Promise<Update | undefined> {
    return parseRecord<Update>(await this.store.getValue(keyOf(update)));
  }

  /** A newer update that has taken the key meanwhile stays. */
  private remove(updates: Update[]): Promise<void> {
    return this.db.executeMany(
      `DELETE FROM ${KeyValueStoreEntry.TABLE_NAME} WHERE key = ? AND value = ?`,
      updates.map((update) => [keyOf(update), JSON.stringify(update)]),
    );
  }
}

/** One request as a rule. A lesson that was done in two batches needs two: the server's verdicts name nothing but contents. */
function withEachContentOnce(updates: Update[]): Iterable<Update[]> {
  const times = new Map<string, number>();
  return groupBy(updates, ({ contentId }) => {
    const time = times.get(contentId) ?? 0;
    times.set(contentId, time + 1);
    return String(time);
  }).values();
}
