/*
 * Takes telemetry packets through a whole round trip: one SDK instance exports them to a zip file,
 * a second one imports that file and sends them on. The other tests hand in requests and zip files
 * that have to be refused and look at what is left behind. `sdk` is set anew before each test, and
 * the helpers read it when they are called, so they follow when a test swaps the instance. Results
 * are judged by the progress records, the packet table and the workspace folders in the cache
 * directory.
 */
import { files } from '@platform/files';
import { gzipSync, strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { firstValueFrom, lastValueFrom, type Observable, toArray } from 'rxjs';
import { beforeEach, expect, inject, test } from 'vitest';
import type { QuorvelSdk } from '../quorvel-sdk';
import { insertPackets } from '../telemetry/packets';
import { startSdk } from '../testing/start-sdk';
import { ArchiveObjectType, type ArchiveProgress, InvalidRequestError, ObjectNotFoundError } from './types';

const objects = [{ type: ArchiveObjectType.TELEMETRY }];
/**
 * Gzipped JSON with a single event, the form in which a packet waits for its upload.
 */
const packetOf = (text: string) => gzipSync(strToU8(JSON.stringify({ events: [{ eid: 'LOG', text }] })));
let sdk: QuorvelSdk;

beforeEach(async () => {
  sdk = await startSdk(inject('platformUrl'));
});

const packets = () =>
  sdk.dbService.read({ table: 'processed_telemetry', columns: ['msg_id', 'data', 'event_count', 'priority'] });
/**
 * Workspaces are recognised by names of 36 hex digits and dashes, which leaves out the zip files
 * that the tests put into the same directory.
 */
const workspaces = async () =>
  (await files.readEntries(files.externalCacheDirectory)).filter(({ name }) => /^[\da-f-]{36}$/.test(name));
const all = <T>(stream: Observable<T>) => lastValueFrom(stream.pipe(toArray()));
/**
 * Joins the outer task with that of the telemetry, as in "BUILDING PREPARING". A dash means that
 * the map has no telemetry entry yet.
 */
const tasksOf = (records: ArchiveProgress<{ task: string }>[]) =>
  records.map(({ task, progress }) => `${task} ${progress.get(ArchiveObjectType.TELEMETRY)?.task ?? '-'}`);

test('the packets of one device are uploaded by another', async () => {
  const before = await workspaces();
  // The third id can't be a file name, so the exporter has to invent one and keep the id in `mid`
  // alone. The text outside ASCII and the binary string show that no byte changes on the way.
  const sent = ['first', 'second', '../manifest.json'].map((msg_id) => ({
    ...{ msg_id, data: strFromU8(packetOf(`पाठ ${msg_id}`), true), event_count: 1, priority: 1 },
  }));
  await insertPackets(sdk.dbService, sent);
  const exported = await all(sdk.archiveService.export({ objects }));
  expect(tasksOf(exported)).toEqual([
    ...['BUILDING VALIDATING', 'BUILDING PREPARING', 'BUILDING INITIALIZING'],
    ...sent.map(() => 'BUILDING BUILDING_BATCH'),
    ...['BUILDING', 'BUILDING_MANIFEST', 'COMPLETE', 'COMPLETE'].map((task) => `${task} OBJECT_ARCHIVE_COMPLETE`),
  ]);
  const filePath = exported.at(-1)!.filePath!;
  const entries = unzipSync(await files.readAsBytes(filePath));
  // `size` counts the characters of the stored binary string, one for each byte, so it equals the
  // length of the unzipped entry.
  const itemOf = (mid: string) => ({ file: mid, mid, eventsCount: 1, size: entries[mid].length, explodedSize: -1 });
  expect(JSON.parse(strFromU8(entries['manifest.json']))).toMatchObject({
    ...{ id: 'quorvel.data.archive', ver: '1.0', producer: { id: 'dev.app' } },
    archive: { count: 3, items: [{ mid: '../manifest.json' }, itemOf('second'), itemOf('first')] },
  });

  // The second device: of the first one's results, only `filePath` is used from here on.
  sdk = await startSdk(inject('platformUrl'));
  expect(tasksOf(await all(sdk.archiveService.import({ objects, filePath })))).toEqual([
    ...['EXTRACTING -', 'VALIDATING INITIALISING', 'VALIDATING INITIALISING', 'IMPORTING PREPARING'],
    ...sent.map(() => 'IMPORTING IMPORTING_BATCH'),
    ...['IMPORTING OBJECT_IMPORT_COMPLETE', 'COMPLETE INITIALISING'],
  ]);
  // The order matters too. The export lists the newest packet first and the import takes items
  // from the end, so they are inserted as first, second, ../manifest.json again.
  expect(await packets()).toEqual(sent);
  expect(await sdk.dbService.read({ table: 'telemetry', selection: "event_type = 'SHARE'" })).toHaveLength(1);
  // Neither the export nor the import may leave its workspace behind.
  expect(await workspaces()).toEqual(before);
  const { error } = await firstValueFrom(sdk.telemetryService.sync({ ignoreSyncThreshold: true }));
  expect([error, await packets()]).toEqual([undefined, []]);
});

test('requests that can not be met fail', async () => {
  const { archiveService } = sdk;
  await expect(all(archiveService.export({ objects }))).rejects.toThrow(ObjectNotFoundError);
  await expect(all(archiveService.export({ objects: [] }))).rejects.toThrow(InvalidRequestError);
  await expect(all(archiveService.import({ objects: [], filePath: '' }))).rejects.toThrow(InvalidRequestError);
  const profiles = [{ type: ArchiveObjectType.PROFILE }];
  await expect(all(archiveService.export({ objects: profiles }))).rejects.toThrow('To be implemented');
});

test("somebody else's zip file is refused before it is unpacked", async () => {
  const filePath = `${files.externalCacheDirectory}photos.zip`;
  await files.write(filePath, zipSync({ 'photo.jpg': strToU8('a photo') }));
  // A good import emits an EXTRACTING record first. `firstValueFrom` would resolve with it, so the
  // rejection proves that the failure comes before any record.
  const firstStep = firstValueFrom(sdk.archiveService.import({ objects, filePath }));
  await expect(firstStep).rejects.toThrow('Invalid');
});

/**
 * Matches the entry `good` in the zip file below, so that alone it could be imported.
 */
const GOOD = { file: 'good', mid: 'good', eventsCount: 1, objectType: 'telemetry', contentEncoding: 'gzip' };
/** Items are taken from the end: the good one would be first. */
const beside = (forged: object) => ({ archive: { items: [{ ...GOOD, file: 'other', ...forged }, GOOD] } });

// Each row has a name, a manifest, the expected message and, if needed, zip entries that replace
// or join the default ones. A string is written as the manifest unchanged. The huge packet is
// stored at level 0, because 6,000,000 zeros would otherwise shrink to a small file.
test.each<[string, object | string, string, Record<string, Uint8Array>?]>([
  ['a manifest that is no JSON', '{', 'Invalid manfiest.json'],
  ['no telemetry', { archive: { items: [null, { objectType: 'content' }] } }, 'Nothing to import'],
  ['no list of items', { archive: { items: 'all' } }, 'Nothing to import'],
  ['an unknown encoding', { archive: { items: [{ ...GOOD, contentEncoding: 'br' }] } }, 'Unknown content encoding br'],
  ['an item outside its folder', beside({ file: '../private.gz' }), 'Invalid item'],
  ['an item that is missing', beside({ file: 'missing' }), 'Invalid item'],
  ['one file named twice', beside({ file: 'good' }), 'Invalid item'],
  ['a count that is none', beside({ eventsCount: {} }), 'Invalid item'],
  ['an empty packet', beside({}), 'Invalid item', { other: new Uint8Array() }],
  ['a huge packet', beside({}), 'Invalid item', { other: gzipSync(new Uint8Array(6e6), { level: 0 }) }],
  ['an entry outside its folder', beside({}), 'leaves its folder', { '../planted': packetOf('') }],
])('an archive with %s plants nothing', async (_, manifest, message, entries = {}) => {
  const before = await workspaces();
  const filePath = `${files.externalCacheDirectory}forged.zip`;
  const text = typeof manifest === 'string' ? manifest : JSON.stringify(manifest);
  // Gives `../private.gz` a readable packet to point at, so that the item has to fail for its path
  // and not because the file is missing.
  await files.write(`${files.externalCacheDirectory}private.gz`, packetOf('private'));
  await files.write(
    filePath,
    zipSync({ 'manifest.json': strToU8(text), good: packetOf('a'), other: packetOf('b'), ...entries }),
  );
  await expect(all(sdk.archiveService.import({ objects, filePath }))).rejects.toThrow(message);
  // No packet at all, not even the good one, and no workspace that wasn't there before.
  expect([await packets(), await workspaces()]).toEqual([[], before]);
});
