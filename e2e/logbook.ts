import { type ConsoleMessage, expect } from '@playwright/test';
import type { QuorvelTelemetry } from '../sdk';
import { type App, isInitialised } from './app';
import { until } from './until';

type Event = QuorvelTelemetry.Telemetry;

/** The database itself copies each event that it stores, so the copy outlasts restarts and uploads and misses none. */
const KEEP_COPIES = [
  'CREATE TABLE logbook AS SELECT event FROM telemetry ORDER BY _id',
  'CREATE TRIGGER copy_event AFTER INSERT ON telemetry BEGIN INSERT INTO logbook VALUES (new.event); END',
];

/** What a story must have left on the server. */
interface KeyEvents {
  /** Subtypes of interactions; one that is named twice has happened twice. */
  deeds: string[];
  /** The lessons that were played, in their order. */
  plays: string[];
}

/** Follows one phone through a story: the telemetry that it stores, and what it writes to the console. */
export class Logbook {
  private readonly complaints: string[] = [];
  /**
   * The browser reports each request that fails: as long as the line is cut, and for the pictures of a book's lessons, which
   * come to the phone a moment after its outline.
   */
  private readonly provoked = [/ERR_INTERNET_DISCONNECTED/, /404 .*_app_file_.*\/cover\.svg/];

  private constructor(private readonly app: App) {
    app.page.context().on('console', (message) => this.hear(message));
  }

  /** Before the app's first upload. An app that isn't started yet is started. */
  static async open(app: App): Promise<Logbook> {
    const logbook = new Logbook(app);
    if (app.page.url() === 'about:blank') await app.start();
    await until(app.page, isInitialised);
    await app.withSdk(
      ({ dbService }, statements) =>
        dbService.transaction(async (db) => {
          for (const statement of statements) await db.execute(statement);
        }),
      KEEP_COPIES,
    );
    return logbook;
  }

  /** From now on the story makes requests fail, whose address or status matches this. */
  expectFailing(request: RegExp): void {
    this.provoked.push(request);
  }

  /** Waits until so many plays have ended. No user is so quick as to close the app before that. */
  async untilPlayed(count: number): Promise<void> {
    const ended = async () => (await this.stored()).filter((event) => isPlayers(event) && event.eid === 'END');
    await expect.poll(ended).toHaveLength(count);
  }

  /**
   * The user comes back into reach of the network and syncs. Then the server must have each event of this phone once and no
   * other, and the console must be clean. Answers the events.
   */
  async close({ deeds, plays }: KeyEvents): Promise<Event[]> {
    const { app } = this;
    await app.goOnline();
    await app.restart();
    await app.dataSync.open();
    const made = midsOf(await this.stored());
    await app.dataSync.landmark.click();
    const missing = async () => without(made, midsOf(await this.received()));
    await expect.poll(missing, 'events that the server has not got').toEqual([]);

    // The sync makes events of its own, which the next one may have sent by now.
    const events = await this.received();
    const mids = midsOf(events);
    expect(without(mids, midsOf(await this.stored())), 'events that the phone has not made').toEqual([]);
    // The server takes an event whose id it knows for a repetition.
    expect(repeated(made), 'ids that the phone gave to two events').toEqual([]);
    expect(repeated(mids), 'events that the server has twice').toEqual([]);

    const done = events.map(({ edata }) => edata['subtype'] as string).filter((subtype) => deeds.includes(subtype));
    expect.soft(done).toEqual(deeds);
    const played = events.filter((event) => isPlayers(event) && ['START', 'END'].includes(event.eid));
    expect
      .soft(played.map(({ eid, object }) => `${eid} ${object?.id}`))
      .toEqual(plays.flatMap((id) => [`START ${id}`, `END ${id}`]));
    expect.soft(this.complaints, 'errors and warnings in the console').toEqual([]);
    return events;
  }

  private hear(message: ConsoleMessage): void {
    if (!['error', 'warning'].includes(message.type())) return;
    const line = `${message.text()} (${message.location().url})`;
    const isProvoked = line.startsWith('Failed to load resource') && this.provoked.some((each) => each.test(line));
    if (!isProvoked) this.complaints.push(line);
  }

  private async stored(): Promise<Event[]> {
    const rows = await this.app.withSdk((sdk) =>
      sdk.dbService.execute<{ event: string }>('SELECT event FROM logbook ORDER BY rowid'),
    );
    return rows.map(({ event }) => JSON.parse(event));
  }

  private async received(): Promise<Event[]> {
    const reply = await this.app.page.request.get(`/_test/telemetry/${await this.app.deviceId()}`);
    return ((await reply.json()) as { events: Event[] }[]).flatMap(({ events }) => events);
  }
}

const isPlayers = ({ context }: Event) => !!context.pdata?.pid?.endsWith('.contentplayer');
const midsOf = (events: Event[]) => events.map(({ mid }) => mid);
const without = <T>(all: T[], others: T[]) => all.filter((each) => !others.includes(each));
const repeated = <T>(all: T[]) => all.filter((each, index) => all.indexOf(each) < index);
