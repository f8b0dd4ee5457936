/*
 * Checks the rules of an import on plain objects, without a device or a real package. First
 * chooseItems decides which items of a manifest are taken in and which statuses are answered, then
 * planImport turns the chosen items into changes of rows and folders to clear. Both work on the
 * same context, so `choose` has to run before a plan is made.
 */
import { describe, expect, it, test } from 'vitest';
import type { ContentRow } from '../content-upkeep/content-rows';
import { contentRow } from '../content/testing';
import { type ContentData, ContentImportStatus, MimeType, type VkarImportRequest } from '../content/types';
import { type ImportContentContext, startContext } from './import-context';
import { planImport } from './import-plan';
import { chooseItems } from './vkar-manifest-check-task';

/**
 * Levels 1 to 4 fit this app, so the cases use 5 for a content that doesn't.
 */
const appConfig = { minCompatibilityLevel: 1, maxCompatibilityLevel: 4 };
const { ALREADY_EXIST, CONTENT_EXPIRED, NOT_COMPATIBLE } = ContentImportStatus;
const PARENT = { visibility: 'Parent' };
const YESTERDAY = new Date(Date.now() - 86_400_000).toISOString();

/**
 * Version 2 leaves room on both sides: the cases use 1 for something older and 9 for something
 * newer.
 */
const item = (identifier: string, more: Partial<ContentData> = {}): ContentData => ({
  identifier,
  name: identifier,
  mimeType: 'application/pdf',
  pkgVersion: 2,
  ...more,
});
/**
 * `more` is spread last and can replace even the identifier, as the case of the lesson that has
 * become a book does.
 */
const book = (children: string[], more: Partial<ContentData> = {}) =>
  item('book', { mimeType: MimeType.COLLECTION, childNodes: children, ...more });
const toMap = (rows: ContentRow[]) => new Map(rows.map((row) => [row.identifier, row]));

function choose(items: ContentData[], rows: ContentRow[] = [], request: Partial<VkarImportRequest> = {}) {
  // This is a file URL, while the paths in a plan's `cleared` have no scheme, as the last test
  // shows.
  const destinationFolder = 'file:///device/internal/files/';
  const whole = { sourceFilePath: '', destinationFolder, isChildContent: false, ...request };
  const context = startContext(whole, `${destinationFolder}tmp/1/`);
  chooseItems(context, items, toMap(rows), appConfig);
  return context;
}
const idsOf = ({ items }: ImportContentContext) => items.map(({ identifier }) => identifier);

describe('what is taken in of a package', () => {
  // Without a version there is nothing to compare, so the same draft is taken in again, while
  // version 2 over a stored version 2 is turned away.
  const draft = { status: 'Draft', pkgVersion: 0 };
  // The first argument goes into the content's metadata, the second sets columns of the row
  // directly.
  const stored = (data: Partial<ContentData> = {}, row: Partial<ContentRow> = {}) =>
    contentRow({ identifier: 'a', pkgVersion: 2, ...data }, row);
  // A status is expected only for what is turned away as a whole: an expired lesson is left out of
  // its book silently, and a book with too high a level takes its lessons with it under one
  // status. A newer book is no gain if none of its lessons can come: version 9 over version 2
  // still answers ALREADY_EXIST when the package lacks the lesson or the lesson has expired.
  test.each<[string, ContentData[], ContentRow[], taken: string[], ContentImportStatus[]]>([
    ['something new', [item('a')], [], ['a'], []],
    ['a newer version', [item('a')], [stored({ pkgVersion: 1 })], ['a'], []],
    ['what is there already', [item('a')], [stored()], [], [ALREADY_EXIST]],
    ['what is there without its files', [item('a')], [stored({}, { content_state: 1 })], ['a'], []],
    ['what was there as a part only', [item('a')], [stored(PARENT)], ['a'], []],
    ['a draft that never got a version', [item('a', draft)], [stored(draft)], ['a'], []],
    ['an expired draft', [item('a', { ...draft, expires: YESTERDAY })], [], [], [CONTENT_EXPIRED]],
    ['a level too high', [item('a', { compatibilityLevel: 5 })], [], [], [NOT_COMPATIBLE]],
    [
      'a book with a level too high',
      [book(['a'], { compatibilityLevel: 5 }), item('a', PARENT)],
      [],
      [],
      [NOT_COMPATIBLE],
    ],
    [
      'a lesson with a level too high',
      [book(['a']), item('a', { ...PARENT, compatibilityLevel: 5 })],
      [],
      ['book', 'a'],
      [],
    ],
    ['an expired lesson', [book(['a']), item('a', { ...PARENT, ...draft, expires: YESTERDAY })], [], ['book'], []],
    ['a book that is there', [book(['b']), item('b', PARENT)], [contentRow(book(['b']))], ['b'], []],
    [
      'a book that is there in a newer version, which has lost a lesson',
      [book(['kept', 'lost'], { pkgVersion: 1 }), item('kept', PARENT), item('lost', PARENT)],
      [contentRow(book(['kept']))],
      ['kept'],
      [],
    ],
    [
      'a newer book from elsewhere, without lessons',
      [book(['a'], { pkgVersion: 9 }), item('1', { ...PARENT, mimeType: MimeType.COLLECTION })],
      [contentRow(book(['a']))],
      [],
      [ALREADY_EXIST],
    ],
    [
      'a newer book from elsewhere, whose lessons have expired',
      [book(['a'], { pkgVersion: 9 }), item('a', { ...PARENT, ...draft, expires: YESTERDAY })],
      [contentRow(book(['a']))],
      [],
      [ALREADY_EXIST],
    ],
    [
      'a lesson that has become an empty book',
      [book([], { identifier: 'a' })],
      [stored({ pkgVersion: 1 })],
      [],
      [ALREADY_EXIST],
    ],
  ])('%s', (_, items, rows, taken, statuses) => {
    const context = choose(items, rows);
    expect(idsOf(context)).toEqual(taken);
    expect(context.contentImportResponseList.map(({ status }) => status)).toEqual(statuses);
  });

  // The stored book names lost and kept, the newer one kept and new. Only lost is in the first
  // list and not in the second.
  it('knows which lessons a newer book has lost', () => {
    const old = contentRow(book(['lost', 'kept'], { pkgVersion: 1 }));
    const context = choose([book(['kept', 'new']), item('kept', PARENT), item('new', PARENT)], [old]);
    expect([...context.contentIdsToDelete]).toEqual(['lost']);
    expect(idsOf(context)).toEqual(['book', 'kept', 'new']);
  });
});

describe('what an import makes of a content', () => {
  const asChild = { isChildContent: true };
  // A content that was once fetched for itself stays Default when a book brings it again, and a
  // part of a book becomes Default when it is fetched for itself. A request for child content
  // leaves a part as it is, and a library is a part in either case.
  test.each<[string, ContentData, Partial<ContentRow>, Partial<VkarImportRequest>, string]>([
    ['a second book', item('a', PARENT), { visibility: 'Parent' }, {}, 'Parent'],
    ['a book after a download of its own', item('a', PARENT), {}, {}, 'Default'],
    ['a newer version', item('a'), {}, {}, 'Default'],
    ['a download of its own after a book', item('a'), { visibility: 'Parent' }, {}, 'Default'],
    ['a lesson fetched inside a book', item('a'), { visibility: 'Parent' }, asChild, 'Parent'],
    ['a lesson that nothing held', item('a'), { ref_count: 0, visibility: 'Parent' }, asChild, 'Parent'],
    ['a part of the library', item('a', { objectType: 'Library' }), {}, {}, 'Parent'],
  ])('%s', (_, data, stored, request, expected) => {
    // The choice is made without stored rows, so the item can't be turned away. Only planImport
    // gets to see the row.
    const context = choose([data], [], request);
    const row = contentRow({ identifier: 'a', pkgVersion: 1 }, stored);
    const { rows } = planImport(context, toMap([row]), 'device');
    expect(rows[0].visibility).toBe(expected);
  });

  it('keeps the metadata of the files that stay', () => {
    const rows = [contentRow({ identifier: 'a', pkgVersion: 1 })];
    const context = choose([item('a')], rows);
    // No new files were prepared for this item, so the change must not carry metadata that
    // describes them. An undefined key counts as missing for toEqual.
    expect(planImport(context, toMap(rows), 'device').rows).toEqual([{ identifier: 'a', visibility: 'Default' }]);
  });

  it('gives up the lessons that a newer book has lost, but not the files that others use', () => {
    const rows = [
      contentRow(book(['lost', 'shared'], { pkgVersion: 1 })),
      contentRow({ identifier: 'lost', ...PARENT }),
      contentRow({ identifier: 'shared', ...PARENT }, { ref_count: 2 }),
    ];
    // The request names the book. In the cases above, which name nothing, a book without lessons
    // is turned away.
    const change = planImport(choose([book([])], rows, { identifier: 'book' }), toMap(rows), 'device');
    // The first change is the book's own. The lesson lost had one holder and falls to state 1,
    // while shared had two, so it keeps state 2 and its folder.
    expect(change.rows.slice(1)).toEqual([
      { identifier: 'lost', visibility: 'Parent', content_state: 1 },
      { identifier: 'shared', visibility: 'Parent', content_state: 2 },
    ]);
    expect(change.cleared).toEqual([{ path: '/device/internal/files/content/lost/', spare: ':' }]);
  });
});
