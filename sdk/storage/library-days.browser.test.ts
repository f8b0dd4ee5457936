import { firstValueFrom } from 'rxjs';
import { expect, inject, test } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { book, lesson } from '../content-package/testing';
import { type Page, startPage } from '../content-package/testing-page';
import { SdkContentUtil } from '../content/content-util';
import { State } from '../content/types';

const { sdkConfig } = createServices(inject('platformUrl'));
const STEPS = 20;

const LESSONS = ['sums', 'shapes', 'dice', 'maps', 'poem'];
const BOOKS: Record<string, string[]> = { maths: ['sums', 'shapes', 'dice'], games: ['dice', 'maps'] };

/** The same seed gives the same throws, each from 0 up to, but without, 1. */
function diceOf(seed: number): () => number {
  return () => {
    seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31;
    return seed / 2 ** 31;
  };
}

/** A phone with a card, and what its user knows of it. */
class Library {
  readonly log: string[] = [];
  /** What the user has downloaded and not removed. */
  private readonly wanted = new Set<string>();
  private readonly versions: Record<string, number> = {};
  private touched?: string;
  private isCardIn = true;

  private constructor(
    private page: Page,
    private readonly dice: () => number,
  ) {}

  static async open(seed: number): Promise<Library> {
    const page = await startPage(sdkConfig, `library-${crypto.randomUUID()}`);
    await page.device.insertCard();
    const library = new Library(page, diceOf(seed));
    await library.restart();
    return library;
  }

  async step(): Promise<void> {
    const steps = [
      ...[() => this.move(), () => this.turnCard(), () => this.restart(), () => this.kill()],
      ...[() => this.remove(), () => this.removeInside(), () => this.downloadInside()],
      ...[() => this.download(), () => this.download(), () => this.download()],
    ];
    await this.pick(steps)();
  }

  /** Every file belongs to what a list shows or a book holds, the figure is that of the files, and nothing wanted is gone. */
  async check(): Promise<void> {
    const { device, files } = this.page;
    const story = this.log.join('\n');
    const rows = await device.rows();
    const listed = await this.listed();
    const held = listed.flatMap((id) => [id, ...SdkContentUtil.getChildNodes(rows[id].local_data)]);
    const volumes = this.isCardIn ? [device.home, device.card] : [device.home];
    const paths = (await Promise.all(volumes.map((volume) => device.tree('', volume)))).flat();
    // Of what was removed, lists keep the pictures.
    expect(
      paths.filter((path) => !held.includes(path.split('/')[1]) && !path.endsWith('cover.png')),
      story,
    ).toEqual([]);
    if (this.isCardIn) expect(listed, story).toEqual([...this.wanted].sort());

    // The picture that is left of a lesson in a book isn't counted.
    const counted = held
      .flatMap((id) => rows[id] ?? [])
      .filter((row) => row.content_state === State.ARTIFACT_AVAILABLE || row.size_on_device);
    const sizes = await files.sizes(counted.flatMap(({ path }) => path || []));
    const usage = async () => {
      const summary = await firstValueFrom(device.contents.getContentSpaceUsageSummary({ paths: volumes }));
      return summary.reduce((sum, { sizeOnDevice }) => sum + sizeOnDevice, 0);
    };
    await expect.poll(usage, { message: story }).toBe(sizes.reduce((sum, size) => sum + size, 0));
  }

  private pick<T>(choices: T[]): T {
    return choices[Math.floor(this.dice() * choices.length)];
  }

  private async listed(): Promise<string[]> {
    const found = await firstValueFrom(this.page.device.contents.getContents({}));
    return found.map(({ identifier }) => identifier).sort();
  }

  private async download(): Promise<void> {
    if (!this.isCardIn) return;
    const id = this.pick([...LESSONS, ...Object.keys(BOOKS), ...Object.keys(BOOKS)]);
    // The same again, or the next version, in which a book has lost a lesson and got back another.
    const version = (this.versions[id] ?? 1) + Math.round(this.dice());
    this.versions[id] = version;
    this.log.push(`download ${id} ${version}`);
    this.touched = id;
    const lessons = BOOKS[id]?.filter((_, i, all) => (version + i) % (all.length + 1));
    await this.page.device.import(lessons ? book(id, lessons, version) : lesson(id, version).package);
    this.wanted.add(id);
  }

  private async downloadInside(): Promise<void> {
    const id = this.pick(await this.parts());
    if (!id) return;
    this.log.push(`download inside ${id}`);
    await this.page.device.import(lesson(id).package, true);
  }

  private async remove(): Promise<void> {
    const id = this.pick(await this.listed());
    if (!id) return;
    this.log.push(`remove ${id}`);
    this.touched = id;
    await this.page.device.delete(id);
    this.wanted.delete(id);
  }

  private async removeInside(): Promise<void> {
    const id = this.pick(await this.parts());
    if (!id) return;
    this.log.push(`remove inside ${id}`);
    await this.page.device.delete(id, true);
    this.wanted.delete(id);
  }

  /** The lessons of the books that are listed. */
  private async parts(): Promise<string[]> {
    const rows = await this.page.device.rows();
    const named = (await this.listed()).flatMap((id) => SdkContentUtil.getChildNodes(rows[id].local_data));
    return named.filter((id) => LESSONS.includes(id));
  }

  private async move(): Promise<void> {
    const { device } = this.page;
    if (!this.isCardIn) return;
    const isHome = device.storage.getStorageDestinationDirectoryPath() === device.home;
    this.log.push(`move to ${isHome ? 'card' : 'phone'}`);
    const request = { contentIds: [], destinationFolder: isHome ? device.card : device.home };
    await firstValueFrom(device.storage.transferContents({ ...request, shouldMergeInDestination: true }));
  }

  private async turnCard(): Promise<void> {
    const { device, files } = this.page;
    this.log.push(this.isCardIn ? 'card out' : 'card in');
    if (this.isCardIn) await files.move(device.card, files.externalCacheDirectory);
    else await files.move(files.externalCacheDirectory + device.name, `${device.card}..`);
    this.isCardIn = !this.isCardIn;
    await this.restart();
  }

  private async restart(): Promise<void> {
    this.log.push('restart');
    await firstValueFrom(this.page.device.storage.onInit());
    await firstValueFrom(this.page.device.storage.scanStorage());
  }

  private async kill(): Promise<void> {
    const { qvutility, files } = this.page;
    const operation = this.pick(['rm', 'writeFile', 'copyDirectory', 'move'] as const);
    this.log.push(`kill at ${operation}`);
    const killed = operation === 'move' ? this.page.killAt(files, operation) : this.page.killAt(qvutility, operation);
    const work = this.pick([() => this.download(), () => this.move(), () => this.remove()]);
    this.touched = undefined;
    await Promise.race([killed, work()]);
    this.page = await startPage(sdkConfig, this.page.device.name);
    await this.restart();
    if (!this.touched) return;
    // It came to its end, or never began.
    const isListed = (await this.listed()).includes(this.touched);
    this.wanted[isListed ? 'add' : 'delete'](this.touched);
  }
}

test('after each step of a long day, the phone holds what its user sees', async () => {
  const library = await Library.open(2);
  for (let step = 0; step < STEPS; step++) {
    await library.step();
    await library.check();
  }
});
