import { put } from '../db/put';
import { KeyValueStoreEntry, LearnerAssessmentsEntry, LearnerSummaryEntry } from '../db/schema';
import type { DbStatements, Row } from '../db/types';
import { parseRecord } from '../util/parse-record';
import { deleteLike, insertRows } from './archive-rows';

const ANSWERS = { table: LearnerAssessmentsEntry, time: 'timestamp', keys: ['uid', 'content_id', 'h_data', 'qid'] };
const PLAYS = { table: LearnerSummaryEntry, time: 'last_updated_on', keys: ['uid', 'content_id', 'h_data'] };
const KINDS = [ANSWERS, PLAYS];

/** What a learner has done in a lesson at her latest play there. */
interface Result {
  uid: string;
  contentId: string;
  /** When the play ended, by the clock of the phone on which it was. */
  time: number;
  isAnswered: boolean;
}

/** What is known of a result whose time was corrected. */
interface Correction {
  /** All times under which it has been here: the same result may come again, also by way of other phones. */
  seen: number[];
  /** When the result before it was played: it is newer than that, and more isn't known. */
  since: number;
}
const CORRECTION = 'corrected_time-';

/** Whether the learner is just answering the questions of the lesson. */
export type IsBeingAnswered = (uid: string, contentId: string) => boolean;

/**
 * Takes in the results of an archive that are newer than those here, each as a whole: the other may have questions that it
 * lacks. A time that is still to come was given by a clock that is ahead, and becomes the present one. Answers how many were
 * taken, and the users whose former ones are gone.
 */
export async function takeInResults(tx: DbStatements, sent: [Row[], Row[]], isBeingAnswered: IsBeingAnswered) {
  const now = Date.now();
  const readTimes = ({ table, time }: (typeof KINDS)[number]) =>
    tx.read({ table: table.TABLE_NAME, columns: ['uid', 'content_id', time] });
  const known = resultsOf(await Promise.all(KINDS.map(readTimes)));
  const corrections = await readCorrections(tx);
  const taken = new Map(
    [...resultsOf(sent)].filter(
      ([id, result]) =>
        !isBeingAnswered(result.uid, result.contentId) && isNewer(result, known.get(id), corrections.get(id), now),
    ),
  );

  await replaceResults(tx, sent, taken, now);
  for (const [id, { time }] of taken) {
    if (time <= now) continue;
    const earlier = corrections.get(id);
    const seen = [...(earlier?.seen ?? []), time, now];
    await storeCorrection(tx, id, { seen, since: playedSince(known.get(id), earlier, now) });
  }
  const replaced = new Set([...taken].filter(([id]) => known.has(id)).map(([, { uid }]) => uid));
  return { count: taken.size, replaced };
}

async function replaceResults(tx: DbStatements, sent: [Row[], Row[]], taken: Map<string, Result>, now: number) {
  const whole = [...taken.values()].filter(({ time }) => time).map(({ uid, contentId }) => [uid, contentId]);
  for (const [i, { table, time, keys }] of KINDS.entries()) {
    await tx.executeMany(`DELETE FROM ${table.TABLE_NAME} WHERE uid IS ? AND content_id IS ?`, whole);
    const rows = sent[i].flatMap((row) => {
      const result = taken.get(idOf(row));
      if (!result) return [];
      const lead = Math.max(0, result.time - now);
      return [row[time] ? { ...row, [time]: Number(row[time]) - lead } : row];
    });
    // Without a time, nobody knows which answers belong to one play: then each takes the place of its like.
    const timeless = rows.filter((row) => !taken.get(idOf(row))!.time);
    await deleteLike(tx, table, keys, timeless);
    await insertRows(tx, table, rows);
  }
}

function isNewer(sent: Result, known: Result | undefined, correction: Correction | undefined, now: number): boolean {
  if (!known) return true;
  // A play without an answer outdates no answers.
  if (sent.isAnswered !== known.isAnswered) return sent.isAnswered;
  if (!sent.time && !known.time) return true;
  if (sent.time === known.time || correction?.seen.includes(sent.time)) return false;
  return sent.time > (sent.time > now ? ownTime(known, correction) : playedSince(known, correction, now));
}

/** By the clock of the phone on which it was played: where this one is behind, those of the others agree. */
const ownTime = ({ time }: Result, correction?: Correction): number =>
  (time === correction?.seen.at(-1) && correction.seen.at(-2)) || time;

/** The time after which a result must have been played to be newer than this one. One that is still to come says nothing. */
function playedSince(known: Result | undefined, correction: Correction | undefined, now: number): number {
  if (!known || known.time > now) return 0;
  return correction && known.time === correction.seen.at(-1) ? correction.since : known.time;
}

function resultsOf(rows: Row[][]): Map<string, Result> {
  const results = new Map<string, Result>();
  for (const [i, { time }] of KINDS.entries()) {
    for (const row of rows[i]) {
      const id = idOf(row);
      const { uid, content_id } = row as { uid: string; content_id: string };
      const result = results.get(id) ?? { uid, contentId: content_id, time: 0, isAnswered: !i };
      results.set(id, { ...result, time: Math.max(result.time, Number(row[time]) || 0) });
    }
  }
  return results;
}

const idOf = ({ uid, content_id }: Row) => JSON.stringify([uid, content_id]);

async function readCorrections(tx: DbStatements): Promise<Map<string, Correction>> {
  const rows = await tx.read<{ key: string; value: string }>({
    table: KeyValueStoreEntry.TABLE_NAME,
    selection: 'key GLOB ?',
    selectionArgs: [`${CORRECTION}*`],
  });
  return new Map(
    rows.flatMap(({ key, value }) => {
      const correction = parseRecord<Correction>(value);
      return correction ? [[key.slice(CORRECTION.length), correction] as const] : [];
    }),
  );
}

async function storeCorrection(tx: DbStatements, id: string, correction: Correction): Promise<void> {
  const key = CORRECTION + id;
  const modelJson = { key, value: JSON.stringify(correction) };
  await put(tx, { table: KeyValueStoreEntry.TABLE_NAME, selection: 'key = ?', selectionArgs: [key], modelJson });
}
