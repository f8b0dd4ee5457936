import type { DownloadRequest } from './types';

/** The books and courses that a lesson comes for. */
function booksOf({ identifier, isChildContent, collections = [], rollUp }: DownloadRequest): string[] {
  const books = isChildContent && rollUp?.l1 ? [...collections, rollUp.l1] : collections;
  return books.filter((each) => each !== identifier);
}

/** All books and courses that lessons of the queue come for. */
export const booksIn = (queue: readonly DownloadRequest[]): string[] => [...new Set(queue.flatMap(booksOf))];

/** What the queue's lessons have to do with the books that they were ordered for. */
export class BookParts {
  private readonly queued: ReadonlySet<string>;
  private readonly outlines: string[];

  /** `present`: those of the books that are on the device, if that is known. */
  constructor(
    queue: readonly DownloadRequest[],
    private readonly present?: ReadonlySet<string>,
  ) {
    this.queued = new Set(queue.map(({ identifier }) => identifier));
    this.outlines = queue.flatMap(({ identifier, isOutline }) => (isOutline ? identifier : []));
  }

  /** Only when one of its books is stored does a lesson come as a part of it. Where none is named, it may be any. */
  isEarly(request: DownloadRequest): boolean {
    const named = booksOf(request);
    const books = named.length || !request.isChildContent ? named : this.outlines;
    return books.some((each) => this.queued.has(each)) && !books.some((each) => this.present?.has(each));
  }

  /** Nobody waits for a lesson whose books won't come. */
  isLeftOver({ collections = [] }: DownloadRequest): boolean {
    const { present, queued } = this;
    return !!present && collections.length > 0 && !collections.some((each) => queued.has(each) || present.has(each));
  }
}
