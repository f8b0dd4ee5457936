import { toAttributeText } from '../util/attribute-text';
import {
  ContentMarkerEntry,
  CourseAssessmentEntry,
  ErrorStackEntry,
  GroupEntry,
  GroupProfileEntry,
  mainTables,
  SearchHistoryEntry,
} from './schema';
import { type DbStatements, Migration, type SqlValue } from './types';

interface Steps {
  /** Columns to add, by table. Each is a text, empty by default. */
  columns?: Record<string, string[]>;
  statements?: string[];
  /** Fills the new columns from what the rows hold. */
  rewrite?: (db: DbStatements) => Promise<void>;
}

class SchemaMigration extends Migration {
  constructor(
    migrationNumber: number,
    targetDbVersion: number,
    private readonly steps: Steps,
  ) {
    super(migrationNumber, targetDbVersion);
  }

  queries(): string[] {
    const { columns = {}, statements = [] } = this.steps;
    return [
      ...Object.entries(columns).flatMap(([table, names]) => names.map((name) => addColumn(table, name))),
      ...statements,
    ];
  }

  async apply(db: DbStatements): Promise<void> {
    const { columns = {}, statements = [], rewrite } = this.steps;
    for (const [table, names] of Object.entries(columns)) {
      // A table that an earlier step of the same upgrade created has its newest columns already.
      const present = await db.execute<{ name: string }>('SELECT name FROM pragma_table_info(?)', false, [table]);
      const missing = names.filter((name) => !present.some((column) => column.name === name));
      for (const name of missing) await db.execute(addColumn(table, name));
    }
    for (const statement of statements) await db.execute(statement);
    await rewrite?.(db);
  }
}

const addColumn = (table: string, column: string) => `ALTER TABLE ${table} ADD COLUMN ${column} TEXT DEFAULT ''`;

/** Builds a new database as it is today; the migrations below bring older ones there. */
export const InitialMigration: Migration = new SchemaMigration(1, 16, {
  statements: mainTables.map((table) => table.getCreateEntry()),
});

const ProfileSyllabusMigration = new SchemaMigration(2, 17, { columns: { profiles: ['syllabus'] } });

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
  columns: { content: ['board', 'medium', 'grade'] },
  rewrite: fillContentAttributes,
});

const ErrorStackMigration = new SchemaMigration(7, 22, { statements: [ErrorStackEntry.getCreateEntry()] });

const SearchHistoryMigration = new SchemaMigration(8, 23, { statements: [SearchHistoryEntry.getCreateEntry()] });

const ContentMarkerMimeTypeMigration = new SchemaMigration(9, 24, {
  columns: { content_marker: ['mime_type'] },
  rewrite: fillMarkerMimeType,
});

const CourseAssessmentMigration = new SchemaMigration(10, 25, { statements: [CourseAssessmentEntry.getCreateEntry()] });

const ContentZorvCodeMigration = new SchemaMigration(11, 26, {
  columns: { content: ['zorvcodes', 'child_nodes'] },
  rewrite: fillZorvCodes,
});

/** In the order in which they are applied. */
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
];

async function fillContentAttributes(db: DbStatements): Promise<void> {
  const rows = await db.read<{ identifier: string; local_data: string | null }>({
    table: 'content',
    columns: ['identifier', 'local_data'],
    selection: "content_type = 'textbook'",
  });
  const changes = rows.flatMap(({ identifier, local_data }): SqlValue[][] => {
    const data = parse(local_data);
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
    const mimeType = parse(data)?.mimeType;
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
    const { zorvcodes, childNodes } = parse(data) ?? {};
    if (!zorvcodes && !childNodes) return [];
    return [[toAttributeText(zorvcodes), toAttributeText(childNodes), identifier]];
  });
  await db.executeMany('UPDATE content SET zorvcodes = ?, child_nodes = ? WHERE identifier = ?', changes);
}

interface ContentData {
  mimeType?: string;
  board?: string | string[];
  medium?: string | string[];
  gradeLevel?: string | string[];
  zorvcodes?: string | string[];
  childNodes?: string | string[];
}

/** A row whose data can't be read stays as it is: one broken row must not keep the app from starting. */
function parse(text: string | null): ContentData | undefined {
  if (!text) return undefined;
  try {
    return JSON.parse(text) ?? undefined;
  } catch {
    return undefined;
  }
}
