/*
 * Takes stock of a phone for tests: what its lists and books show, set against the files and rows
 * that are there. `of` gathers rows, listed contents and download queue once, then looks for the
 * page of each lesson shown. The shelf and the misleading lessons come from that snapshot, while
 * the searches for stray files and untold bytes also read the device when called. An inspection
 * therefore describes one moment, and a new one is needed after the phone has changed.
 */
import { firstValueFrom } from 'rxjs';
import type { Page } from '../../content-package/testing-page';
import type { ContentRow } from '../../content-upkeep/content-rows';
import { SdkContentUtil } from '../../content/content-util';
import { type Content, MimeType, State } from '../../content/types';
import { type Edition, LESSONS } from './school';
import type { Shelf } from './shelf';

const TYPES = ['TextBook', 'Course', 'Resource'];

/** What a phone shows, and what it holds. */
export class Inspection {
  /** Lessons of which pages are told something else than the files say. */
  readonly misleading: string[] = [];
  private readonly stored = new Set<string>();
  private readonly books: Content[];

  /**
   * Private because `stored` and `misleading` stay empty until openAll has run, which `of` sees
   * to.
   */
  private constructor(
    private readonly page: Page,
    private readonly volumes: string[],
    private readonly rows: Record<string, ContentRow>,
    private readonly listed: Content[],
    private readonly orders: Shelf['orders'],
  ) {
    this.books = listed.filter(({ mimeType }) => mimeType === MimeType.COLLECTION);
  }

  static async of(page: Page, hasCard: boolean): Promise<Inspection> {
    const { home, card, contents, downloads } = page.device;
    const queue = await firstValueFrom(downloads.getActiveDownloadRequests());
    const inspection = new Inspection(
      page,
      hasCard ? [home, card] : [home],
      await page.device.rows(),
      await firstValueFrom(contents.getContents({ contentTypes: TYPES })),
      new Map(queue.map(({ identifier, isChildContent }) => [identifier, isChildContent])),
    );
    await inspection.openAll();
    return inspection;
  }

  get shelf(): Shelf {
    const { books, stored, orders } = this;
    const editions = books.map(({ identifier }): [string, Edition] => {
      const { local_data } = this.rows[identifier];
      // Child nodes include parts of a book that aren't lessons; these are left out.
      const lessons = SdkContentUtil.getChildNodes(local_data).filter((part) => LESSONS.includes(part));
      return [identifier, { version: SdkContentUtil.getVersion(local_data), lessons }];
    });
    const own = this.listed.filter((each) => !books.includes(each)).map(({ identifier }) => identifier);
    return { books: new Map(editions), own: new Set(own), stored, orders };
  }

  /** Files that no list and no book shows. */
  async findStray(): Promise<string[]> {
    const { held } = this;
    const stray: string[] = [];
    for (const volume of this.volumes) {
      for (const path of await this.page.device.tree('', volume)) {
        const id = path.split('/')[1];
        // For content/poem/index.html the id is poem. Being held isn't enough: the row must point
        // to this very volume, so a second copy left on the other one counts as stray.
        const isInPlace = held.has(id) && `file://${this.rows[id].path}` === `${volume}content/${id}/`;
        // Of what was removed, lists keep the pictures.
        if (!isInPlace && !path.endsWith('cover.png')) stray.push(volume + path);
      }
    }
    return stray;
  }

  /** How much bigger the files are than the user is told, once all is added up. */
  async findUntoldBytes(): Promise<number> {
    // Read again to match the summary, which is asked for now as well. An id from the snapshot
    // that has no row any more is skipped.
    const rows = await this.page.device.rows();
    // The picture that is left of a lesson in a book isn't counted.
    const counted = [...this.held]
      .flatMap((id) => rows[id] ?? [])
      .filter((row) => row.content_state === State.ARTIFACT_AVAILABLE || row.size_on_device);
    const sizes = await this.page.files.sizes(counted.flatMap(({ path }) => path || []));
    const request = { paths: this.volumes };
    const summary = await firstValueFrom(this.page.device.contents.getContentSpaceUsageSummary(request));
    // Zero when both agree. Files of 500 bytes with 450 told give 50; a negative result means that
    // more was told than is there.
    return sum(sizes) - sum(summary.map(({ sizeOnDevice }) => sizeOnDevice));
  }

  /** What is in the list, with its parts. */
  private get held(): Set<string> {
    return new Set(
      this.listed.flatMap(({ identifier }) => [
        identifier,
        ...SdkContentUtil.getChildNodes(this.rows[identifier].local_data),
      ]),
    );
  }

  private async openAll(): Promise<void> {
    const { device, files } = this.page;
    const trees = this.books.map(({ identifier: contentId }) =>
      firstValueFrom(device.contents.getChildContents({ contentId })),
    );
    // The same lesson can appear several times, from the list and from each book. Each appearance
    // is checked, because each carries its own isAvailableLocally.
    const shown = [...this.listed, ...(await Promise.all(trees)).flatMap(nodesOf)];
    for (const { identifier, isAvailableLocally } of shown.filter((each) => LESSONS.includes(each.identifier))) {
      const page = `file://${this.rows[identifier].path}index.html`;
      // A page that can't be resolved counts as absent instead of ending the inspection.
      const isThere = !!(await files.resolve(page).catch(() => false));
      if (isThere) this.stored.add(identifier);
      // Catches both cases: a lesson offered without its page, and a page that is there but not
      // offered.
      if (isThere !== isAvailableLocally) this.misleading.push(identifier);
    }
  }
}

const sum = (sizes: number[]) => sizes.reduce((total, size) => total + size, 0);
/**
 * Flattens a tree with each parent before its children; a content without children gives just
 * itself.
 */
const nodesOf = (content: Content): Content[] => [content, ...(content.children ?? []).flatMap(nodesOf)];
