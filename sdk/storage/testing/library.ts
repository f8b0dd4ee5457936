import { concatMap, EMPTY, filter, firstValueFrom, takeWhile, timer, toArray } from 'rxjs';
import { expect } from 'vitest';
import type { SdkConfig } from '../../config';
import { book, lesson, packageOf, PARENT } from '../../content-package/testing';
import { type Page, startPage } from '../../content-package/testing-page';
import { MimeType } from '../../content/types';
import { type DownloadProgress, type DownloadRequest, DownloadStatus } from '../../download/types';
import { leaveFree, setQuota } from '../../testing/quota';
import { Inspection } from './inspection';
import { BOOKS, bookOf, editionOf, LESSONS, School, SEARCH } from './school';
import {
  BARE,
  bookCame,
  cancelled,
  type Change,
  describe,
  joined,
  lessonCame,
  ordered,
  parted,
  removed,
  type Shelf,
} from './shelf';

interface Step {
  name: string;
  run(): Promise<unknown>;
  /** What may come of it. They are asked when it has run. */
  outcomes?: Change[];
  /** Nothing else happens meanwhile. */
  isAlone?: boolean;
  /** It asks the server. */
  isOrder?: boolean;
  isRemoval?: boolean;
}

const unchanged: Change = (shelf) => shelf;

/** The same seed gives the same throws, each from 0 up to, but without, 1. */
function diceOf(seed: number): () => number {
  return () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let mixed = Math.imul(seed ^ (seed >>> 15), seed | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** A phone with a card, and what its user knows of it. Packages arrive when a step lets them. */
export class Library {
  readonly log: string[] = [];
  private readonly dice: () => number;
  private readonly school: School;
  private page!: Page;
  /** What the phone may hold now: of what was interrupted, the user can't know. */
  private shelves: Shelf[] = [BARE];
  /** What went with the card, while that is out. */
  private away?: Shelf;
  /** Lessons that it left on the phone without a book. */
  private orphans: string[] = [];
  /** While it is false, the phone doesn't hear how its downloads are getting on. */
  private isLineOpen = false;

  private constructor(
    private readonly sdkConfig: SdkConfig,
    private readonly name: string,
    seed: number,
  ) {
    this.dice = diceOf(seed);
    this.school = new School(sdkConfig.apiConfig.host, name);
  }

  static async open(sdkConfig: SdkConfig, seed: number): Promise<Library> {
    const library = new Library(sdkConfig, `library-${crypto.randomUUID()}`, seed);
    await library.start();
    await library.page.device.insertCard();
    await library.startAnew();
    return library;
  }

  async step(): Promise<void> {
    const [shelf] = this.shelves;
    let step: Step | undefined;
    while (!step) step = await this.choose(shelf);
    if (!step.isAlone && this.chance(0.15)) return step.isOrder ? this.killOrder(step, shelf) : this.kill(step, shelf);
    if (step.isOrder && this.chance(0.1)) return this.loseLine(step);
    if (!step.isAlone && this.chance(0.1)) return this.fill(step, shelf);
    const other = step.isAlone || this.chance(0.8) ? undefined : await this.choose(shelf);
    if (!other || other.isAlone || other.name === step.name) {
      this.log.push(step.name);
      await step.run();
      this.shelves = outcomesOf(step).map((change) => change(shelf));
      return;
    }
    this.log.push(`${step.name}, and meanwhile ${other.name}`);
    await Promise.all([step.run(), other.run()]);
    const pairs = outcomesOf(step).flatMap((one) => outcomesOf(other).map((two) => [one, two]));
    this.shelves = pairs.flatMap(([one, two]) => [two(one(shelf)), one(two(shelf))]);
  }

  /** Every file belongs to what a list shows or a book holds, the figure is that of the files, and nothing wanted is gone. */
  async check(): Promise<void> {
    const story = this.log.join('\n');
    const inspection = await Inspection.of(this.page, !this.away);
    expect(inspection.misleading, story).toEqual([]);
    const found = describe(inspection.shelf);
    const known = this.shelves.find((each) => describe(each).join() === found.join());
    if (!known) expect(found, story).toEqual(describe(this.shelves[0]));
    this.shelves = [known!];
    // An outline stays until its pictures have been taken out of it.
    await expect.poll(() => inspection.findStray(), { message: story }).toEqual([]);
    await expect.poll(() => inspection.findUntoldBytes(), { message: story }).toBe(0);
  }

  //#region What happens
  private pick<T>(choices: Iterable<T>): T | undefined {
    const list = [...choices];
    return list[Math.floor(this.dice() * list.length)];
  }

  private chance(probability: number): boolean {
    return this.dice() < probability;
  }

  /** Nothing when what was thrown can't be done now. */
  private async choose(shelf: Shelf): Promise<Step | undefined> {
    const steps = [
      ...[() => this.order(), () => this.order(), () => this.orderInside(shelf), () => this.orderInside(shelf)],
      ...[() => this.receive(), () => this.receive(), () => this.receive(), () => this.receive()],
      ...[() => this.remove(shelf), () => this.removeSeveral(shelf), () => this.removeInside(shelf)],
      ...[() => this.cancel(shelf), () => this.publish(), () => this.takeFile(), () => this.takeFile()],
      ...[() => this.takeForgery(shelf), () => this.takeForgery(shelf), () => this.receiveTwice(shelf)],
      ...[() => this.move(), () => this.turnCard(shelf), () => this.restart()],
    ];
    return this.pick(steps)!();
  }

  private order(): Step {
    return this.orderOf([this.pick(this.chance(0.6) ? BOOKS : LESSONS)!], false);
  }

  /** All that a book lacks, or one of its lessons. */
  private orderInside({ books, stored }: Shelf): Step | undefined {
    const lessons = this.pick(books.values())?.lessons ?? [];
    const ids = this.chance(0.6) ? lessons.filter((id) => !stored.has(id)) : [this.pick(lessons) ?? []].flat();
    return ids.length ? this.orderOf(ids, true) : undefined;
  }

  private orderOf(ids: string[], isChildContent: boolean): Step {
    return {
      name: `order ${ids.join(', ')}${isChildContent ? ' inside a book' : ''}`,
      run: () => {
        const { device } = this.page;
        const entry = { isChildContent, destinationFolder: device.storage.getStorageDestinationDirectoryPath()! };
        const contentImportArray = ids.map((contentId) => ({ contentId, ...entry }));
        return firstValueFrom(device.contents.importContent({ contentImportArray, contentStatusArray: ['Live'] }));
      },
      outcomes: [ordered(ids, isChildContent)],
      isOrder: true,
    };
  }

  /** Lets one package arrive. */
  private async receive(): Promise<Step | undefined> {
    const queue = await firstValueFrom(this.page.device.downloads.getActiveDownloadRequests());
    if (!queue.length) return undefined;
    return {
      name: 'receive a package',
      run: () => this.openLine(queue),
      // The other step may have taken it back.
      outcomes: queue.map(({ identifier, isChildContent, contentMeta }) => (shelf) => {
        if (!shelf.orders.has(identifier)) return shelf;
        const came = BOOKS.includes(identifier)
          ? bookCame(identifier, contentMeta!.pkgVersion!, false)
          : lessonCame(identifier, isChildContent);
        return cancelled([identifier])(came(shelf));
      }),
    };
  }

  /** Until one package has arrived, or was taken back. */
  private async openLine(queue: DownloadRequest[]): Promise<void> {
    const { downloads } = this.page.device;
    const isOneGone = filter((now: DownloadRequest[]) =>
      queue.some(({ identifier }) => !now.some((each) => each.identifier === identifier)),
    );
    const progress$ = timer(0, 20).pipe(concatMap(() => downloads.getLastProgress()));
    // A download that finds no room keeps its place until it is cancelled.
    const cancelling = progress$
      .pipe(
        takeWhile(() => this.page.device.downloads === downloads),
        concatMap((last) => (last?.status === DownloadStatus.STATUS_FAILED ? downloads.cancel(last) : EMPTY)),
      )
      .subscribe();
    this.isLineOpen = true;
    await firstValueFrom(downloads.getActiveDownloadRequests().pipe(isOneGone));
    this.isLineOpen = false;
    cancelling.unsubscribe();
    // When one was taken back, another may have arrived meanwhile.
    const lanes$ = timer(0, 20).pipe(concatMap(() => downloads.getLastProgress().pipe(toArray())));
    const hasArrived = (last?: DownloadProgress) => last?.status === DownloadStatus.STATUS_SUCCESSFUL;
    await firstValueFrom(lanes$.pipe(filter((lanes) => !lanes.some(hasArrived))));
  }

  private cancel({ orders }: Shelf): Step | undefined {
    const ids = this.chance(0.3) ? [...orders.keys()] : [this.pick(orders.keys()) ?? []].flat();
    if (!ids.length) return undefined;
    return {
      name: `cancel ${ids.join(', ')}`,
      run: () => firstValueFrom(this.page.device.downloads.cancelEach(ids)),
      outcomes: [cancelled(ids)],
    };
  }

  private publish(): undefined {
    const id = this.pick([...BOOKS, ...LESSONS])!;
    this.school.publish(id);
    this.log.push(`a new version of ${id} is out`);
  }

  /** A package from another phone, which may have an older version. */
  private takeFile(id = this.pick([...BOOKS, ...LESSONS])!): Step {
    const version = Math.max(1, this.school.versionOf(id) - Math.round(this.dice()));
    const isBook = BOOKS.includes(id);
    return {
      name: `take ${id} ${version} from another phone`,
      run: () => this.page.device.import(isBook ? bookOf(id, version) : lesson(id, version).package),
      outcomes: isBook ? bookFileCame(id, version) : [lessonCame(id, false)],
    };
  }

  /** A stranger's file with the id of something that is here. It may bring a later version, but takes nothing away. */
  private takeForgery({ books, own }: Shelf): Step | undefined {
    const id = this.pick([...books.keys(), ...own]);
    if (!id) return undefined;
    const isBook = BOOKS.includes(id);
    const hidden = { ...PARENT, objectType: 'Library' };
    const forgeries: [string, Uint8Array, Change[]][] = [
      [
        'hidden',
        isBook
          ? packageOf([{ identifier: id, mimeType: MimeType.COLLECTION, ...hidden }])
          : lesson(id, 9999, hidden).package,
        [unchanged],
      ],
      ['other', isBook ? lesson(id, 9999).package : book(id, ['forged'], 9999), [unchanged]],
      ['later', isBook ? bookOf(id, 9999) : lesson(id, 999).package, isBook ? bookFileCame(id, 9999) : [unchanged]],
    ];
    const [kind, bytes, outcomes] = this.pick(forgeries)!;
    return {
      name: `take a forged ${id} (${kind}) from a stranger`,
      run: () => this.page.device.import(bytes),
      outcomes,
      isAlone: true,
    };
  }

  /** A book that is on its way comes from another phone meanwhile. */
  private async receiveTwice({ orders }: Shelf): Promise<Step | undefined> {
    const id = this.pick([...orders.keys()].filter((each) => BOOKS.includes(each)));
    const arrival = id && (await this.receive());
    if (!arrival) return undefined;
    const file = this.takeFile(id);
    return {
      name: `${arrival.name}, and meanwhile ${file.name}`,
      run: () => Promise.all([arrival.run(), file.run()]),
      get outcomes() {
        const pairs = outcomesOf(arrival).flatMap((one) => outcomesOf(file).map((two) => [one, two]));
        return pairs.flatMap(([one, two]): Change[] => [(shelf) => two(one(shelf)), (shelf) => one(two(shelf))]);
      },
      isAlone: true,
    };
  }

  private remove({ books, own }: Shelf): Step | undefined {
    const id = this.pick([...books.keys(), ...own]);
    return id ? this.removalOf(id, false) : undefined;
  }

  private removeInside({ books }: Shelf): Step | undefined {
    const id = this.pick(this.pick(books.values())?.lessons ?? []);
    return id ? this.removalOf(id, true) : undefined;
  }

  private removalOf(id: string, isInside: boolean): Step {
    return {
      name: `remove ${id}${isInside ? ' inside a book' : ''}`,
      run: () => this.page.device.delete(id, isInside),
      outcomes: [removed(id)],
      isRemoval: true,
    };
  }

  private removeSeveral({ books, own }: Shelf): Step | undefined {
    const ids = [...books.keys(), ...own].filter(() => this.chance(0.5));
    if (!ids.length) return undefined;
    return {
      name: `remove ${ids.join(', ')} one after the other`,
      run: async () => {
        const contentDeleteList = ids.map((contentId) => ({ contentId, isChildContent: false }));
        await firstValueFrom(this.page.device.contents.enqueueContentDelete({ contentDeleteList }));
        await this.endOfRemovals();
      },
      outcomes: [(shelf) => ids.reduce((rest, id) => removed(id)(rest), shelf)],
      isRemoval: true,
    };
  }

  private endOfRemovals() {
    const isEmpty = filter((queue: unknown[]) => !queue.length);
    return firstValueFrom(this.page.device.contents.getContentDeleteQueue().pipe(isEmpty));
  }

  private move(): Step | undefined {
    const { home, card, storage } = this.page.device;
    if (this.away) return undefined;
    const destinationFolder = storage.getStorageDestinationDirectoryPath() === home ? card : home;
    const request = { contentIds: [], destinationFolder, shouldMergeInDestination: true };
    return {
      name: `move to the ${destinationFolder === card ? 'card' : 'phone'}`,
      run: () => firstValueFrom(storage.transferContents(request)),
    };
  }

  private restart(): Step {
    return { name: 'restart', run: () => this.startAnew(), isAlone: true };
  }

  private turnCard(shelf: Shelf): Step {
    return this.away ? this.putCardIn(this.away) : this.takeCardOut(shelf);
  }

  private takeCardOut(shelf: Shelf): Step {
    let left = shelf;
    return {
      name: 'card out',
      run: async () => {
        const { device, files } = this.page;
        const rows = Object.values(await device.rows());
        const gone = rows.flatMap(({ identifier, path }) => (path?.includes('/sdcard/') ? identifier : []));
        ({ left, away: this.away, orphans: this.orphans } = parted(shelf, new Set(gone)));
        await files.move(device.card, files.externalCacheDirectory);
        await this.startAnew();
      },
      outcomes: [() => left],
      isAlone: true,
    };
  }

  private putCardIn(away: Shelf): Step {
    return {
      name: 'card in',
      run: async () => {
        const { device, files } = this.page;
        await files.move(files.externalCacheDirectory + device.name, `${device.card}..`);
        this.away = undefined;
        await this.startAnew();
      },
      // One that came once more meanwhile may stay in the list.
      outcomes: subsetsOf(this.orphans).map((orphans) => (shelf) => joined(shelf, away, orphans)),
      isAlone: true,
    };
  }

  private async kill(step: Step, shelf: Shelf): Promise<void> {
    const { qvutility, files, killAt } = this.page;
    const operation = this.pick(['rm', 'writeFile', 'copyDirectory', 'move'] as const)!;
    this.log.push(`${step.name}, killed at ${operation}`);
    const killed = operation === 'move' ? killAt(files, operation) : killAt(qvutility, operation);
    await Promise.race([killed, step.run()]);
    await this.start();
    this.shelves = outcomesOf(step).flatMap((change) => halvesOf(shelf, change(shelf)));
  }

  /** What was ordered is known, although the server has never answered. */
  private async killOrder(step: Step, shelf: Shelf): Promise<void> {
    this.log.push(`${step.name}, killed before the server answers`);
    const isSearch = (input: unknown) => String(input).endsWith(SEARCH);
    await Promise.race([this.page.killAt(this.page.window, 'fetch', isSearch), step.run()]);
    await this.start();
    this.shelves = outcomesOf(step).map((change) => change(shelf));
  }

  private async loseLine(step: Step): Promise<void> {
    this.log.push(`${step.name}, without a line`);
    this.school.isReachable = false;
    await expect(step.run()).rejects.toThrow();
    this.school.isReachable = true;
  }

  /** Somewhere in its work there is no room any more, which keeps nobody from removing things. */
  private async fill(step: Step, shelf: Shelf): Promise<void> {
    const free = Math.round(this.dice() * 5000);
    this.log.push(`${step.name}, with ${free} bytes free`);
    await leaveFree(free);
    const ends = step.run().finally(() => setQuota());
    await (step.isRemoval ? ends : ends.catch(() => undefined));
    await this.startAnew();
    if (step.isRemoval) this.shelves = outcomesOf(step).map((change) => change(shelf));
    else this.shelves = outcomesOf(step).flatMap((change) => halvesOf(shelf, change(shelf)));
  }

  /** Kills the page that is there. */
  private async start(): Promise<void> {
    this.isLineOpen = false;
    this.page = await startPage(this.sdkConfig, this.name, (page) => {
      this.school.answer(page);
      const { setInterval } = page;
      page.setInterval = ((run: () => void) => setInterval(() => this.isLineOpen && run(), 10)) as never;
    });
    const { downloadManager } = this.page;
    const query = downloadManager.query.bind(downloadManager);
    downloadManager.query = async (id) => {
      const entry = await query(id);
      return this.isLineOpen ? entry : undefined;
    };
    await this.settle();
  }

  /** Faster than a page of its own. */
  private async startAnew(): Promise<void> {
    this.page.device.stop();
    this.page = { ...this.page, device: await this.page.startDevice() };
    await this.settle();
  }

  /** Waits for what a start does by itself. */
  private async settle(): Promise<void> {
    await firstValueFrom(this.page.device.storage.scanStorage());
    await this.endOfRemovals();
    const isLookedUp = filter((queue: DownloadRequest[]) => queue.every(({ lookUp }) => !lookUp));
    await firstValueFrom(this.page.device.downloads.getActiveDownloadRequests().pipe(isLookedUp));
  }
  //#endregion
}

/** The queue of downloads is a store of its own: it may be told, and the contents not yet, or the other way round. */
const halvesOf = (before: Shelf, after: Shelf): Shelf[] => [
  after,
  before,
  { ...after, orders: before.orders },
  { ...before, orders: after.orders },
];
/** Itself first. */
const subsetsOf = ([first, ...rest]: string[]): string[][] =>
  first ? subsetsOf(rest).flatMap((subset) => [[first, ...subset], subset]) : [[]];
/** The lessons that came with it are fetched no more, unless other versions were ordered. */
const bookFileCame = (id: string, version: number): Change[] =>
  subsetsOf(editionOf(id, version)!.lessons).map((current) => (shelf) => {
    const next = bookCame(id, version, true)(shelf);
    return cancelled(current.filter((each) => next.orders.get(each) && next.stored.has(each)))(next);
  });
const outcomesOf = ({ outcomes = [unchanged] }: Step) => outcomes;
