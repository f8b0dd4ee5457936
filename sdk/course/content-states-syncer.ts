import { KeyValueStoreEntry } from '../db/schema';
import type { DbService } from '../db/types';
import type { KeyValueStore } from '../store/types';
import { serialQueue, singleFlight } from '../util/concurrency';
import { groupBy } from '../util/group-by';
import { parseRecord } from '../util/parse-record';
import type { BackOff } from './back-off';
import { type CourseRequests, FAILED } from './course-requests';
import { sendApart } from './send-apart';
import { ProcessingError, type UpdateContentStateRequest as Update } from './types';

const UPDATE_CONTENT_STATE_KEY_PREFIX = 'updateContentState';

const keyOf = ({ userId, courseId, contentId, batchId }: Update) =>
  UPDATE_CONTENT_STATE_KEY_PREFIX + userId + courseId + contentId + batchId;

/** The updates of content states that the server hasn't accepted yet. They are sent one request after the other. */
export class ContentStatesSyncer {
  private readonly inTurn = serialQueue();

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
    private readonly requests: CourseRequests,
    private readonly backOff: BackOff,
  ) {}

  /** The same whatever pause holds: for what the user asks for. */
  sendNow(): Promise<void> {
    this.backOff.endPause();
    return this.sendAll();
  }

  /** Queues an update in the place of an earlier one of its content and batch. */
  async add(update: Update): Promise<void> {
    await this.store.setValue(keyOf(update), JSON.stringify(update));
  }

  /** Tries to deliver one queued update. Never fails: what isn't accepted stays in the queue. */
  send(update: Update): Promise<void> {
    return this.inTurn(async () => {
      // It may have gone with the others, or been replaced, while it waited for its turn.
      if ((await this.store.getValue(keyOf(update))) !== JSON.stringify(update)) return;
      if (await this.offer([update])) throw new ProcessingError();
    }).catch(() => this.backOff.endPause());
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
      refused += await sendApart(request, (portion) => this.offer(portion));
    }
    return refused;
  }

  /** Answers how many the platform hasn't said that it took. These stay. */
  private async offer(updates: Update[]): Promise<number> {
    const verdicts = await this.requests.updateContentStates(updates[0].userId, updates);
    const taken = updates.filter(({ contentId }) => (verdicts[contentId] ?? FAILED) !== FAILED);
    await this.remove(taken);
    return updates.length - taken.length;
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
