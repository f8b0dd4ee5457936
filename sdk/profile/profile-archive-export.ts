/*
 * Copies chosen users, their results and memberships, groups and shareable documents out of the
 * device's database into a new one. Rows are read from the device and written to the file within
 * one transaction; a `true` after the SQL, or `useExternalDb`, sends a statement to the file
 * instead of the device. The file grows as a draft in the cache and moves to the destination once
 * it is complete. Exports take turns, because they share the draft's path.
 */
import { files, withReserve } from '@platform/files';
import {
  GroupEntry,
  GroupProfileEntry,
  KeyValueStoreEntry,
  LearnerAssessmentsEntry,
  LearnerSummaryEntry,
  MetaDataEntry,
  ProfileEntry,
  type SchemaEntry,
  UserEntry,
} from '../db/schema';
import type { DbService, DbStatements, Row } from '../db/types';
import type { DeviceInfo } from '../device/types';
import { LESSON_NAME, SummarizerQueries } from '../summarizer/summarizer-queries';
import { type SdkTelemetryService, ShareDirection, ShareItemType } from '../telemetry/types';
import { serialQueue } from '../util/concurrency';
import { toArchiveStamp } from '../util/dates';
import { reportArchives } from '../util/report-archives';
import { generateUniqueId } from '../util/unique-id';
import type { ProfileExportRequest, ProfileExportResponse } from './types';

/** Copies of the platform's public documents in the key-value store. */
const DOCUMENTS = ['channel_details_key-', 'framework_details_key-', 'form-'];
/** What the key-value store shares with other devices. */
export const SHARED_KEYS = [...DOCUMENTS, LESSON_NAME];

/**
 * Takes a whole list as one parameter: with '["a","b"]' bound to the `?` it gives the rows a and
 * b, so the SQL stays the same however many ids there are.
 */
const CHOSEN = '(SELECT value FROM json_each(?))';

/** Writes the file by which users and groups move to another device: a database like the device's own with their rows alone. */
export class ProfileArchiveExport {
  private readonly inTurn = serialQueue();

  constructor(
    private readonly db: DbService,
    private readonly deviceInfo: DeviceInfo,
    private readonly telemetry: () => SdkTelemetryService,
  ) {}

  run(request: ProfileExportRequest): Promise<ProfileExportResponse> {
    return this.inTurn(async () => {
      const exportedFilePath = await withReserve(() => this.write(request));
      await reportArchives(this.db, this.telemetry(), ShareDirection.OUT, ShareItemType.PROFILE);
      return { exportedFilePath };
    });
  }

  private async write(request: ProfileExportRequest): Promise<string> {
    // Files in the destination may be shared, so only a whole one gets there.
    const draft = `${files.externalCacheDirectory}profiles.vkpr`;
    try {
      // SQLite takes an empty file for an empty database, so the tables can be created in it right
      // away.
      await files.write(draft, '');
      await this.db.open(draft, () => this.fill(request));
      const folder = await files.getDirectory(request.destinationFolder, 'Profile', { create: true });
      return (await files.move(draft, folder.nativeURL, `profiles_${toArchiveStamp()}.vkpr`)).nativeURL;
    } catch (error) {
      // A failure to clean up must not hide the error that ended the export.
      await files.remove(draft).catch(() => undefined);
      throw error;
    }
  }

  private fill({ userIds, groupIds = [] }: ProfileExportRequest): Promise<void> {
    const users = JSON.stringify(userIds);
    // Goes through `profiles`, so an id without a profile here selects nothing, not even results
    // stored under it.
    const ofUsers = `uid IN (SELECT uid FROM profiles WHERE uid IN ${CHOSEN})`;
    const groups = groupIds.length ? [JSON.stringify(groupIds)] : [];
    // Without group ids this holds for each group of the device; the memberships are still limited
    // to the chosen users.
    const ofGroups = `gid IN (SELECT gid FROM groups${groupIds.length ? ` WHERE gid IN ${CHOSEN}` : ''})`;
    // GLOB rather than LIKE, for which the underscores in these keys would match any character.
    const isDocument = DOCUMENTS.map(() => 'key GLOB ?').join(' OR ');
    return this.db.transaction(async (tx) => {
      for (const table of [ProfileEntry, UserEntry, LearnerAssessmentsEntry, LearnerSummaryEntry]) {
        await copyRows(tx, table, ofUsers, users);
      }
      await copyRows(tx, GroupEntry, ofGroups, ...groups);
      // The arguments follow the order of the `?` in the condition: users first, then groups, if
      // there are any.
      await copyRows(tx, GroupProfileEntry, `${ofUsers} AND ${ofGroups}`, users, ...groups);
      await copyRows(tx, KeyValueStoreEntry, isDocument, ...DOCUMENTS.map((key) => `${key}*`));
      // Must follow the copy of the key-value store, which creates the table that the names go
      // into.
      await nameLessons(tx, users);
      // Comes last because it measures the file, which has to contain the copied rows by then.
      await this.describe(tx, userIds.length + groupIds.length);
    });
  }

  private async describe(tx: DbStatements, count: number): Promise<void> {
    await tx.execute(MetaDataEntry.getCreateEntry(), true);
    const note = (key: string, value: unknown) =>
      tx.insert({ table: MetaDataEntry.TABLE_NAME, modelJson: { key, value: String(value) }, useExternalDb: true });
    await note('version', 20);
    await note('types', JSON.stringify(['userprofile']));
    await note('did', this.deviceInfo.getDeviceID());
    await note('export_id', generateUniqueId());
    await note('profiles_count', count);
    const [{ size }] = await tx.execute(
      'SELECT page_count * page_size AS size FROM pragma_page_count, pragma_page_size',
      true,
    );
    await note('FILE_SIZE', size);
  }
}

async function copyRows(tx: DbStatements, table: SchemaEntry, selection: string, ...selectionArgs: string[]) {
  // The file numbers its rows itself; reading them in the order of the old numbers keeps their
  // sequence.
  const columns = table.COLUMNS.filter((column) => column !== table._ID);
  const rows = await tx.read({ table: table.TABLE_NAME, columns, selection, selectionArgs, orderBy: table._ID });
  await tx.execute(table.getCreateEntry(), true);
  await addRows(tx, table, columns, rows);
}

async function addRows(tx: DbStatements, table: SchemaEntry, columns: string[], rows: Row[]): Promise<void> {
  // Column names can stand in the SQL because they come from the schema. `->>` turns each JSON
  // member into a plain SQL value, and a null into NULL.
  const values = columns.map((column) => `value ->> '${column}'`);
  const sql = `INSERT INTO ${table.TABLE_NAME} (${columns.join()}) SELECT ${values.join()} FROM json_each(?)`;
  await tx.execute(sql, true, [JSON.stringify(rows)]);
}

/** Whoever takes over a class need not have its lessons, and their ids say nothing in a report. */
async function nameLessons(tx: DbStatements, users: string): Promise<void> {
  const answered = `SELECT DISTINCT content_id FROM learner_assessments WHERE uid IN ${CHOSEN}`;
  const lessons = await tx.execute(answered, false, [users]);
  // Just the lessons that the chosen users answered are looked up, so those of others on this
  // device stay unnamed.
  const { sql, args } = SummarizerQueries.getContentNamesQuery(lessons.map((row) => String(row['content_id'])));
  const names = (await tx.execute(sql, false, args)).map(({ identifier, name, total_score: totalScore }) => ({
    key: `${LESSON_NAME}${identifier}`,
    value: JSON.stringify({ name, totalScore }),
  }));
  await addRows(tx, KeyValueStoreEntry, ['key', 'value'], names);
}
