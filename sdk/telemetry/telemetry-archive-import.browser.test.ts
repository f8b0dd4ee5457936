/*
 * Runs archive imports against a real database instead of mocks. A helper writes archives by
 * copying the device's own database and replacing its packets, and the tests then import these
 * files through the telemetry service and compare the tables. The first test covers refusals, a
 * successful import and its repetition; the second damages an archive in one place per case and
 * counts what still gets in.
 */
import { files } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { beforeAll, expect, test, vi } from 'vitest';
import { DbServiceImpl } from '../db/db-service-impl';
import { DB_VERSION, migrations } from '../db/migrations';
import { MetaDataEntry } from '../db/schema';
import { telemetryServiceFor, TelemetrySurroundings } from './testing';

/**
 * Sixty packets are more than the import copies at once, so it needs portions of 50 and 10 before
 * an empty one ends it. Their event counts, 0 to 59, add up to the 1770 that the metadata states.
 */
const PACKETS = Array.from({ length: 60 }, (_, i) => ({
  msg_id: `m${i}`,
  data: String.fromCharCode(31, 139, 0, i),
  event_count: i,
  priority: 2,
}));
const db = new DbServiceImpl({ dbName: 'telemetry-import.db' }, DB_VERSION, migrations);

/** Writes the file that another device would hand over. */
async function writeArchive(name: string, metadata: Record<string, string>): Promise<void> {
  const path = files.externalCacheDirectory + name;
  // The copy brings the tables along, so only the metadata table has to be created. It also brings
  // the device's packets, which is why they are deleted below before the known ones go in.
  await db.copyDatabase(path);
  await db.open(path, async () => {
    await db.execute(MetaDataEntry.getCreateEntry(), true);
    for (const [key, value] of Object.entries(metadata)) {
      await db.insert({ table: 'meta_data', modelJson: { key, value }, useExternalDb: true });
    }
    await db.execute('DELETE FROM processed_telemetry', true);
    await Promise.all(
      PACKETS.map((modelJson) => db.insert({ table: 'processed_telemetry', modelJson, useExternalDb: true })),
    );
  });
}

beforeAll(async () => {
  await db.init();
  for (const table of ['telemetry', 'processed_telemetry', 'imported_metadata'])
    await db.execute(`DELETE FROM ${table}`);
});

test('the packets of an archive join those of this device, once', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const service = telemetryServiceFor(db, new TelemetrySurroundings());
  const importFrom = (name: string) =>
    firstValueFrom(service.importTelemetry({ sourceFilePath: files.externalCacheDirectory + name }));
  const columns = ['msg_id', 'data', 'event_count', 'priority'];
  const packets = () => db.read({ table: 'processed_telemetry', columns, orderBy: '_id' });
  const imports = () => db.read({ table: 'imported_metadata', columns: ['imported_id', 'device_id', 'count'] });

  const metadata = { export_id: 'e1', did: 'd1', events_count: '1770' };
  // Shares its export and device ids with the valid archive. Had the refused import left a record
  // of itself, the valid one would be turned away as imported before.
  await writeArchive('profiles.psa', { ...metadata, types: '["userprofile"]' });
  await writeArchive('telemetry.psa', { ...metadata, types: '["telemetry"]' });
  expect(await importFrom('missing.psa')).toBe(false);
  expect(await importFrom('profiles.psa')).toBe(false);
  expect([await packets(), await imports()]).toEqual([[], []]);

  // The second round is refused, and must leave neither doubled packets nor a second import
  // record.
  for (const isNew of [true, false]) {
    expect(await importFrom('telemetry.psa')).toBe(isNew);
    expect(await packets()).toEqual(PACKETS);
    expect(await imports()).toEqual([{ imported_id: 'e1', device_id: 'd1', count: 1770 }]);
  }
  // The one successful import also reported itself as an incoming share, which waits among the
  // ordinary events.
  const [{ event }] = await db.read<{ event: string }>({ table: 'telemetry' });
  expect(JSON.parse(event)).toMatchObject({
    eid: 'SHARE',
    edata: { dir: 'In', type: 'File', items: [{ origin: { id: 'd1', type: 'Device' }, id: 'e1', type: 'TELEMETRY' }] },
  });
});

test.each([
  ['a packet without data', "UPDATE processed_telemetry SET data = NULL WHERE msg_id = 'm1'", 59],
  ['a packet that is not compressed', "UPDATE processed_telemetry SET data = '{}' WHERE msg_id = 'm1'", 59],
  ['a count that is no number', "UPDATE processed_telemetry SET event_count = 'many' WHERE msg_id = 'm1'", 59],
  [
    'an id that no script can count to',
    "UPDATE processed_telemetry SET _id = 9007199254740993 WHERE msg_id = 'm1'",
    60,
  ],
  ['a view', 'CREATE VIEW anything AS SELECT 1', 0],
])('of an archive with %s only what can be sent is taken', async (name, forgery, taken) => {
  vi.spyOn(console, 'error').mockReturnValue();
  await db.execute('DELETE FROM processed_telemetry');
  // The name of the case serves as export id, since import records stay between cases and a
  // repeated id would be refused. Without events_count, the recorded count is 0.
  await writeArchive('forged.psa', { export_id: name, did: 'd1', types: '["telemetry"]' });
  const sourceFilePath = `${files.externalCacheDirectory}forged.psa`;
  await db.open(sourceFilePath, () => db.execute(forgery, true));
  const service = telemetryServiceFor(db, new TelemetrySurroundings());
  // One bad packet is left out and the other 59 arrive. The huge row id costs nothing, because the
  // import pages by position and never reads ids. The view makes it refuse the whole file.
  expect(await firstValueFrom(service.importTelemetry({ sourceFilePath }))).toBe(taken > 0);
  expect(await db.read({ table: 'processed_telemetry', columns: ['_id'] })).toHaveLength(taken);
});
