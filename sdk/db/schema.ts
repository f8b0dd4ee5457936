/** `COLUMN_NAME_EVENT_TYPE: 'event_type'` for each column. */
type ColumnNames<Column extends string> = { readonly [C in Column as `COLUMN_NAME_${Uppercase<C>}`]: C };

/**
 * The part of a table's description that migrations work with: `InitialMigration` runs
 * `getCreateEntry` for each main table, and a step that adds columns looks up the present ones by
 * `TABLE_NAME`. The constants for single columns come from `ColumnNames` instead.
 */
export interface SchemaEntry {
  readonly TABLE_NAME: string;
  readonly _ID: '_id';
  /** Every column in the order of its declaration, `_id` first. */
  readonly COLUMNS: readonly string[];
  /** The statement that creates the table. */
  getCreateEntry(): string;
}

/** Describes a table by the declaration of each column; `_id` comes by itself. */
function table<Column extends string>(
  name: string,
  columns: Record<Column, string>,
  options: { plain?: boolean; constraint?: string } = {},
): SchemaEntry & ColumnNames<Column> {
  // SQLite treats an `INTEGER PRIMARY KEY` as the row's own id and assigns it when an insert
  // leaves it out. Each entry is a pair of name and declaration, so `['uid', 'TEXT']` becomes `uid
  // TEXT`.
  const declarations = ['_id INTEGER PRIMARY KEY', ...Object.entries(columns).map((column) => column.join(' '))];
  // SQLite accepts table constraints only after the last column, so this has to be pushed once all
  // columns are in.
  if (options.constraint) declarations.push(options.constraint);
  // With `IF NOT EXISTS` a table that is already there is left as it is, even if its columns
  // differ; missing columns are then the business of a migration. A plain table's statement fails
  // when the table exists.
  const create = options.plain ? 'CREATE TABLE' : 'CREATE TABLE IF NOT EXISTS';
  // `event_type` yields `COLUMN_NAME_EVENT_TYPE`. The upper-casing has to match `Uppercase` in
  // `ColumnNames`, because the cast below keeps the compiler from noticing a difference.
  const names = Object.keys(columns).map((column) => [`COLUMN_NAME_${column.toUpperCase()}`, column]);
  return {
    TABLE_NAME: name,
    _ID: '_id',
    COLUMNS: ['_id', ...Object.keys(columns)],
    // For `users` this gives `CREATE TABLE users (_id INTEGER PRIMARY KEY, uid TEXT)`. The text
    // follows the present declarations, so an old migration that calls it creates the table with
    // today's columns.
    getCreateEntry: () => `${create} ${name} (${declarations.join(', ')})`,
    ...(Object.fromEntries(names) as ColumnNames<Column>),
  };
}

/** Gives the table of an older version a column that it lacks: a text, empty at first. */
const adding = (column: string, tableName: string) => () =>
  `ALTER TABLE ${tableName} ADD COLUMN ${column} TEXT DEFAULT ''`;

/** Telemetry events waiting to be packed. */
export const TelemetryEntry = table(
  'telemetry',
  { event_type: 'TEXT', event: 'TEXT', timestamp: 'INTEGER', priority: 'INTEGER' },
  { plain: true },
);

/** Packed batches of telemetry waiting for upload. */
export const ProcessedTelemetryEntry = {
  ...table(
    'processed_telemetry',
    { msg_id: 'TEXT', data: 'TEXT', event_count: 'INTEGER', priority: 'INTEGER' },
    { plain: true },
  ),
  COLUMN_NAME_NUMBER_OF_EVENTS: 'event_count',
} as const;

/**
 * Among the migrations only the initial one runs this plain statement, on a new database. The
 * table itself doesn't keep an event to a single row.
 */
export const EventPriorityEntry = table('event_priority', { event: 'TEXT', priority: 'INTEGER' }, { plain: true });

/**
 * SQLite gives `DATE` columns numeric affinity: a text of digits alone, such as '42', is stored as
 * a number, while one with dashes stays text.
 */
export const TelemetryTagEntry = table(
  'telemetry_tags',
  { name: 'TEXT', hash: 'TEXT', description: 'TEXT', start_date: 'DATE', end_date: 'DATE' },
  { plain: true },
);

/**
 * A second insert with the same `uid` fails rather than replacing the row. `day` and `month` hold
 * -1 when an insert omits them, but an explicit null is refused. An omitted `syllabus` is null in
 * a table created from this declaration and '' where the column was added by the migration, so
 * readers can meet both.
 */
export const ProfileEntry = {
  ...table('profiles', {
    uid: 'TEXT UNIQUE NOT NULL',
    handle: 'TEXT',
    avatar: 'TEXT',
    age: 'INTEGER',
    gender: 'TEXT',
    standard: 'INTEGER',
    language: 'TEXT',
    day: 'INTEGER NOT NULL DEFAULT -1',
    month: 'INTEGER NOT NULL DEFAULT -1',
    is_group_user: 'INTEGER NOT NULL DEFAULT 0',
    created_at: 'INTEGER',
    medium: 'TEXT',
    board: 'TEXT',
    subject: 'TEXT',
    profile_image: 'TEXT',
    profile_type: "TEXT DEFAULT 'teacher'",
    grade: 'TEXT',
    syllabus: 'TEXT',
    source: 'TEXT',
    value: "TEXT DEFAULT ''",
    grade_value: 'TEXT',
  }),
  COLUMN_VALUE: 'value',
  getAlterEntryForProfileSyllabus: adding('syllabus', 'profiles'),
} as const;

/**
 * Unlike in `profiles`, `uid` is neither unique nor required here: inserting the same one twice
 * gives two rows.
 */
export const UserEntry = table('users', { uid: 'TEXT' }, { plain: true });

/** Which profiles belong to which group. */
export const GroupProfileEntry = table(
  'group_profile',
  { gid: 'TEXT', uid: 'TEXT', epoch_timestamp: 'INTEGER' },
  { constraint: 'UNIQUE (gid, uid) ON CONFLICT REPLACE' },
);

/**
 * No constraint covers `gid`, so a writer that wants one row for each group has to update first
 * and insert only when nothing changed, as `put` does. `group_profile` refers to `gid` without a
 * foreign key, so deleting a group leaves its memberships in place.
 */
export const GroupEntry = table('groups', {
  gid: 'TEXT',
  name: 'TEXT',
  syllabus: "TEXT DEFAULT ''",
  grade: "TEXT DEFAULT ''",
  grade_value: "TEXT DEFAULT ''",
  created_at: 'INTEGER',
  updated_at: 'INTEGER',
});

/** One row for each imported profile or telemetry file. */
export const ImportedMetadataEntry = table('imported_metadata', {
  imported_id: 'TEXT',
  device_id: 'TEXT',
  count: 'INTEGER',
});

/** One row for each answered question. */
export const LearnerAssessmentsEntry = {
  ...table('learner_assessments', {
    uid: 'TEXT NOT NULL',
    content_id: 'TEXT',
    qid: 'TEXT',
    qindex: 'INTEGER',
    correct: 'INTEGER',
    score: 'INTEGER',
    max_score: 'INTEGER',
    time_spent: 'INTEGER',
    res: 'TEXT',
    timestamp: 'INTEGER',
    qdesc: 'TEXT',
    qtitle: 'TEXT',
    h_data: "TEXT DEFAULT ''",
  }),
  COLUMN_NAME_Q_INDEX: 'qindex',
  COLUMN_NAME_Q_DESC: 'qdesc',
  COLUMN_NAME_Q_TITLE: 'qtitle',
  COLUMN_NAME_HIERARCHY_DATA: 'h_data',
  // Columns of report queries, stored nowhere.
  COLUMN_NAME_TOTAL_TS: 'total_ts',
  COLUMN_NAME_MARKS: 'marks',
  COLUMN_NAME_COUNT: 'occurence_count',
  COLUMN_NAME_TOTAL_MAX_SCORE: 'sum_max_score',
  COLUMN_NAME_USERS_COUNT: 'users_count',
  COLUMN_NAME_HANDLE: 'handle',
} as const;

/** Time spent by user, content and place in the hierarchy. */
export const LearnerSummaryEntry = {
  ...table(
    'learner_content_summary',
    {
      uid: 'TEXT NOT NULL',
      content_id: 'TEXT',
      avg_ts: 'REAL',
      sessions: 'INTEGER',
      total_ts: 'INTEGER',
      last_updated_on: 'INTEGER',
      h_data: 'TEXT',
    },
    { constraint: 'UNIQUE (uid, content_id, h_data) ON CONFLICT REPLACE' },
  ),
  COLUMN_NAME_HIERARCHY_DATA: 'h_data',
  // Columns of report queries, stored nowhere.
  COLUMN_NAME_NO_OF_QUESTIONS: 'no_of_questions',
  COLUMN_NAME_CORRECT_ANSWERS: 'correct_answers',
  COLUMN_NAME_TOTAL_TIME_SPENT: 'total_time_spent',
  COLUMN_NAME_TOTAL_MAX_SCORE: 'total_max_score',
  COLUMN_NAME_TOTAL_SCORE: 'total_score',
} as const;

/**
 * Upper-casing `partnerID` gives `COLUMN_NAME_PARTNERID`, without a second underscore; the
 * constants below add the separated spellings for the same columns. A repeated `partnerID` makes
 * an insert fail.
 */
export const PartnerEntry = {
  ...table('partners', {
    partnerID: 'TEXT UNIQUE NOT NULL',
    publicKey: 'TEXT NOT NULL',
    publicKeyID: 'INTEGER NOT NULL',
  }),
  COLUMN_NAME_PARTNER_ID: 'partnerID',
  COLUMN_NAME_KEY: 'publicKey',
  COLUMN_NAME_KEY_ID: 'publicKeyID',
} as const;

/** One row for each content known on the device. Lists are kept as `toAttributeText` writes them. */
export const ContentEntry = {
  ...table('content', {
    identifier: 'TEXT UNIQUE NOT NULL',
    server_data: 'TEXT',
    local_data: 'TEXT',
    mime_type: 'TEXT',
    path: 'TEXT',
    search_index: 'TEXT',
    visibility: 'TEXT',
    server_last_updated_on: 'TEXT',
    local_last_updated_on: 'TEXT',
    ref_count: 'INTEGER NOT NULL DEFAULT 1',
    content_state: 'INTEGER NOT NULL DEFAULT 2',
    content_type: 'TEXT',
    audience: "TEXT DEFAULT 'Learner'",
    size_on_device: 'INTEGER NOT NULL DEFAULT 0',
    pragma: "TEXT DEFAULT ''",
    board: "TEXT DEFAULT ''",
    medium: "TEXT DEFAULT ''",
    grade: "TEXT DEFAULT ''",
    manifest_version: 'TEXT',
    zorvcodes: "TEXT DEFAULT ''",
    child_nodes: "TEXT DEFAULT ''",
    source: "TEXT DEFAULT ''",
  }),
  COLUMN_NAME_INDEX: 'search_index',
  getAlterEntryForBoard: adding('board', 'content'),
  getAlterEntryForMedium: adding('medium', 'content'),
  getAlterEntryForGrade: adding('grade', 'content'),
  getAlterEntryForZorvCode: adding('zorvcodes', 'content'),
  getAlterEntryForChildNodes: adding('child_nodes', 'content'),
  getAlterEntryForSource: adding('source', 'content'),
} as const;

/**
 * The pair of `uid` and `identifier` is indexed but not unique, so the table accepts several rows
 * for one user and content. Both identifier constants name the same column.
 */
export const ContentAccessEntry = {
  ...table('content_access', {
    uid: 'TEXT NOT NULL',
    identifier: 'TEXT',
    epoch_timestamp: 'INTEGER',
    status: 'INTEGER',
    content_type: 'TEXT',
    learner_state: 'BLOB',
  }),
  COLUMN_NAME_CONTENT_IDENTIFIER: 'identifier',
} as const;

/**
 * Ratings have text affinity: a 4 is stored as '4', and sorting goes by characters, which puts
 * '10' before '9'. `comments` refuses null, so feedback without words needs an empty text. The
 * constant for `createdAt` is `COLUMN_NAME_CREATEDAT`, unlike the `CREATED_AT` of other tables.
 */
export const ContentFeedbackEntry = {
  ...table('feedback', {
    identifier: 'TEXT NOT NULL',
    uid: 'TEXT NOT NULL',
    rating: 'TEXT NOT NULL',
    comments: 'TEXT NOT NULL',
    createdAt: 'INTEGER',
  }),
  COLUMN_NAME_CONTENT_ID: 'identifier',
} as const;

/**
 * Shows why migrations look at the present columns. An upgrade from version 19 creates this table
 * in the step to 20, already with `mime_type`; the step to 24 then finds the column and skips its
 * `ALTER TABLE`, which would fail on a duplicate. A database that was at 20 with the older table
 * does get the column there.
 */
export const ContentMarkerEntry = {
  ...table('content_marker', {
    uid: 'TEXT NOT NULL',
    identifier: 'TEXT',
    epoch_timestamp: 'INTEGER',
    data: 'TEXT',
    extra_info: 'TEXT',
    mime_type: "TEXT DEFAULT ''",
    marker: 'INTEGER',
  }),
  COLUMN_NAME_CONTENT_IDENTIFIER: 'identifier',
  getAlterEntryForMimeType: adding('mime_type', 'content_marker'),
} as const;

/**
 * Every column but `_id` may be null and has no default. A row inserted without `is_read` holds
 * null, which a condition such as `is_read = 0` doesn't match. `message_id` isn't unique either.
 */
export const NotificationEntry = {
  ...table('notifications', {
    message_id: 'INTEGER',
    expiry_time: 'INTEGER',
    display_time: 'INTEGER',
    received_at: 'INTEGER',
    notification_json: 'TEXT',
    is_read: 'INTEGER',
  }),
  COLUMN_NAME_NOTIFICATION_DISPLAY_TIME: 'display_time',
  COLUMN_NAME_NOTIFICATION_RECEIVED_AT: 'received_at',
  COLUMN_NAME_NOTIFICATION_JSON: 'notification_json',
} as const;

/** Texts by key. */
export const KeyValueStoreEntry = table('no_sql', { key: 'TEXT NOT NULL', value: 'TEXT' });

/** Errors waiting for upload. */
export const ErrorStackEntry = table('error_stack', {
  app_version: 'TEXT',
  page_id: 'TEXT',
  time_stamp: 'INTEGER',
  error_log: 'TEXT',
});

/**
 * Repeating a query deletes the user's earlier row and inserts the new one, so each pair of `uid`
 * and `query` keeps its latest `time_stamp`. `namespace` is not part of the key: the same words
 * searched in a second namespace replace the row of the first. SQLite counts nulls as different,
 * so rows without a `uid` are not merged.
 */
export const SearchHistoryEntry = {
  ...table(
    'search_history',
    { uid: 'TEXT', query: 'TEXT', time_stamp: 'INTEGER', namespace: 'TEXT' },
    { constraint: 'UNIQUE (uid, query) ON CONFLICT REPLACE' },
  ),
  COLUMN_NAME_USER_ID: 'uid',
} as const;

/** Assessment events of courses waiting for upload. */
export const CourseAssessmentEntry = table('course_assessment', {
  assessment_event: 'TEXT',
  created_at: 'INTEGER',
  user_id: 'TEXT',
  content_id: 'TEXT',
  course_id: 'TEXT',
  batch_id: 'TEXT',
});

/** Describes an exported profile file, and exists only there. */
export const MetaDataEntry = {
  ...table('meta_data', { key: 'TEXT', value: 'TEXT' }, { plain: true }),
  COLUMN_NAME_MSG_ID: 'key',
  COLUMN_NAME_DATA: 'value',
} as const;

/** Every table of the app's own database. */
export const mainTables: readonly SchemaEntry[] = [
  TelemetryEntry,
  ProcessedTelemetryEntry,
  EventPriorityEntry,
  TelemetryTagEntry,
  ProfileEntry,
  UserEntry,
  GroupProfileEntry,
  GroupEntry,
  ImportedMetadataEntry,
  LearnerAssessmentsEntry,
  LearnerSummaryEntry,
  PartnerEntry,
  ContentEntry,
  ContentAccessEntry,
  ContentFeedbackEntry,
  ContentMarkerEntry,
  NotificationEntry,
  KeyValueStoreEntry,
  ErrorStackEntry,
  SearchHistoryEntry,
  CourseAssessmentEntry,
];

/** The lists and look-ups that grow with use. Created at every start where missing, so that old databases get them too. */
export const indexes: readonly string[] = [
  'telemetry_by_priority ON telemetry (priority, timestamp)',
  'processed_telemetry_by_msg_id ON processed_telemetry (msg_id)',
  'no_sql_by_key ON no_sql (key)',
  'content_access_by_content ON content_access (uid, identifier)',
  'content_marker_by_content ON content_marker (uid, identifier)',
  'feedback_by_content ON feedback (uid, identifier)',
  'learner_assessments_by_content ON learner_assessments (uid, content_id)',
  'group_profile_by_uid ON group_profile (uid)',
].map((index) => `CREATE INDEX IF NOT EXISTS ${index}`);
