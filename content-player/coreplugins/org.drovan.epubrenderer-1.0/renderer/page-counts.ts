import type { Section } from '@likecoin/epub-ts';

/** How many pages each chapter has. The numbers of one size say nothing of another. */
export class PageCounts {
  /** Kept for each size: who turns the phone will turn it back. */
  private readonly sizes = new Map<string, Map<number, number>>();
  private counted = new Map<number, number>();
  /** As each chapter was last laid out, in whatever size. */
  private readonly latest = new Map<number, number>();

  constructor(private readonly chapters: Section[]) {}

  /** From now on, the book is laid out in this size. */
  begin(width: number, height: number): void {
    const size = `${width} ${height}`;
    this.counted = this.sizes.get(size) ?? new Map<number, number>();
    this.sizes.set(size, this.counted);
    for (const [chapter, pages] of this.counted) this.latest.set(chapter, pages);
  }

  set(chapter: number, pages: number): void {
    this.counted.set(chapter, pages);
    this.latest.set(chapter, pages);
  }

  /** The chapters of the reading order before this one, or all, that aren't counted in this size. */
  missing(before = Infinity): number[] {
    return this.inOrder(before).filter((chapter) => !this.counted.has(chapter));
  }

  /** The pages before this chapter, or all. A guess while a chapter is missing. */
  sum(before = Infinity): number {
    return this.inOrder(before).reduce((sum, chapter) => sum + (this.latest.get(chapter) ?? 0), 0);
  }

  private inOrder(before: number): number[] {
    return this.chapters.flatMap(({ linear, index }) => (linear && index! < before ? index! : []));
  }
}
