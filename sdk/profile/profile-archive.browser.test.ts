/*
 * Sends users and groups through real exports and imports between SDK instances, and checks both
 * the files and the databases afterwards. The first three tests share one archive and one
 * receiver, set up before them, and build on each other: one reads the file, the next imports it
 * twice, the third alters it for good. They have to run in this order. The later tests start their
 * own devices, mostly through `forge`, which alters an archive so that importing it into the
 * device that wrote it brings something new.
 */
import { files } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { beforeAll, expect, inject, test } from 'vitest';
import type { DbService, Row } from '../db/types';
import type { QuorvelSdk } from '../quorvel-sdk';
import { startSdk } from '../testing/start-sdk';
import { type GetAllProfileRequest, ProfileImportError, ProfileSource, ProfileType } from './types';

const destinationFolder = files.externalDataDirectory;
const host = inject('platformUrl');

const answer = (uid: string, qid: string, score: number) => ({ uid, content_id: 'quiz', qid, qindex: 1, score });
const addAll = (db: DbService, table: string, rows: Row[]) =>
  Promise.all(rows.map((modelJson) => db.insert({ table, modelJson })));
/**
 * `column` may be an SQL expression as well, such as "key || ' ' || value": the result is looked
 * up under the same text. Values come back sorted by it, so that expectations don't depend on the
 * order of insertion.
 */
const columnOf = async (db: DbService, table: string, column: string, useExternalDb = false) =>
  (await db.read({ table, columns: [column], orderBy: column, useExternalDb })).map((row) => row[column]);

/** Of Asha, Ravi and Meera, who each answered a question, Asha and Ravi are in class 1, and Meera is in class 2. */
async function fillDevice({ profileService, groupService, dbService }: QuorvelSdk) {
  const [asha, ravi, meera] = await Promise.all(
    ['Asha', 'Ravi', 'Meera'].map(async (handle) => {
      const profile = { handle, profileType: ProfileType.STUDENT, source: ProfileSource.LOCAL, board: ['state'] };
      return (await firstValueFrom(profileService.createProfile(profile))).uid;
    }),
  );
  const createGroup = async (name: string, uidList: string[]) => {
    const { gid } = await firstValueFrom(groupService.createGroup({ name, gradeValue: {} }));
    await firstValueFrom(groupService.addProfilesToGroup({ groupId: gid, uidList }));
    return gid;
  };
  const [first, second] = [await createGroup('Class 1', [asha, ravi]), await createGroup('Class 2', [meera])];
  const answers = [asha, ravi, meera].map((uid) => answer(uid, 'q1', 1));
  await addAll(dbService, 'learner_assessments', answers);
  // One key that may travel, as it starts with 'form-', and one that must stay on the device.
  await addAll(dbService, 'no_sql', [
    { key: 'form--login', value: 'of the sender' },
    { key: 'courses', value: 'secret of Meera' },
  ]);
  return { asha, ravi, meera, first, second };
}

let people: Awaited<ReturnType<typeof fillDevice>>;
let path: string;
let receiver: QuorvelSdk;

beforeAll(async () => {
  const sender = await startSdk(host);
  people = await fillDevice(sender);
  // Leaves out Meera and her class, so that their absence can be checked. Two users and one group
  // make the `profiles_count` of 3 expected below.
  const request = { userIds: [people.asha, people.ravi], groupIds: [people.first], destinationFolder };
  path = (await firstValueFrom(sender.profileService.exportProfile(request))).exportedFilePath;
  receiver = await startSdk(host);
});

test('an archive holds the chosen users and groups and no trace of anybody else', async () => {
  expect(path).toMatch(/\/Profile\/profiles_\d{14}\.vkpr$/);
  const { dbService } = receiver;
  const column = (table: string, name: string) => columnOf(dbService, table, name, true);
  await dbService.open(path, async () => {
    expect(await column('sqlite_master', "type = 'table'")).not.toContain('telemetry');
    expect(await column('profiles', 'handle')).toEqual(['Asha', 'Ravi']);
    expect(await column('groups', 'name')).toEqual(['Class 1']);
    // The ids are generated, so the expected ones need sorting to match the order of `columnOf`.
    expect(await column('group_profile', 'uid')).toEqual([people.asha, people.ravi].sort());
    expect(await column('learner_assessments', 'uid')).toEqual([people.asha, people.ravi].sort());
    expect(await column('no_sql', 'key')).toEqual(['form--login']);
    const notes = await dbService.read({ table: 'meta_data', columns: ['key', 'value'], useExternalDb: true });
    // The expected `did` is asked of the receiver although the sender wrote the file, so this
    // holds only while both test devices report the same id.
    expect(Object.fromEntries(notes.map(({ key, value }) => [key, value]))).toEqual({
      version: '20',
      types: '["userprofile"]',
      did: receiver.deviceInfo.getDeviceID(),
      export_id: expect.any(String),
      profiles_count: '3',
      FILE_SIZE: expect.stringMatching(/^\d+$/),
    });
  });
  // Searches the raw bytes, since a query wouldn't show remains in unused parts of the database
  // file. Finding Asha first proves that names are readable in this form; otherwise the absence of
  // Meera would mean nothing.
  const bytes = new TextDecoder('latin1').decode(await files.readAsBytes(path));
  expect(bytes).toContain('Asha');
  expect(bytes).not.toContain('Meera');
});

test('what an archive brings joins what the device has', async () => {
  const { dbService, profileService } = receiver;
  const take = () => firstValueFrom(profileService.importProfile({ sourceFilePath: path }));
  const { asha, ravi } = people;
  // Asha is known here under another name, with one answer that the file has too and one that it
  // lacks.
  await addAll(dbService, 'profiles', [{ uid: asha, handle: 'Asha of this device' }]);
  await addAll(dbService, 'learner_assessments', [answer(asha, 'q1', 0), answer(asha, 'q2', 0)]);
  await addAll(dbService, 'no_sql', [{ key: 'form--login', value: 'of this device' }]);

  // Ravi and the class are new, which makes 2, and Asha is known, which makes 1 failed. The second
  // time all three are known, so they count as failed.
  expect(await take()).toEqual({ imported: 2, failed: 1 });
  expect(await take()).toEqual({ imported: 0, failed: 3 });

  // The empty name belongs to the fresh install's own user. Asha keeps the name she has here,
  // because known profiles aren't overwritten.
  expect(await columnOf(dbService, 'profiles', 'handle')).toEqual(['', 'Asha of this device', 'Ravi']);
  expect(await columnOf(dbService, 'groups', 'name')).toEqual(['Class 1']);
  expect(await columnOf(dbService, 'group_profile', 'uid')).toEqual([asha, ravi].sort());
  expect(await columnOf(dbService, 'no_sql', "key || ' ' || value")).toContain('form--login of this device');
  const scores = await dbService.read({ table: 'learner_assessments', columns: ['uid', 'qid', 'score'] });
  // Asha's q1 now has the score from the file, her q2 exists only here and stays, and Ravi's q1 is
  // new. The second import has doubled none of them.
  expect(scores).toHaveLength(3);
  expect(scores).toEqual(
    expect.arrayContaining([
      { uid: asha, qid: 'q1', score: 1 },
      { uid: asha, qid: 'q2', score: 0 },
      { uid: ravi, qid: 'q1', score: 1 },
    ]),
  );
  // Both imports carry the same export and device ids, so they share a single record.
  expect(await columnOf(dbService, 'imported_metadata', 'count')).toEqual([3]);
});

test('an archive that was tampered with plants nothing, and one of another kind is refused', async () => {
  const { dbService, profileService } = receiver;
  const take = () => firstValueFrom(profileService.importProfile({ sourceFilePath: path }));
  const change = (sql: string) => dbService.open(path, () => dbService.execute(sql, true));
  // The key has none of the shared prefixes, so the import must drop the row.
  await change("INSERT INTO no_sql (key, value) VALUES ('courses', 'planted')");
  // A column name that would break out of an INSERT if it were pasted into one. The import picks
  // its columns from the schema, so this one is never used.
  await change('ALTER TABLE profiles ADD COLUMN "uid) VALUES (1); --"');
  // Makes both users new again after the imports of the test before; otherwise nothing would be
  // added, and the check for the planted row would prove little.
  await change("UPDATE profiles SET uid = uid || '-new'");
  expect(await take()).toMatchObject({ imported: 2 });
  expect(await columnOf(dbService, 'no_sql', 'value')).not.toContain('planted');

  await change(`UPDATE meta_data SET value = '["telemetry"]' WHERE key = 'types'`);
  await expect(take()).rejects.toThrow(ProfileImportError);
  // Without its description a file can't show that it holds profiles. Even if the check of the
  // tables let it pass, the failed reading would become an empty record, whose missing `types` is
  // refused.
  await change('DROP TABLE meta_data');
  await expect(take()).rejects.toThrow(ProfileImportError);
});

/** A fresh device, and an archive of its own people that has been given other ids and then changed by these statements. */
async function forge(...statements: string[]) {
  const sdk = await startSdk(host);
  const { asha, ravi, first } = await fillDevice(sdk);
  const request = { userIds: [asha, ravi], groupIds: [first], destinationFolder };
  const sourceFilePath = (await firstValueFrom(sdk.profileService.exportProfile(request))).exportedFilePath;
  // Only profiles and groups get new ids. Results and memberships keep the old ones, so the
  // exported answers belong to nobody in the file and are passed over. Tests that need results add
  // their own.
  const renamed = ["UPDATE profiles SET uid = uid || '-new'", "UPDATE groups SET gid = gid || '-new'"];
  await sdk.dbService.open(sourceFilePath, async () => {
    // One after the other, as the statements of a test build on the new ids: 'asha' replaces the
    // id that has just got its '-new'.
    for (const sql of [...renamed, ...statements]) await sdk.dbService.execute(sql, true);
  });
  return {
    sdk,
    take: () => firstValueFrom(sdk.profileService.importProfile({ sourceFilePath })),
    preview: () => firstValueFrom(sdk.profileService.previewImport({ sourceFilePath })),
    // Alters the same file again, so that a test can import several states of it in turn.
    change: async (...changes: string[]) => {
      await sdk.dbService.open(sourceFilePath, async () => {
        for (const sql of changes) await sdk.dbService.execute(sql, true);
      });
    },
  };
}

/** Statements that store a learner's answers in a quiz, each question with its time, and the end of the play. */
const play = (answers: Record<string, number>, end: number, device: string) => [
  `INSERT INTO learner_assessments (uid, content_id, qid, timestamp, qtitle)
    SELECT 'asha', 'quiz', key, value, '${device}' FROM json_each('${JSON.stringify(answers)}')`,
  `INSERT INTO learner_content_summary (uid, content_id, h_data, last_updated_on) VALUES ('asha', 'quiz', '', ${end})`,
];

// The device's own play ends at 22, so a file's play that ends at 12 loses and one that ends at 32
// wins. Results aren't mixed: when q1 and q2 come in, q3 from here has to go. A play without
// answers must not wipe out a result, however new it is.
test.each([
  ['an older result changes nothing', play({ q1: 10, q2: 11 }, 12, 'other'), ['q1 here', 'q3 here'], 22],
  [
    'a newer result takes the place of the whole one here',
    play({ q1: 30, q2: 31 }, 32, 'other'),
    ['q1 other', 'q2 other'],
    32,
  ],
  ['a newer play without an answer changes nothing', play({}, 32, 'other'), ['q1 here', 'q3 here'], 22],
])('%s', async (_, sent, answers, end) => {
  const { sdk, take } = await forge("UPDATE profiles SET uid = 'asha' WHERE handle = 'Asha'", ...sent);
  // Stored after the export, so these answers are on the device and not in the archive.
  for (const sql of play({ q1: 20, q3: 21 }, 22, 'here')) await sdk.dbService.execute(sql);
  await take();
  const selection = { selection: 'uid = ?', selectionArgs: ['asha'] };
  const stored = await sdk.dbService.read({ table: 'learner_assessments', orderBy: 'qid', ...selection });
  expect(stored.map(({ qid, qtitle }) => `${qid} ${qtitle}`)).toEqual(answers);
  const summaries = await sdk.dbService.read({ table: 'learner_content_summary', ...selection });
  // Matching a list of one also proves that no second summary was left beside the first.
  expect(summaries).toMatchObject([{ last_updated_on: end }]);
});

/**
 * In milliseconds, the year with 365 days.
 */
const [HOUR, DAY, YEAR] = [3_600_000, 86_400_000, 31_536_000_000];
/**
 * Clears the results from the archive, so that each round sends exactly one play.
 */
const forget = ['learner_assessments', 'learner_content_summary'].map((table) => `DELETE FROM ${table}`);

// Times are offsets from the device's clock: first that of a result already stored, if there is
// one, then for each file its name, its time and the name of the result that should stand
// afterwards. In the first case a play dated a day ahead comes in, gives way to one dated an hour
// ago, and isn't taken again when it returns. Comparing the bare dates would fail here, as the day
// ahead would win each time.
test.each<[string, stored: number | undefined, files: [name: string, time: number, stands: string][]]>([
  [
    'ahead, then a newer one, and the first again',
    undefined,
    [
      ['ahead', DAY, 'ahead'],
      ['newer', -HOUR, 'newer'],
      ['ahead', DAY, 'newer'],
    ],
  ],
  [
    'ahead, where an older one was',
    -2 * DAY,
    [
      ['ahead', DAY, 'ahead'],
      ['older', -3 * DAY, 'ahead'],
      ['newer', -DAY, 'newer'],
    ],
  ],
  ['right, where a former version has stored one that was ahead', DAY, [['newer', -HOUR, 'newer']]],
  [
    'right, on a phone that is a year behind',
    undefined,
    [
      ['first', YEAR, 'first'],
      ['second', YEAR + HOUR, 'second'],
      ['first', YEAR, 'second'],
    ],
  ],
  [
    'right, on a phone that is behind, and the older one comes last',
    undefined,
    [
      ['second', 2 * HOUR, 'second'],
      ['first', HOUR, 'second'],
      ['third', 3 * HOUR, 'third'],
    ],
  ],
])('the newest result counts when clocks differ: %s', async (_, stored, sent) => {
  const { sdk, take, preview, change } = await forge("UPDATE profiles SET uid = 'asha' WHERE handle = 'Asha'");
  // Brings in the users and the group beforehand, so that from here on `hasNews` depends on the
  // results alone.
  await take();
  const now = Date.now();
  // The only answer is given a second before the play ends.
  const playAt = (time: number, name: string) => play({ q1: now + time - 1000 }, now + time, name);
  if (stored) for (const sql of playAt(stored, 'stored')) await sdk.dbService.execute(sql);

  // Name of the result that the device holds at the moment, or undefined as long as it has none.
  let stood = stored && 'stored';
  for (const [name, time, stands] of sent) {
    await change(...forget, ...playAt(time, name));
    const isTaken = stands === name;
    // Asha counts as changed only if a result of hers is replaced: her first one is news but
    // changes nothing. The import that follows must still find its work to do, which shows that
    // the preview was taken back.
    expect(await preview()).toEqual({ hasNews: isTaken, changed: isTaken && stood ? ['Asha'] : [] });
    await take();
    const rows = await sdk.dbService.read({ table: 'learner_assessments', selection: "uid = 'asha'" });
    expect(rows).toMatchObject([{ qtitle: stands }]);
    // Holds for plays dated ahead too, so the file's time can't have been stored as it was.
    expect(rows[0]['timestamp'], 'no time that is still to come').toBeLessThan(Date.now());
    stood = stands;
  }
});

test('a quiz that is being played keeps its answers', async () => {
  // Dated a day ahead, so that the file's result would win if no play were going on.
  const time = Date.now() + DAY;
  const { sdk, take } = await forge(
    "UPDATE profiles SET uid = 'asha' WHERE handle = 'Asha'",
    ...play({ q1: time, q2: time }, time, 'other'),
  );
  const tell = (eid: string, edata = {}) => {
    const about = { actor: { id: 'asha', type: 'User' }, object: { id: 'quiz', type: 'Content' } };
    const event = { eid, ets: Date.now(), context: { pdata: { pid: 'app.contentplayer' } }, ...about, edata };
    return firstValueFrom(sdk.telemetryService.saveTelemetry(JSON.stringify(event)));
  };
  const titles = async () => {
    const rows = await sdk.dbService.read({ table: 'learner_assessments', selection: "uid = 'asha'" });
    return rows.map(({ qtitle }) => qtitle);
  };
  await tell('START');
  await tell('ASSESS', { item: { id: 'q1', title: 'here' }, index: 1 });
  // The answer may reach the table only after the event has been accepted, so the import has to
  // wait for it.
  await expect.poll(titles).toEqual(['here']);
  await take();
  // Between START and END the import must leave the answers alone, or the learner would lose them
  // in the middle of the quiz.
  expect(await titles()).toEqual(['here']);
  await tell('END');
  await take();
  // With the play over, the same file is taken, and its two answers replace the one from here.
  expect(await titles()).toEqual(['other', 'other']);
});

test.each(['', 'Guest1'])('first users are told apart, and get their own names later; here: "%s"', async (handle) => {
  const guests = (uids: string[]) =>
    uids.map((uid) => `INSERT INTO profiles (uid, handle, source) VALUES ('${uid}', 'Guest1', 'local')`);
  // Three users with the same given name; 'own' stands for this device's user, who comes back in
  // somebody else's file.
  const { sdk, take, change } = await forge(...guests(['of Asha', 'of Ravi', 'own']));
  // With an empty name, 'Guest1' must count as taken all the same, since this user gets it when
  // the first start ends, as imitated below.
  await addAll(sdk.dbService, 'profiles', [{ uid: 'own', handle, source: 'local' }]);
  await take();
  await sdk.dbService.execute("UPDATE profiles SET handle = 'Guest1' WHERE uid = 'own'");
  await take();
  const named = async (request: GetAllProfileRequest) => {
    const users = await firstValueFrom(sdk.profileService.getAllProfiles(request));
    return users.filter(({ handle }) => handle.startsWith('Guest')).map(({ uid, handle }) => `${uid} ${handle}`);
  };
  // 'Guest1' is taken, so the two newcomers get 2 and 3. The second import doesn't undo that, as a
  // given name in the file is no reason to rename.
  expect(await named({ local: true })).toEqual(['own Guest1', 'of Asha Guest2', 'of Ravi Guest3']);
  expect(await named({ local: true, isMadeHere: true })).toEqual(['own Guest1']);

  // This doesn't fit the pattern of a given name, which wants digits alone after 'Guest', so it
  // counts as chosen. It reaches 'of Asha', who came in a file, but not 'own', who was made here.
  await change("UPDATE profiles SET handle = 'Guest of honour' WHERE uid IN ('of Asha', 'own')");
  await take();
  expect(await named({ local: true })).toEqual(['own Guest1', 'of Asha Guest of honour', 'of Ravi Guest3']);
});

test('the names of the lessons come with the results, and go on to the next phone', async () => {
  let sdk = await startSdk(host);
  const { asha, meera } = await fillDevice(sdk);
  await addAll(sdk.dbService, 'learner_assessments', [{ ...answer(meera, 'q1', 1), content_id: 'other' }]);
  // `owner` must not travel: the export writes just the name and the total score.
  const lesson = { identifier: 'quiz', local_data: '{"name":"Plants","totalScore":5,"owner":"unneeded"}' };
  await addAll(sdk.dbService, 'content', [lesson, { identifier: 'other', local_data: '{"name":"Only for Meera"}' }]);
  // The second round exports from the phone that has just imported. No content was added there, so
  // the name has to come from what it received.
  for (let phone = 2; phone <= 3; phone++) {
    const request = { userIds: [asha], destinationFolder };
    const { exportedFilePath: sourceFilePath } = await firstValueFrom(sdk.profileService.exportProfile(request));
    sdk = await startSdk(host);
    await firstValueFrom(sdk.profileService.importProfile({ sourceFilePath }));
    const summary = await firstValueFrom(sdk.summarizerService.getSummary({ uids: [asha] }));
    expect(summary).toMatchObject([{ name: 'Plants', totalQuestionsScore: 5 }]);
    // Covers the 'courses' entry, the lesson that only Meera answered and the owner of the shared
    // one.
    expect(await columnOf(sdk.dbService, 'no_sql', 'value')).not.toContainEqual(expect.stringMatching(/Meera|owner/));
  }
});

test('broken rows of an archive count as failed, and the others come in', async () => {
  const { sdk, take } = await forge(
    "UPDATE profiles SET grade_value = '{broken' WHERE handle = 'Asha'",
    "UPDATE groups SET grade_value = 'null'",
    "INSERT INTO profiles (uid, handle) VALUES ('bytes', x'00ff')",
    "INSERT INTO groups (name) VALUES ('Without an id')",
  );
  // Ravi alone comes in. Asha fails for her grades, 'bytes' for a name that is no text, one group
  // for grades that are no record, and the other for its missing id.
  expect(await take()).toEqual({ imported: 1, failed: 4 });
  // One Ravi was here before, and the other is his copy under a new id.
  expect(await columnOf(sdk.dbService, 'profiles', 'handle')).toEqual(['', 'Asha', 'Meera', 'Ravi', 'Ravi']);
  expect(await firstValueFrom(sdk.groupService.getAllGroups())).toHaveLength(2);
});

test('a broken row that the device has already breaks no list', async () => {
  const { dbService, profileService, groupService } = await startSdk(host);
  await addAll(dbService, 'profiles', [{ uid: 'odd', grade_value: '{broken' }]);
  await addAll(dbService, 'groups', [{ gid: 'odd', grade_value: '{broken' }]);
  // The odd user and the fresh install's own.
  expect(await firstValueFrom(profileService.getAllProfiles())).toHaveLength(2);
  expect(await firstValueFrom(groupService.getAllGroups())).toMatchObject([{ gid: 'odd', gradeValue: {} }]);
});

/**
 * No number is ever below 0, so a query on this view would search on without giving a row.
 * Creating the view doesn't run it, but a single read during the import would hang the test.
 */
const ENDLESS = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT i AS key FROM n WHERE i < 0';

test.each([
  ['a computed column', ['ALTER TABLE groups ADD COLUMN computed AS (zeroblob(1000))']],
  ['an endless view as its users', ['DROP TABLE users', `CREATE VIEW users AS ${ENDLESS}`]],
  ['an endless view as its description', ['DROP TABLE meta_data', `CREATE VIEW meta_data AS ${ENDLESS}`]],
])('an archive with %s is refused unread', async (_, statements) => {
  const { take } = await forge(...statements);
  await expect(take()).rejects.toThrow(ProfileImportError);
});
