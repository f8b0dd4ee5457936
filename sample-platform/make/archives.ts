// Writes what another phone would export: its users, and the telemetry that it could not send. Needs sqlite3.
import { execFileSync } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync, strToU8, zipSync } from 'fflate';
import { MADE } from '../content/payloads';

/**
 * Each kind is written to SQL in its own way by `literal`: numbers bare, texts quoted, bytes as a
 * chain of `char()` calls.
 */
type Value = string | number | Uint8Array;
/** The first row names the columns. */
type Tables = Record<string, [columns: string, ...rows: Value[][]]>;

/**
 * The folder is emptied on every run, so nothing made by hand may be kept in it.
 */
const TARGET = 'sample-platform/files/archives';
const DEVICE = 'sample-phone';
const PUPILS = [
  ['pupil-asha', 'Asha'],
  ['pupil-kabir', 'Kabir'],
];

/** Two pupils and their group. */
const profileTables = (): Tables => ({
  meta_data: metadata('userprofile', ['profiles_count', PUPILS.length]),
  users: ['uid', ...PUPILS.map(([uid]) => [uid])],
  profiles: [
    'uid, handle, profile_type, source, syllabus, board, medium, grade, grade_value',
    ...PUPILS.map((pupil) => [
      ...[...pupil, 'student', 'local'],
      ...['vasantpur-board', 'vasantpurstateboard', 'english', 'class6', '{"class6":"Class 6"}'],
    ]),
  ],
  groups: [
    'gid, name, syllabus, grade, grade_value',
    ['group-six-b', 'Class 6 B', 'vasantpur-board', 'class6', '{"class6":"Class 6"}'],
  ],
  group_profile: ['gid, uid', ...PUPILS.map(([uid]) => ['group-six-b', uid])],
  no_sql: ['key, value'],
  learner_assessments: ['uid, qindex'],
  learner_content_summary: ['uid'],
});

/**
 * Both counts of 1 stand for the single event that `packet` puts in.
 */
const telemetryTables = (): Tables => ({
  meta_data: metadata('telemetry', ['events_count', 1]),
  processed_telemetry: ['msg_id, data, event_count, priority', ['in-psa', packet('in-psa'), 1, 1]],
});

/**
 * The packet is made first, because the manifest states its compressed length; `item.file` also
 * names the entry in the zip.
 */
function telemetryZip(): Uint8Array {
  const bytes = packet('in-zip');
  const item = {
    ...{ file: 'in-zip', mid: 'in-zip', eventsCount: 1, size: bytes.length, explodedSize: -1 },
    ...{ objectType: 'telemetry', contentEncoding: 'gzip' },
  };
  const manifest = { id: 'quorvel.data.archive', ver: '1.0', ts: MADE, archive: { count: 1, items: [item] } };
  // Without a fixed `mtime`, fflate would write the current time and each run would give other
  // bytes.
  return zipSync({ 'manifest.json': strToU8(JSON.stringify(manifest)), [item.file]: bytes }, { mtime: MADE });
}

/**
 * The event's own id is derived from the message's: `in-zip` holds `in-zip-1`.
 */
function packet(msgid: string): Uint8Array {
  const event = {
    ...{ eid: 'IMPRESSION', ver: '3.0', mid: `${msgid}-1`, ets: Date.parse(MADE) },
    ...{ context: { did: DEVICE, env: 'home' }, edata: { type: 'view', pageid: 'library' } },
  };
  const body = { id: 'drovan.telemetry', ver: '1.0', params: { did: DEVICE, msgid }, events: [event] };
  return gzipSync(strToU8(JSON.stringify(body)), { mtime: MADE });
}

const metadata = (type: string, count: Value[]): Tables[string] => [
  'key, value',
  ['types', JSON.stringify([type])],
  ['export_id', `sample-${type}`],
  ['did', DEVICE],
  count,
];

/** Bytes are stored as a text with one character for each. */
function literal(value: Value): string {
  // The first bytes of a packet, 31 and 139, become `char(31) || char(139)`. Each `||` deepens the
  // expression, and SQLite limits that depth, so this suits small packets only.
  if (value instanceof Uint8Array) return [...value].map((byte) => `char(${byte})`).join(' || ');
  return typeof value === 'number' ? String(value) : `'${value.replaceAll("'", "''")}'`;
}

/**
 * The columns have no types, so SQLite keeps numbers and texts as they are given. A table without
 * rows is still created.
 */
function writeDatabase(name: string, tables: Tables): void {
  const statements = Object.entries(tables).flatMap(([table, [columns, ...rows]]) => [
    `CREATE TABLE ${table} (${columns});`,
    ...rows.map((row) => `INSERT INTO ${table} VALUES (${row.map(literal).join()});`),
  ]);
  // With `-bail` the first failing statement ends sqlite3 with an error, and `execFileSync`
  // throws. The page size has to come before the first table, as it can't simply be changed later.
  execFileSync('sqlite3', ['-bail', join(TARGET, name)], {
    input: ['PRAGMA page_size = 512;', ...statements].join('\n'),
  });
}

// Old databases must go first, or `CREATE TABLE` would fail on them. `force` lets the first run
// pass, when there is no folder yet.
rmSync(TARGET, { recursive: true, force: true });
mkdirSync(TARGET);
writeDatabase('class.vkpr', profileTables());
writeDatabase('telemetry.psa', telemetryTables());
writeFileSync(join(TARGET, 'telemetry.zip'), telemetryZip());
