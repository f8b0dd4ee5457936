import { type Edition, editionOf } from './school';

/** What a user knows of the phone, and what must stay true of it. It is replaced, never changed. */
export interface Shelf {
  /** The books and courses in the list. */
  books: ReadonlyMap<string, Edition>;
  /** The lessons in the list. */
  own: ReadonlySet<string>;
  /** The lessons whose files are here. They can be played as long as the list or a book shows them. */
  stored: ReadonlySet<string>;
  /** What is on its way, and whether as a part of a book. */
  orders: ReadonlyMap<string, boolean>;
}

/** What something that happens makes of a shelf. */
export type Change = (shelf: Shelf) => Shelf;

export const BARE: Shelf = { books: new Map(), own: new Set(), stored: new Set(), orders: new Map() };

const without = <T>(set: ReadonlySet<T>, element: T) => new Set([...set].filter((each) => each !== element));
const inBook = ({ books }: Shelf, id: string) => [...books.values()].some(({ lessons }) => lessons.includes(id));

const isHeld = (shelf: Shelf, id: string) => shelf.own.has(id) || inBook(shelf, id);

/** Lessons go with the last that holds them, and so do the orders for a book that gives them up. */
function withBooks(shelf: Shelf, books: Shelf['books']): Shelf {
  const next = { ...shelf, books };
  return {
    ...next,
    stored: new Set([...shelf.stored].filter((id) => !isHeld(shelf, id) || isHeld(next, id))),
    orders: new Map([...shelf.orders].filter(([id, isPart]) => !isPart || !inBook(shelf, id) || inBook(next, id))),
  };
}

export const ordered =
  (ids: string[], isPart: boolean): Change =>
  (shelf) => ({ ...shelf, orders: new Map([...ids.map((id): [string, boolean] => [id, isPart]), ...shelf.orders]) });

export const cancelled =
  (ids: string[]): Change =>
  (shelf) => ({ ...shelf, orders: new Map([...shelf.orders].filter(([id]) => !ids.includes(id))) });

/**
 * A package that is as old as what is here, or older, brings at most what that lacks. Only the platform, which sends outlines,
 * replaces what a file has brought, whatever its version.
 */
export const bookCame =
  (id: string, version: number, isFile: boolean): Change =>
  (shelf) => {
    const known = shelf.books.get(id);
    const isKept = known && known.version >= version && (isFile || !known.isFromFile);
    const edition = isKept ? known : { ...editionOf(id, version)!, isFromFile: isFile };
    const next = withBooks(shelf, new Map(shelf.books).set(id, edition));
    const brought = isFile ? editionOf(id, version)!.lessons.filter((each) => edition.lessons.includes(each)) : [];
    return { ...next, stored: new Set([...next.stored, ...brought]) };
  };

/** A part of nothing is a download of its own. */
export const lessonCame =
  (id: string, isPart: boolean): Change =>
  (shelf) => ({
    ...shelf,
    own: isPart && inBook(shelf, id) ? shelf.own : new Set([...shelf.own, id]),
    stored: new Set([...shelf.stored, id]),
  });

/** A lesson loses its files in books too: there it can be downloaded again. */
export const removed =
  (id: string): Change =>
  (shelf) => {
    const books = new Map([...shelf.books].filter(([each]) => each !== id));
    const next = { ...shelf, own: without(shelf.own, id), stored: without(shelf.stored, id) };
    return cancelled([id])(withBooks(next, books));
  };

/**
 * What is left when a card takes these contents with it, and what comes back with the card. Lessons that were only in its books
 * are listed meanwhile.
 */
export function parted(shelf: Shelf, gone: ReadonlySet<string>): { left: Shelf; away: Shelf; orphans: string[] } {
  const part = (isMeant: (id: string) => boolean): Shelf => ({
    books: new Map([...shelf.books].filter(([id]) => isMeant(id))),
    own: new Set([...shelf.own].filter(isMeant)),
    stored: new Set([...shelf.stored].filter(isMeant)),
    orders: shelf.orders,
  });
  const left = part((id) => !gone.has(id));
  const orphans = [...left.stored].filter((id) => isHeld(shelf, id) && !isHeld(left, id));
  return { left: { ...left, own: new Set([...left.own, ...orphans]) }, away: part((id) => gone.has(id)), orphans };
}

/** Of a book that is on both, the phone's version stays. These `orphans` go back into their books. */
export function joined(shelf: Shelf, away: Shelf, orphans: string[]): Shelf {
  const books = new Map([...away.books, ...shelf.books]);
  const isBack = (id: string) => orphans.includes(id) && inBook(away, id);
  const both = { ...shelf, books, own: new Set([...away.own, ...[...shelf.own].filter((id) => !isBack(id))]) };
  return { ...both, stored: new Set([...away.stored, ...shelf.stored].filter((id) => isHeld(both, id))) };
}

export function describe(shelf: Shelf): string[] {
  const { books, own, stored, orders } = shelf;
  return [
    ...[...books].map(([id, { version, lessons }]) => `${id} ${version}: ${[...lessons].sort().join(', ')}`),
    ...[...own].map((id) => `${id} in the list`),
    ...[...stored].filter((id) => isHeld(shelf, id)).map((id) => `${id} can be played`),
    ...[...orders].map(([id, isPart]) => `${id} is ordered${isPart ? ' as a part' : ''}`),
  ].sort();
}
