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
import { type IsBeingAnswered, takeInResults } from './archive-results';
import { insertRows } from './archive-rows';
import { FROM_FILE, IS_MADE_HERE } from './from-file';
import { FIRST_GUEST, freeGuestName, isGuestName } from './guest-name';
import { SHARED_KEYS } from './profile-archive-export';
import {
  ProfileImportError,
  type ProfileImportPreview,
  type ProfileImportRequest,
  type ProfileImportResponse,
} from './types';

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
    private readonly isBeingAnswered: IsBeingAnswered,
  ) {}

  /** Fails, and changes nothing, for a file of another kind. */
  async run({ sourceFilePath }: ProfileImportRequest): Promise<ProfileImportResponse> {
    const counts = await this.open(sourceFilePath, (metadata) =>
      this.db.transaction(async (tx) => {
        const { imported, failed } = await takeInUsers(tx, this.isBeingAnswered);
        await recordImport(tx, metadata);
        return { imported, failed };
      }),
    );
    await reportArchives(this.db, this.telemetry(), ShareDirection.IN, ShareItemType.PROFILE);
    return counts;
  }

  /** Tells what `run` would do by doing it, and taking it back. */
  async preview({ sourceFilePath }: ProfileImportRequest): Promise<ProfileImportPreview> {
    return this.open(sourceFilePath, async () => {
      let preview: ProfileImportPreview | undefined;
      const rehearsal = this.db.transaction(async (tx) => {
        // Before the file has a say in their names.
        const users = await tx.read<{ uid: string; handle: string }>({ table: ProfileEntry.TABLE_NAME });
        const { hasNews, replaced } = await takeInUsers(tx, this.isBeingAnswered);
        preview = { hasNews, changed: users.filter(({ uid }) => replaced.has(uid)).map(({ handle }) => handle) };
        throw new Error('Only a rehearsal');
      });
      await rehearsal.catch((error) => {
        if (!preview) throw error;
      });
      return preview!;
    });
  }

  private open<T>(sourceFilePath: string, work: (metadata: ArchiveMetadata) => Promise<T>): Promise<T> {
    return this.db.open(sourceFilePath, async () => {
      if (!(await hasPlainTables(this.db, ARCHIVE_TABLES).catch(() => false))) throw new ProfileImportError();
      return work(await this.readMetadata());
    });
  }

  private async readMetadata(): Promise<ArchiveMetadata> {
    const metadata = await readArchiveMetadata(this.db).catch((): ArchiveMetadata => ({}));
    const types: unknown = JSON.parse(metadata['types'] ?? '[]');
    if (!Array.isArray(types) || !types.includes('userprofile')) throw new ProfileImportError();
    return metadata;
  }
}

async function takeInUsers(tx: DbStatements, isBeingAnswered: IsBeingAnswered) {
  const now = Date.now();
  const withTime = (row: Row) => ({ ...row, created_at: row['created_at'] ?? now });
  const profiles = await readArchive(tx, ProfileEntry, 'handle');
  const groups = await readArchive(tx, GroupEntry);

  const uids = new Set(profiles.filter(isSound).map(({ uid }) => uid));
  const ofUsers = (rows: Row[]) => rows.filter((row) => uids.has(row['uid']) && isSound(row));

  await addNew(tx, UserEntry, ['uid'], ofUsers(await readArchive(tx, UserEntry)), ProfileEntry);
  const { named, renamed } = await sortOutNames(tx, profiles);
  const users = await addNew(tx, ProfileEntry, ['uid'], named.map(withTime));
  const origins = users.added.map(({ uid }) => ({ key: `${FROM_FILE}${uid}` }));
  await addNew(tx, KeyValueStoreEntry, ['key'], origins);
  const classes = await addNew(tx, GroupEntry, ['gid'], groups.map(withTime));
  const members = await addNew(tx, GroupProfileEntry, ['gid', 'uid'], await readArchive(tx, GroupProfileEntry));

  // The store holds what is waiting for the servers, too: an archive must not add to that.
  const documents = await readArchive(tx, KeyValueStoreEntry);
  const isShared = ({ key }: Row) => SHARED_KEYS.some((prefix) => String(key).startsWith(prefix));
  await addNew(tx, KeyValueStoreEntry, ['key'], documents.filter(isShared));

  const answers = ofUsers(await readArchive(tx, LearnerAssessmentsEntry, 'qindex'));
  const plays = ofUsers(await readArchive(tx, LearnerSummaryEntry));
  const results = await takeInResults(tx, [answers, plays], isBeingAnswered);

  const imported = users.added.length + classes.added.length;
  return {
    imported,
    failed: users.failed + classes.failed,
    hasNews: !!(imported + renamed.length + members.added.length + results.count),
    replaced: results.replaced,
  };
}

/**
 * Every phone calls its first user "Guest1", so that name may be taken here: a new user then gets the next free one. Who has
 * come under such a name before gets her own as soon as a file has it.
 */
async function sortOutNames(tx: DbStatements, profiles: Row[]) {
  const here = await tx.execute(`SELECT uid, handle, ${IS_MADE_HERE} AS is_made_here FROM profiles`);
  const users = new Map(here.map((user) => [user['uid'], user]));
  // Who has no name yet gets this one when the first start ends.
  const names = new Set<unknown>(here.map(({ handle }) => handle || FIRST_GUEST));
  const renamed = profiles.filter(({ uid, handle }) => {
    const user = users.get(uid);
    return user && !user['is_made_here'] && isGuestName(user['handle']) && isName(handle);
  });
  await tx.executeMany(
    'UPDATE profiles SET handle = ? WHERE uid = ?',
    renamed.map(({ uid, handle }) => [handle, uid]),
  );
  const named = profiles.map((profile) => {
    if (users.has(profile['uid']) || !isGuestName(profile['handle'])) return profile;
    const handle = names.has(profile['handle']) ? freeGuestName(names) : profile['handle'];
    names.add(handle);
    return { ...profile, handle };
  });
  return { named, renamed };
}

const isName = (handle: unknown) => typeof handle === 'string' && !!handle.trim() && !isGuestName(handle);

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

/** Adds the sound rows whose keys aren't known yet. Answers those, and how many others there were. */
async function addNew(tx: DbStatements, table: SchemaEntry, keys: string[], rows: Row[], knownIn = table) {
  const idOf = (row: Row) => JSON.stringify(keys.map((key) => row[key]));
  const known = new Set((await tx.read({ table: knownIn.TABLE_NAME, columns: keys })).map(idOf));
  const added = rows.filter(
    (row) => keys.every((key) => key in row) && isSound(row) && !known.has(idOf(row)) && known.add(idOf(row)),
  );
  await insertRows(tx, table, added);
  return { added, failed: rows.length - added.length };
}
