import { files, withReserve } from '@platform/files';
import {
  GroupEntry,
  GroupProfileEntry,
  KeyValueStoreEntry,
  LearnerAssessmentsEntry,
  LearnerSummaryEntry,
  MetaDataEntry,
  ProfileEntry,
  UserEntry,
} from '../db/schema';
import type { DbService, Row, SqlValue } from '../db/types';
import type { DeviceInfo } from '../device/types';
import { LESSON_NAME, SummarizerQueries } from '../summarizer/summarizer-queries';
import { type SdkTelemetryService, ShareDirection, ShareItemType } from '../telemetry/types';
import { serialQueue } from '../util/concurrency';
import { toArchiveStamp } from '../util/dates';
import { reportArchives } from '../util/report-archives';
import { generateUniqueId } from '../util/unique-id';
import type { ProfileExportRequest, ProfileExportResponse } from './types';

const TABLES = [
  MetaDataEntry,
  UserEntry,
  ProfileEntry,
  LearnerAssessmentsEntry,
  LearnerSummaryEntry,
  GroupEntry,
  GroupProfileEntry,
  KeyValueStoreEntry,
].map((table) => table.TABLE_NAME);

/** Copies of the platform's public documents in the key-value store. */
const DOCUMENTS = ['channel_details_key-', 'framework_details_key-', 'form-'];
/** What the key-value store shares with other devices. */
export const SHARED_KEYS = [...DOCUMENTS, LESSON_NAME];

const CHOSEN = '(SELECT value FROM json_each(?))';

/** Writes the file by which users and groups move to another device: a copy of the database with their rows alone. */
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
    // Files in the destination may be shared, so nothing gets there before all other rows are gone from it.
    const draft = `${files.externalCacheDirectory}profiles.vkpr`;
    try {
      await this.db.copyDatabase(draft);
      await this.db.open(draft, async () => {
        await this.reduce(request);
        await this.describe(request);
      });
      const folder = await files.getDirectory(request.destinationFolder, 'Profile', { create: true });
      return (await files.move(draft, folder.nativeURL, `profiles_${toArchiveStamp()}.vkpr`)).nativeURL;
    } catch (error) {
      await files.remove(draft).catch(() => undefined);
      throw error;
    }
  }

  private async reduce({ userIds, groupIds = [] }: ProfileExportRequest): Promise<void> {
    const tables = await this.execute(
      `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT IN ${CHOSEN}`,
      JSON.stringify(TABLES),
    );
    for (const { name } of tables) await this.execute(`DROP TABLE ${name}`);

    const users = JSON.stringify(userIds);
    for (const table of ['profiles', 'learner_assessments', 'learner_content_summary']) {
      await this.execute(`DELETE FROM ${table} WHERE uid NOT IN ${CHOSEN}`, users);
    }
    await this.execute('DELETE FROM users WHERE uid NOT IN (SELECT uid FROM profiles)');
    if (groupIds.length) await this.execute(`DELETE FROM groups WHERE gid NOT IN ${CHOSEN}`, JSON.stringify(groupIds));
    await this.execute(
      'DELETE FROM group_profile WHERE uid NOT IN (SELECT uid FROM profiles) OR gid NOT IN (SELECT gid FROM groups)',
    );
    const isDocument = DOCUMENTS.map(() => 'key GLOB ?').join(' OR ');
    await this.execute(`DELETE FROM no_sql WHERE NOT (${isDocument})`, ...DOCUMENTS.map((key) => `${key}*`));
    await this.nameLessons();
    // Deleted rows stay readable in a database file until it is written anew.
    await this.execute('VACUUM');
  }

  /** Whoever takes over a class need not have its lessons, and their ids say nothing in a report. */
  private async nameLessons(): Promise<void> {
    const lessons = await this.execute('SELECT DISTINCT content_id FROM learner_assessments');
    const { sql, args } = SummarizerQueries.getContentNamesQuery(lessons.map((row) => String(row['content_id'])));
    const names = await this.db.execute(sql, false, args);
    await this.execute(
      `INSERT INTO no_sql (key, value)
        SELECT ? || (value ->> 'identifier'), json_object('name', value ->> 'name', 'totalScore', value ->> 'total_score')
        FROM json_each(?)`,
      LESSON_NAME,
      JSON.stringify(names),
    );
  }

  private async describe({ userIds, groupIds = [] }: ProfileExportRequest): Promise<void> {
    await this.execute(MetaDataEntry.getCreateEntry());
    const note = (key: string, value: string | number) =>
      this.execute('INSERT INTO meta_data (key, value) VALUES (?, ?)', key, String(value));
    await note('version', 20);
    await note('types', JSON.stringify(['userprofile']));
    await note('did', this.deviceInfo.getDeviceID());
    await note('export_id', generateUniqueId());
    await note('profiles_count', userIds.length + groupIds.length);
    const [{ size }] = await this.execute(
      'SELECT page_count * page_size AS size FROM pragma_page_count, pragma_page_size',
    );
    await note('FILE_SIZE', size as number);
  }

  private execute(sql: string, ...args: SqlValue[]): Promise<Row[]> {
    return this.db.execute(sql, true, args);
  }
}
