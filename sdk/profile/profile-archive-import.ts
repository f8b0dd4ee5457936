import { put } from '../db/put';
import {
  GroupEntry,
  GroupProfileEntry,
  ImportedMetadataEntry,
  KeyValueStoreEntry,
  LearnerAssessmentsEntry,
  LearnerSummaryEntry,
  MetaDataEntry,
  ProfileEntry,
  type SchemaEntry,
  UserEntry,
} from '../db/schema';
import type { DbService, DbStatements, Row } from '../db/types';
import { type SdkTelemetryService, ShareDirection, ShareItemType } from '../telemetry/types';
import { type ArchiveMetadata, readArchiveMetadata } from '../util/archive-metadata';
import { parseRecord } from '../util/parse-record';
import { hasPlainTables } from '../util/plain-tables';
import { reportArchives } from '../util/report-archives';
import { SHARED_KEYS } from './profile-archive-export';
import { ProfileImportError, type ProfileImportRequest, type ProfileImportResponse } from './types';

const ARCHIVE_TABLES = [
  ...[MetaDataEntry, UserEntry, ProfileEntry, GroupEntry, GroupProfileEntry],
  ...[KeyValueStoreEntry, LearnerAssessmentsEntry, LearnerSummaryEntry],
];
/** Columns that say whose a row is, and the others that the device's tables can't leave empty. */
const IDS = ['uid', 'gid', 'key'];
const REQUIRED = ['day', 'month', 'is_group_user'];

/** Takes in the users and groups of an archive that another device wrote. What this device has already stays as it is. */
export class ProfileArchiveImport {
  constructor(
    private readonly db: DbService,
    private readonly telemetry: () => SdkTelemetryService,
  ) {}

  /** Fails, and changes nothing, for a file of another kind. */
  async run({ sourceFilePath }: ProfileImportRequest): Promise<ProfileImportResponse> {
    const counts = await this.db.open(sourceFilePath, async () => {
      if (!(await hasPlainTables(this.db, ARCHIVE_TABLES).catch(() => false))) throw new ProfileImportError();
      const metadata = await this.readMetadata();
      return this.db.transaction(async (tx) => {
        const counts = await takeInUsers(tx);
        await recordImport(tx, metadata);
        return counts;
      });
    });
    await reportArchives(this.db, this.telemetry(), ShareDirection.IN, ShareItemType.PROFILE);
    return counts;
  }

  private async readMetadata(): Promise<ArchiveMetadata> {
    const metadata = await readArchiveMetadata(this.db).catch((): ArchiveMetadata => ({}));
    const types: unknown = JSON.parse(metadata['types'] ?? '[]');
    if (!Array.isArray(types) || !types.includes('userprofile')) throw new ProfileImportError();
    return metadata;
  }
}

async function takeInUsers(tx: DbStatements): Promise<ProfileImportResponse> {
  const now = Date.now();
  const withTime = (row: Row) => ({ ...row, created_at: row['created_at'] ?? now });
  const profiles = await readArchive(tx, ProfileEntry, 'handle');
  const groups = await readArchive(tx, GroupEntry);

  const uids = new Set(profiles.filter(isSound).map(({ uid }) => uid));
  const ofUsers = (rows: Row[]) => rows.filter((row) => uids.has(row['uid']) && isSound(row));

  await addNew(tx, UserEntry, ['uid'], ofUsers(await readArchive(tx, UserEntry)), ProfileEntry);
  const added = [
    await addNew(tx, ProfileEntry, ['uid'], profiles.map(withTime)),
    await addNew(tx, GroupEntry, ['gid'], groups.map(withTime)),
  ];
  await addNew(tx, GroupProfileEntry, ['gid', 'uid'], await readArchive(tx, GroupProfileEntry));

  // The store holds what is waiting for the servers, too: an archive must not add to that.
  const documents = await readArchive(tx, KeyValueStoreEntry);
  const isShared = ({ key }: Row) => SHARED_KEYS.some((prefix) => String(key).startsWith(prefix));
  await addNew(tx, KeyValueStoreEntry, ['key'], documents.filter(isShared));

  const answers = ofUsers(await readArchive(tx, LearnerAssessmentsEntry, 'qindex'));
  await takeInResults(tx, answers, ofUsers(await readArchive(tx, LearnerSummaryEntry)));

  const sum = (of: 'imported' | 'failed') => added.reduce((total, counts) => total + counts[of], 0);
  return { imported: sum('imported'), failed: sum('failed') };
}

async function recordImport(tx: DbStatements, metadata: ArchiveMetadata): Promise<void> {
  const { export_id = '', did = '', profiles_count } = metadata;
  const table = ImportedMetadataEntry.TABLE_NAME;
  const modelJson = { imported_id: export_id, device_id: did, count: Number(profiles_count) || 0 };
  const earlier = { selection: 'imported_id = ? AND device_id = ?', selectionArgs: [export_id, did] };
  await put(tx, { table, ...earlier, modelJson });
}

/** Rows of the archive in the columns that this device knows: names from outside never get into a statement. */
async function readArchive(tx: DbStatements, table: SchemaEntry, orderBy?: string): Promise<Row[]> {
  const rows = await tx.read({ table: table.TABLE_NAME, orderBy, useExternalDb: true });
  const columns = table.COLUMNS.filter((column) => column !== table._ID && rows[0] && column in rows[0]);
  return rows.map((row) => Object.fromEntries(columns.map((column) => [column, row[column]])));
}

/** Whether this device could have written the row itself. */
function isSound(row: Row): boolean {
  return Object.entries(row).every(([column, value]) => {
    if (IDS.includes(column)) return typeof value === 'string' && value !== '';
    if (column === 'grade_value') return !value || !!parseRecord(value);
    return value === null ? !REQUIRED.includes(column) : !(value instanceof Uint8Array);
  });
}

/** Of two results of a learner in a lesson the newer one stays, whole: the other may have questions that it lacks. */
async function takeInResults(tx: DbStatements, answers: Row[], summaries: Row[]): Promise<void> {
  const answered = await leads(tx, LearnerAssessmentsEntry, 'timestamp', answers);
  const played = await leads(tx, LearnerSummaryEntry, 'last_updated_on', summaries);
  // A play without an answer outdates no answers.
  const lead = (row: Row) => answered(row) || played(row);

  const outdated = new Map(
    [...answers, ...summaries].filter((row) => lead(row) > 0).map((row) => [resultOf(row), row]),
  );
  for (const { TABLE_NAME } of [LearnerAssessmentsEntry, LearnerSummaryEntry]) {
    const ids = [...outdated.values()].map(({ uid, content_id }) => [uid, content_id]);
    await tx.executeMany(`DELETE FROM ${TABLE_NAME} WHERE uid IS ? AND content_id IS ?`, ids);
  }
  const isCurrent = (row: Row) => lead(row) >= 0;
  await replace(tx, LearnerAssessmentsEntry, ['uid', 'content_id', 'h_data', 'qid'], answers.filter(isCurrent));
  await replace(tx, LearnerSummaryEntry, ['uid', 'content_id', 'h_data'], summaries.filter(isCurrent));
}

/** Answers by how much the result that a row belongs to is newer in the archive than on this device. */
async function leads(tx: DbStatements, { TABLE_NAME: table }: SchemaEntry, time: string, rows: Row[]) {
  const known = newest(await tx.read({ table, columns: ['uid', 'content_id', time] }), time);
  const sent = newest(rows, time);
  return (row: Row) => (sent.get(resultOf(row)) ?? 0) - (known.get(resultOf(row)) ?? 0);
}

function newest(rows: Row[], time: string): Map<string, number> {
  const times = new Map<string, number>();
  for (const row of rows) {
    const result = resultOf(row);
    times.set(result, Math.max(Number(row[time]) || 0, times.get(result) ?? 0));
  }
  return times;
}

const resultOf = ({ uid, content_id }: Row) => JSON.stringify([uid, content_id]);

/** Adds the sound rows whose keys aren't known yet, and tells how many were and how many weren't. */
async function addNew(tx: DbStatements, table: SchemaEntry, keys: string[], rows: Row[], knownIn = table) {
  const idOf = (row: Row) => JSON.stringify(keys.map((key) => row[key]));
  const known = new Set((await tx.read({ table: knownIn.TABLE_NAME, columns: keys })).map(idOf));
  const added = rows.filter(
    (row) => keys.every((key) => key in row) && isSound(row) && !known.has(idOf(row)) && known.add(idOf(row)),
  );
  await insertAll(tx, table, added);
  return { imported: added.length, failed: rows.length - added.length };
}

/** Puts the rows in the place of those with the same keys. */
async function replace(tx: DbStatements, table: SchemaEntry, keys: string[], rows: Row[]): Promise<void> {
  await tx.executeMany(
    `DELETE FROM ${table.TABLE_NAME} WHERE ${keys.map((key) => `${key} IS ?`).join(' AND ')}`,
    rows.map((row) => keys.map((key) => row[key])),
  );
  await insertAll(tx, table, rows);
}

async function insertAll(tx: DbStatements, table: SchemaEntry, rows: Row[]): Promise<void> {
  if (!rows.length) return;
  const columns = Object.keys(rows[0]);
  await tx.executeMany(
    `INSERT INTO ${table.TABLE_NAME} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`,
    rows.map((row) => columns.map((column) => row[column])),
  );
}
