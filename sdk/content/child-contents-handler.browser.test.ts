/*
 * Checks how the trees of collections are read and how the lessons beside a lesson are found,
 * against a real database instead of a mocked one. The rows are stored once before all tests and
 * stay there, so a test that adds its own books needs identifiers that no other test uses. Trees
 * are compared as short outlines. Spies on the database count or inspect the queries where the
 * cost matters as much as the answer.
 */
import { beforeAll, describe, expect, it, test, vi } from 'vitest';
import type { DbService } from '../db/types';
import { ChildContentsHandler } from './child-contents-handler';
import type { Content, HierarchyInfo } from './records';
import { contentRow, openDatabase, store, tangle } from './testing';
import { ContentNotOnDeviceError } from './types';
import { MimeType } from './values';

let db: DbService;
let handler: ChildContentsHandler;

/**
 * The children are stored backwards, so a handler that trusted the stored order would fail.
 * Without `childNodes` the collection lacks the flat list, and its tree has to be read level by
 * level.
 */
const collection = (identifier: string, contentType: string, children: string[], childNodes?: string[]) =>
  contentRow({
    ...{ identifier, contentType, mimeType: MimeType.COLLECTION, childNodes },
    // The order of a collection is that of its indexes.
    children: children.map((child, i) => ({ identifier: child, index: i + 1 })).reverse(),
  });

const pathOf = (...identifiers: string[]): HierarchyInfo[] =>
  identifiers.map((identifier) => ({ identifier, contentType: identifier === 'book' ? 'textbook' : 'textbookunit' }));

beforeAll(async () => {
  db = await openDatabase();
  handler = new ChildContentsHandler(db);
  // `gone` and `missing` are named but have no row, so they must drop out of each answer. `loop`
  // names itself, which must not lead to an endless walk.
  await store(db, 'content', [
    collection('book', 'TextBook', ['u1', 'gone', 'l3'], ['u1', 'l1', 'l2', 'l3', 'gone']),
    collection('u1', 'TextBookUnit', ['l1', 'l2', 'missing']),
    ...['l1', 'l2', 'l3'].map((identifier) => contentRow({ identifier, visibility: 'Parent' })),
    collection('unlisted', 'TextBook', ['u1']),
    collection('loop', 'TextBook', ['loop', 'l1'], ['l1']),
  ]);
});

/** "book(u1(l1 l2) l3)" */
const outline = ({ identifier, children }: Content): string =>
  children ? `${identifier}(${children.map(outline).join(' ')})` : identifier;

// No level, 0 and a negative one all mean the whole tree. Level 1 gives a depth of 2: `unlisted`
// uses up one, `u1` the other, and the lessons are still shown.
test.each([
  ['book', undefined, 'book(u1(l1 l2) l3)'],
  ['book', 0, 'book(u1(l1 l2) l3)'],
  ['book', -1, 'book(u1(l1 l2) l3)'],
  ['unlisted', 1, 'unlisted(u1(l1 l2))'],
  ['loop', undefined, 'loop(l1)'],
])('%s with level %s is %s', async (contentId, level, expected) => {
  expect(outline(await handler.getChildContents({ contentId, level }))).toBe(expected);
});

it('reads nothing of the children beyond a limit, and all of those before it', async () => {
  const read = vi.spyOn(db, 'read');
  expect(outline(await handler.getChildContents({ contentId: 'book', limit: 1 }))).toBe('book(u1(l1 l2))');
  // With a limit the root's `childNodes` are left out of the next read, as they would bring in
  // `l3`.
  expect(JSON.stringify(read.mock.calls)).not.toContain('l3');
  read.mockRestore();
});

it('tells of each node where it stands', async () => {
  // The path already ends with the unit that is opened. The handler takes this entry off and adds
  // it again, so `u1` must not appear twice.
  const unit = await handler.getChildContents({ contentId: 'u1', hierarchyInfo: pathOf('book', 'u1') });
  expect(unit.hierarchyInfo).toEqual(pathOf('book', 'u1'));
  expect(unit.children?.map(({ hierarchyInfo }) => hierarchyInfo)).toEqual([
    pathOf('book', 'u1'),
    pathOf('book', 'u1'),
  ]);
  await expect(handler.getChildContents({ contentId: 'nothing' })).rejects.toThrow(ContentNotOnDeviceError);
});

it('walks chapters that share their children only so far', async () => {
  await store(
    db,
    'content',
    tangle(24).map((item) => contentRow(item)),
  );
  await expect(handler.getChildContents({ contentId: 'tangle' })).rejects.toThrow('too large');
  const request = { hierarchyInfo: pathOf('tangle'), contentIdentifier: 'l1', next: true };
  // The walk in the database stops at its limit without an error, so here the answer is empty.
  // `toEqual` treats a key that is undefined like one that is absent.
  expect(await handler.getRelevantContent(request)).toEqual({});
});

// In reading order the book is l1, l2, l3, so the lesson after l2 lies outside its chapter.
// `book/l1` is no place in the book, since l1 is below u1, and so it has no neighbours.
describe('the lessons beside', () => {
  test.each([
    [pathOf('book', 'u1'), 'l1', undefined, 'l2'],
    [pathOf('book', 'u1'), 'l2', 'l1', 'l3'],
    [pathOf('book'), 'l3', 'l2', undefined],
    [pathOf('book'), 'l1', undefined, undefined],
    [[], 'l1', undefined, undefined],
  ])('%j %s are %s and %s', async (hierarchyInfo, contentIdentifier, previous, following) => {
    const answer = await handler.getRelevantContent({ hierarchyInfo, contentIdentifier, next: true, prev: true });
    expect([answer.prev?.content.identifier, answer.next?.content.identifier]).toEqual([previous, following]);
  });

  it('come with their place, and only when asked for', async () => {
    const request = { hierarchyInfo: pathOf('book'), contentIdentifier: 'l3', shouldConvertBasePath: true };
    // The keys of `rollup` are levels, not the lessons of the same names. The place is that of the
    // neighbour, not the path in the request.
    expect(await handler.getRelevantContent({ ...request, prev: true })).toEqual({
      prev: {
        content: expect.objectContaining({
          identifier: 'l2',
          hierarchyInfo: pathOf('book', 'u1'),
          rollup: { l1: 'book', l2: 'u1' },
          basePath: '/_app_file_/device/internal/files/content/l2/',
        }),
      },
    });
    expect(await handler.getRelevantContent({ ...request, next: true })).toEqual({});
    const elsewhere = { hierarchyInfo: pathOf('nothing'), contentIdentifier: 'l3', next: true };
    await expect(handler.getRelevantContent(elsewhere)).rejects.toThrow(ContentNotOnDeviceError);
  });

  it('cost one query, however many chapters the book has', async () => {
    const chapters = Array.from({ length: 30 }, (_, i) => `chapter-${i}`);
    const lessons = chapters.map((chapter) => `${chapter}-lesson`);
    await store(db, 'content', [
      collection('big', 'TextBook', chapters, [...chapters, ...lessons]),
      ...chapters.map((chapter, i) => collection(chapter, 'TextBookUnit', [lessons[i]])),
      ...lessons.map((identifier) => contentRow({ identifier })),
    ]);
    const [reads, queries] = [vi.spyOn(db, 'read'), vi.spyOn(db, 'execute')];
    const { next } = await handler.getRelevantContent({
      ...{ hierarchyInfo: pathOf('big', 'chapter-8'), contentIdentifier: 'chapter-8-lesson', next: true },
    });
    // These chapters have the indexes 9 and 10. Compared as plain text, 10 would come before 9;
    // the padded places keep them in order.
    expect(next?.content.identifier).toBe('chapter-9-lesson');
    expect(reads.mock.calls.length + queries.mock.calls.length).toBe(1);
  });
});
