import { lesson, packageOf, PARENT } from '../../content-package/testing';
import { type ContentData, MimeType } from '../../content/types';

/** A version of a book or course. */
export interface Edition {
  version: number;
  lessons: string[];
  isFromFile?: boolean;
}

export const LESSONS = ['sums', 'shapes', 'dice', 'maps', 'poem', 'song'];
const COLLECTIONS: Record<string, string[]> = {
  maths: ['sums', 'shapes', 'dice'],
  games: ['dice', 'maps', 'song'],
  course: ['shapes', 'dice', 'poem'],
};
export const SEARCH = '/content/v1/search';
export const BOOKS = Object.keys(COLLECTIONS);
const isBook = (id: string) => id in COLLECTIONS;

/** Each version lacks another lesson, and the first of a round lacks none. */
export function editionOf(id: string, version: number): Edition | undefined {
  if (!isBook(id)) return undefined;
  const all = COLLECTIONS[id];
  return { version, lessons: all.filter((_, i) => (version + i) % (all.length + 1)) };
}

/** What the school system offers, at first in version 1. */
export class School {
  private readonly versions = new Map<string, number>();
  isReachable = true;
  private readonly uploaded = new Set<string>();

  constructor(
    private readonly server: string,
    /** Begins the names of its packages, so that each phone has a school system of its own. */
    private readonly prefix: string,
  ) {}

  versionOf(id: string): number {
    return this.versions.get(id) ?? 1;
  }

  publish(id: string): void {
    this.versions.set(id, this.versionOf(id) + 1);
  }

  /** Takes the place of the server where a page searches for contents by their ids. */
  answer(page: Window): void {
    const { fetch } = page;
    page.fetch = async (input, init) => {
      if (!String(input).endsWith(SEARCH)) return fetch(input, init);
      if (!this.isReachable) throw new TypeError('The line is dead.');
      const { request } = JSON.parse(String(init?.body));
      const content = await Promise.all(request.filters.identifier.map((id: string) => this.offer(id)));
      return Response.json({ result: { content } });
    };
  }

  private async offer(identifier: string): Promise<Partial<ContentData>> {
    const pkgVersion = this.versionOf(identifier);
    const name = `${this.prefix}-${identifier}-${pkgVersion}.vkar`;
    if (!this.uploaded.has(name)) {
      const bytes = isBook(identifier) ? bookOf(identifier, pkgVersion, true) : lesson(identifier, pkgVersion).package;
      const body = JSON.stringify({ name, base64: btoa(String.fromCharCode(...bytes)) });
      await fetch(`${this.server}/_test/packages`, { method: 'POST', body });
      this.uploaded.add(name);
    }
    const mimeType = isBook(identifier) ? MimeType.COLLECTION : MimeType.HTML;
    return { identifier, mimeType, pkgVersion, downloadUrl: `${this.server}/_test/packages/${name}` };
  }
}

/** The package of a book, whose lessons stand in other chapters with each version. An outline lacks their files. */
export function bookOf(identifier: string, pkgVersion: number, isOutline = false): Uint8Array {
  const { lessons } = editionOf(identifier, pkgVersion)!;
  // An outline names its lessons as they are offered now.
  const parts = lessons.map((id) =>
    lesson(id, isOutline ? 1000 : 1, { ...PARENT, ...(isOutline && { contentDisposition: 'attachment' }) }),
  );
  const chapters = [0, 1].map((rest) => ({
    ...{ identifier: `${identifier}-${rest + 1}`, name: 'Chapter', mimeType: MimeType.COLLECTION, ...PARENT },
    children: lessons.filter((_, i) => (pkgVersion + i) % 2 === rest).map((id, index) => ({ identifier: id, index })),
  }));
  const chapterIds = chapters.map((chapter) => chapter.identifier);
  const root: Partial<ContentData> = {
    ...{ identifier, name: `Book ${identifier}`, mimeType: MimeType.COLLECTION, pkgVersion },
    contentType: identifier === 'course' ? 'Course' : 'TextBook',
    children: chapterIds.map((id, index) => ({ identifier: id, index })),
    childNodes: [...chapterIds, ...lessons],
  };
  const entries = parts.flatMap((part) => Object.entries(part.entries));
  return packageOf(
    [root, ...chapters, ...parts.map(({ item }) => item)],
    Object.fromEntries(entries.filter(([path]) => !isOutline || path.endsWith('.png'))),
  );
}
