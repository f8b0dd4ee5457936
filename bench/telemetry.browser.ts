/*
 * Puts rows into the telemetry table in two ways, through the service and by direct inserts, and
 * times both along with the service's sync. All steps share one database, so their order matters:
 * what one leaves waiting is the load of the next. Filling happens outside the timed calls.
 */
import { firstValueFrom } from 'rxjs';
import { DbServiceImpl } from '@sdk/db/db-service-impl';
import { DB_VERSION, migrations } from '@sdk/db/migrations';
import { telemetryServiceFor, TelemetrySurroundings } from '@sdk/telemetry/testing';
import { time } from './measuring';

const FEW = 5_000;
const MANY = 50_000;

/** An event as the player sends them: some 700 characters. */
const eventText = (i: number) =>
  JSON.stringify({
    eid: 'INTERACT',
    ver: '3.0',
    mid: crypto.randomUUID(),
    ets: 1_583_417_229_000 + i,
    actor: { id: crypto.randomUUID(), type: 'User' },
    context: { channel: 'main', env: 'contentplayer', cdata: [{ id: crypto.randomUUID(), type: 'AttemptId' }] },
    edata: { type: 'TOUCH', subtype: 'choice', id: `stage-${i % 50}`, extra: { pos: [{ x: i % 400, y: i % 800 }] } },
    object: { id: `do_${i % 300}`, type: 'Content', version: '1', rollup: { l1: 'do_1', l2: 'do_2' } },
  });

/**
 * Storing and packing events while many are waiting. Every figure is a ratio of two measurements of this run:
 * near 1 means that a full device is as quick as an empty one.
 */
export async function benchTelemetry(): Promise<Record<string, number>> {
  const db = new DbServiceImpl({ dbName: 'telemetry-bench.db' }, DB_VERSION, migrations);
  await db.init();
  await db.execute('DELETE FROM telemetry');
  await db.execute('DELETE FROM processed_telemetry');
  const surroundings = new TelemetrySurroundings();
  surroundings.preferences['telemetry_auto_sync_mode'] = 'OFF';
  // The service works on the same database that the direct inserts fill, so its sync meets their
  // rows too.
  const service = telemetryServiceFor(db, surroundings);
  const request = { type: 'TOUCH', subType: 'tap', pageId: 'home', env: 'home', valueMap: { a: 1 } };

  const fill = (count: number) =>
    db.executeMany(
      'INSERT INTO telemetry (event, event_type, timestamp, priority) VALUES (?, ?, ?, ?)',
      Array.from({ length: count }, (_, i) => [eventText(i), 'INTERACT', i, 1]),
    );
  // Each event is awaited before the next, so this times 500 single writes in a row, comparable
  // with the 500 of `insertSome`.
  const storeSome = async () => {
    for (let i = 0; i < 500; i++) await firstValueFrom(service.interact(request));
  };
  const insertSome = async () => {
    for (let i = 0; i < 500; i++) {
      await db.insert({
        table: 'telemetry',
        modelJson: { event: eventText(i), event_type: 'INTERACT', timestamp: i, priority: 1 },
      });
    }
  };
  const pack = () => firstValueFrom(service.sync());

  // An untimed round first, so that one-time costs of storing and packing don't fall on the first
  // measurement.
  await storeSome();
  await pack();
  const inserting = await time(insertSome);
  await pack();
  const storingFirst = await time(storeSome);
  await pack();
  await fill(FEW);
  const packingFew = await time(pack);
  await fill(MANY);
  // This has to come between filling and packing, while the 50,000 rows are still waiting.
  const storingLast = await time(storeSome);
  const packingMany = await time(pack);
  // The storing figures divide times of 500 events each, so the counts cancel out. Packing is
  // divided by its number of rows first: 1 s for 5,000 and 10 s for 50,000 give 0.0002 / 0.0002 =
  // 1.
  return {
    'storing an event : a plain insert': storingFirst / inserting,
    'storing an event among 50,000 : the first one': storingLast / storingFirst,
    'packing an event of 50,000 : one of 5,000': packingMany / MANY / (packingFew / FEW),
  };
}
