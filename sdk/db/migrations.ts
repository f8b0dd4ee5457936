import { toAttributeText } from '../util/attribute-text';
import { parseRecord } from '../util/parse-record';
import {
  ContentEntry,
  ContentMarkerEntry,
  CourseAssessmentEntry,
  ErrorStackEntry,
  GroupEntry,
  GroupProfileEntry,
  mainTables,
  ProfileEntry,
  type SchemaEntry,
  SearchHistoryEntry,
} from './schema';
import { type DbStatements, Migration, type SqlValue } from './types';

interface Steps {
  /** The table that gets new columns, and the statement for each of them. */
  table?: SchemaEntry;
  columns?: Record<string, string>;
  statements?: string[];
  /** Fills the new columns from what the rows hold. */
  rewrite?: (db: DbStatements) => Promise<void>;
}

export class SchemaMigration extends Migration {
  constructor(
    migrationNumber: number,
    targetDbVersion: number,
    private readonly steps: Steps,
  ) {
    super(migrationNumber, targetDbVersion);
  }

  queries(): string[] {
    const { columns = {}, statements = [] } = this.steps;
    return [...Object.values(columns), ...statements];
  }

  async apply(db: DbStatements): Promise<void> {
    const { table, columns = {}, statements = [], rewrite } = this.steps;
    if (table) {
      // A table that an earlier step of the same upgrade created has its newest columns already.
      const sql = 'SELECT name FROM pragma_table_info(?)';
      const present = (await db.execute<{ name: string }>(sql, false, [table.TABLE_NAME])).map(({ name }) => name);
      for (const name in columns) if (!present.includes(name)) await db.execute(columns[name]);
    }
    for (const statement of statements) await db.execute(statement);
    await rewrite?.(db);
  }
}

/** Builds a new database as it is today; the migrations below bring older ones there. */
export const InitialMigration: Migration = new SchemaMigration(1, 16, {
  statements: mainTables.map((table) => table.getCreateEntry()),
});

const ProfileSyllabusMigration = new SchemaMigration(2, 17, {
  table: ProfileEntry,
  columns: { syllabus: ProfileEntry.getAlterEntryForProfileSyllabus() },
});

const GroupProfileMigration = new SchemaMigration(3, 18, {
  statements: [
    GroupProfileEntry.getCreateEntry(),
    GroupEntry.getCreateEntry(),
    // Until then every profile came from the server.
    "UPDATE profiles SET source = 'server'",
  ],
});

const SummaryTimeMigration = new SchemaMigration(4, 19, {
  // From milliseconds to seconds.
  statements: ['UPDATE learner_content_summary SET total_ts = CAST(COALESCE(total_ts, 0) / 1000.0 + 0.5 AS INTEGER)'],
});

const ContentMarkerMigration = new SchemaMigration(5, 20, { statements: [ContentMarkerEntry.getCreateEntry()] });

const ContentAttributesMigration = new SchemaMigration(6, 21, {
  table: ContentEntry,
  columns: {
    board: ContentEntry.getAlterEntryForBoard(),
    medium: ContentEntry.getAlterEntryForMedium(),
    grade: ContentEntry.getAlterEntryForGrade(),
  },
  rewrite: fillContentAttributes,
});

const ErrorStackMigration = new SchemaMigration(7, 22, { statements: [ErrorStackEntry.getCreateEntry()] });

const SearchHistoryMigration = new SchemaMigration(8, 23, { statements: [SearchHistoryEntry.getCreateEntry()] });

const ContentMarkerMimeTypeMigration = new SchemaMigration(9, 24, {
  table: ContentMarkerEntry,
  columns: { mime_type: ContentMarkerEntry.getAlterEntryForMimeType() },
  rewrite: fillMarkerMimeType,
});

const CourseAssessmentMigration = new SchemaMigration(10, 25, { statements: [CourseAssessmentEntry.getCreateEntry()] });

const ContentZorvCodeMigration = new SchemaMigration(11, 26, {
  table: ContentEntry,
  columns: {
    zorvcodes: ContentEntry.getAlterEntryForZorvCode(),
    child_nodes: ContentEntry.getAlterEntryForChildNodes(),
  },
  rewrite: fillZorvCodes,
});

const ContentSourceMigration = new SchemaMigration(12, 27, {
  table: ContentEntry,
  columns: { source: ContentEntry.getAlterEntryForSource() },
});

/** In the order in which they are applied. Phones have run these: whatever changes next is a new one at the end. */
export const migrations: Migration[] = [
  ProfileSyllabusMigration,
  GroupProfileMigration,
  SummaryTimeMigration,
  ContentMarkerMigration,
  ContentAttributesMigration,
  ErrorStackMigration,
  SearchHistoryMigration,
  ContentMarkerMimeTypeMigration,
  CourseAssessmentMigration,
  ContentZorvCodeMigration,
  ContentSourceMigration,
];

export const DB_VERSION = migrations.at(-1)!.targetDbVersion;

async function fillContentAttributes(db: DbStatements): Promise<void> {
  const rows = await db.read<{ identifier: string; local_data: string | null }>({
    table: 'content',
    columns: ['identifier', 'local_data'],
    selection: "content_type = 'textbook'",
  });
  const changes = rows.flatMap(({ identifier, local_data }): SqlValue[][] => {
    const data = parseRecord<ContentData>(local_data);
    if (!data) return [];
    return [[toAttributeText(data.board), toAttributeText(data.medium), toAttributeText(data.gradeLevel), identifier]];
  });
  await db.executeMany('UPDATE content SET board = ?, medium = ?, grade = ? WHERE identifier = ?', changes);
}

async function fillMarkerMimeType(db: DbStatements): Promise<void> {
  const rows = await db.read<{ _id: number; data: string | null }>({
    table: 'content_marker',
    columns: ['_id', 'data'],
  });
  const changes = rows.flatMap(({ _id, data }): SqlValue[][] => {
    const mimeType = parseRecord<ContentData>(data)?.mimeType;
    return typeof mimeType === 'string' ? [[mimeType, _id]] : [];
  });
  await db.executeMany('UPDATE content_marker SET mime_type = ? WHERE _id = ?', changes);
}

async function fillZorvCodes(db: DbStatements): Promise<void> {
  // What is on the device (state 2) is described by its own data, everything else by the server's.
  const rows = await db.execute<{ identifier: string; data: string | null }>(
    `SELECT identifier, CASE WHEN content_state = 2 AND local_data <> '' THEN local_data ELSE server_data END AS data
    FROM content`,
  );
  const changes = rows.flatMap(({ identifier, data }): SqlValue[][] => {
    const { zorvcodes, childNodes } = parseRecord<ContentData>(data) ?? {};
    if (!zorvcodes && !childNodes) return [];
    return [[toAttributeText(zorvcodes), toAttributeText(childNodes), identifier]];
  });
  await db.executeMany('UPDATE content SET zorvcodes = ?, child_nodes = ? WHERE identifier = ?', changes);
}

/** As rows hold it. One that can't be read stays as it is: it must not keep the app from starting. */
interface ContentData {
  mimeType?: string;
  board?: string | string[];
  medium?: string | string[];
  gradeLevel?: string | string[];
  zorvcodes?: string | string[];
  childNodes?: string | string[];
}
