/*
 * Checks who holds a lesson, a book or the user's own download, while contents are moved to a card
 * and the card goes and comes back. Before each test a device is started and a card inserted; then
 * contents are imported, moved, and put through starts with and without the card. Results are
 * compared as trees of files and as summaries such as `sums: 2 Default ARTIFACT_AVAILABLE`, which
 * give the number of holders, the visibility and the state of the content.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, describe, expect, inject, it, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { book, Device, files, lesson, packageOf, PARENT, qvutility } from '../content-package/testing';
import { MimeType } from '../content/types';

const { sdkConfig } = createServices(inject('platformUrl'));

let device: Device;
beforeEach(async () => {
  // Some tests make copies fail on purpose, and the transfer logs each such failure. Restoring the
  // mocks after each test brings back both the console and `copyDirectory`.
  vi.spyOn(console, 'error').mockReturnValue();
  device = await Device.start(sdkConfig);
  await device.insertCard();
});
afterEach(() => {
  device.stop();
  vi.restoreAllMocks();
});

/**
 * An empty `contentIds` selects every content that is held, so this moves the whole library.
 */
const move = (destinationFolder = device.card) =>
  firstValueFrom(device.storage.transferContents({ contentIds: [], destinationFolder }));
/**
 * What the user's list shows. Lessons that are there just as parts of a book don't appear in it.
 */
const listed = async () => (await firstValueFrom(device.contents.getContents({}))).map(({ identifier }) => identifier);

async function restart(): Promise<void> {
  await firstValueFrom(device.storage.onInit());
  await firstValueFrom(device.storage.scanStorage());
}

/** Starts without the card, and once more with it. */
async function missCard(meanwhile = async () => {}): Promise<void> {
  // The move takes a parent folder as its target and keeps the folder's own name. The card
  // therefore waits in the cache under `device.name`, and goes back by naming the parent of its
  // old place, `..`.
  await files.move(device.card, files.externalCacheDirectory);
  await restart();
  // Runs after the start without the card and before its return, so what is imported here meets
  // the card's contents at the second start.
  await meanwhile();
  await files.move(files.externalCacheDirectory + device.name, `${device.card}..`);
  await restart();
}

test('lessons that no book and no list shows are listed at a start, and the outlines of books stay', async () => {
  await device.import(book('maths', ['sums', 'shapes']));
  // Leaves an outline that the book still names, so the start must not put it in the list.
  await device.delete('shapes', true);
  await device.import(lesson('shelf', 1, { objectType: 'Library' }).package);
  await device.import(lesson('lost').package);
  const before = [await device.rows(), await device.tree()];
  // With visibility Parent and no book that names it, the lesson shows up nowhere. The start has
  // to set it back to Default, or the rows would differ from those taken before.
  await device.db.execute("UPDATE content SET visibility = 'Parent' WHERE identifier = 'lost'");

  await restart();
  expect([await device.rows(), await device.tree()]).toEqual(before);
});

test('lessons that a book has brought without naming them are its own, also when a former version took them in', async () => {
  const [named, unnamed] = ['sums', 'shapes'].map((id) => lesson(id, 1, PARENT));
  const root = { identifier: 'maths', mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes: ['sums'] };
  // The book names `sums` alone, though its package brings `shapes` as well.
  const asWritten = { ...root, children: [{ identifier: 'sums' }] };
  await device.import(packageOf([asWritten, named.item, unnamed.item], { ...named.entries, ...unnamed.entries }));
  const held = ['maths: 1 Default', 'sums: 1 Parent', 'shapes: 1 Parent'].map((each) => `${each} ARTIFACT_AVAILABLE`);
  expect(await device.summary('maths', 'sums', 'shapes')).toEqual(held);
  // The size is filled in some time after the import has returned, hence the polling.
  await expect.poll(async () => (await device.rows())['shapes'].size_on_device).toBeGreaterThan(0);

  // Rewrites the book's row so that it names `sums` alone, and gives the book and `shapes` a count
  // of 3 with no source. The next start must bring both counts back to 1.
  const formerly = [JSON.stringify(asWritten), '~sums~', 'maths'];
  await device.db.execute('UPDATE content SET local_data = ?, child_nodes = ? WHERE identifier = ?', false, formerly);
  await device.db.execute("UPDATE content SET ref_count = 3, source = '' WHERE identifier <> 'sums'");
  device.stop();
  // A new device under the same name finds the data of the one that was stopped.
  device = await Device.start(sdkConfig, device.name);
  await firstValueFrom(device.storage.scanStorage());
  expect(await device.summary('maths', 'sums', 'shapes')).toEqual(held);
  await device.delete('maths');
  // Covers are left out because a deleted content leaves a folder with its pictures.
  expect((await device.tree()).filter((path) => !path.endsWith('cover.png'))).toEqual([]);
});

test('a card that was out for one start brings back each book with its lessons, and each lesson of its own', async () => {
  await device.import(book('maths', ['sums', 'shapes', 'outlined', 'stuck']));
  await device.delete('outlined', true);
  // As the app fetches lessons: the book's outline first, then each in a package of its own.
  await device.delete('sums', true);
  // The flag brings the lesson in as the book's part, so `sums` ends with one holder and Parent.
  // `shapes` comes without it and ends with two holders and Default.
  await device.import(lesson('sums').package, true);
  for (const id of ['shapes', 'poem']) await device.import(lesson(id).package);
  const { copyDirectory } = qvutility;
  // The error has no NOT_FOUND code and the card is still writable, so the transfer logs it,
  // leaves `stuck` on the phone and goes on with the others.
  vi.spyOn(qvutility, 'copyDirectory').mockImplementation(async (source, target) => {
    if (source.includes('stuck')) throw new Error('damaged');
    await copyDirectory(source, target);
  });
  await move();
  const library = () => device.summary('maths', 'maths-1', 'sums', 'shapes', 'outlined', 'stuck', 'poem');
  const before = await library();
  expect(before).toEqual([
    'maths: 1 Default ARTIFACT_AVAILABLE',
    'maths-1: 1 Parent ARTIFACT_AVAILABLE',
    'sums: 1 Parent ARTIFACT_AVAILABLE',
    'shapes: 2 Default ARTIFACT_AVAILABLE',
    'outlined: 1 Parent ONLY_SPINE',
    'stuck: 1 Parent ARTIFACT_AVAILABLE',
    'poem: 1 Default ARTIFACT_AVAILABLE',
  ]);

  await missCard();
  expect(await library()).toEqual(before);
  await device.delete('maths');
  // Deleting the book takes one holder from each of its lessons: `sums` falls from 1 to 0 and
  // goes, `shapes` falls from 2 to 1 and stays.
  expect((await listed()).sort()).toEqual(['poem', 'shapes']);
  // The second piece of a path such as `content/poem/index.html` is the content's folder. Each
  // lesson has two files besides its cover, so each name comes twice.
  const left = [...(await device.tree()), ...(await device.tree('', device.card))];
  expect(left.filter((path) => !path.endsWith('cover.png')).map((path) => path.split('/')[1])).toEqual([
    ...['poem', 'poem', 'shapes', 'shapes'],
  ]);
});

test('a card that was out brings back the lessons that their book doesn’t name, also the one that was left on the phone', async () => {
  const lessons = ['sums', 'stuck'].map((id) => lesson(id, 1, PARENT));
  // With neither `childNodes` nor `children`, the book's own entry says nothing of the two
  // lessons; they are tied to it by having come in its package.
  const root = { identifier: 'maths', mimeType: MimeType.COLLECTION, pkgVersion: 1 };
  const entries = Object.assign({}, ...lessons.map((each) => each.entries));
  await device.import(packageOf([root, ...lessons.map(({ item }) => item)], entries));
  const { copyDirectory } = qvutility;
  vi.spyOn(qvutility, 'copyDirectory').mockImplementation(async (source, target) => {
    if (source.includes('stuck')) throw new Error('damaged');
    await copyDirectory(source, target);
  });
  await move();
  const states = async () => Object.values(await device.rows()).map(({ content_state }) => content_state);
  const before = [await device.tree(), await device.tree('', device.card)];

  // The lesson left on the phone must keep its files while its book is away.
  await missCard(async () => expect(await device.tree()).toEqual(before[0]));
  expect([await device.tree(), await device.tree('', device.card)]).toEqual(before);
  // Three rows: the book and its two lessons. The lesson on the phone must have the same state as
  // those on the card, and change with them once the book is deleted.
  expect(await states()).toEqual([2, 2, 2]);
  await device.delete('maths');
  await restart();
  expect(await states()).toEqual([1, 1, 1]);
});

test('what was downloaded while the card was out is neither held twice nor stored twice', async () => {
  await device.import(book('maths', ['sums', 'shapes']));
  await device.import(lesson('poem').package);
  await move();
  // `sums` is downloaded and removed again, so the book alone should hold it afterwards. `poem`
  // stays, so the phone and the returning card each have a copy, of which one may remain.
  await missCard(async () => {
    await device.import(lesson('sums').package);
    await device.delete('sums');
    await device.import(lesson('poem').package);
  });
  expect(await device.summary('sums', 'poem')).toEqual([
    'sums: 1 Parent ARTIFACT_AVAILABLE',
    'poem: 1 Default ARTIFACT_AVAILABLE',
  ]);
  const [home, card] = [await device.tree(), await device.tree('', device.card)];
  expect([...home, ...card].filter((path) => path.endsWith('poem/index.html'))).toHaveLength(1);
  for (const id of ['maths', 'poem']) await device.delete(id);
  const left = [...(await device.tree()), ...(await device.tree('', device.card))];
  expect(left.filter((path) => !path.endsWith('cover.png'))).toEqual([]);
});

test('a lesson that was downloaded while its book was away is held by itself and the book, and goes with both', async () => {
  await device.import(book('maths', ['sums']));
  await move();
  await missCard(async () => void (await device.import(lesson('sums').package)));
  expect(await device.summary('sums')).toEqual(['sums: 2 Default ARTIFACT_AVAILABLE']);
  // The first deletion ends the user's own hold and the second that of the book, so the count goes
  // from 2 through 1 to 0.
  for (const id of ['sums', 'maths']) await device.delete(id);
  expect(await device.summary('sums')).toEqual(['sums: 0 Parent ONLY_SPINE']);
});

test('a book on the card that names a lesson of another one leaves that there, however often the card goes', async () => {
  const root = { identifier: 'songs', mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes: ['sums'] };
  // The package has the book's entry alone, so `songs` names `sums` without bringing any files for
  // it.
  await device.import(packageOf([{ ...root, children: [{ identifier: 'sums' }] }]));
  await move();
  await missCard(async () => void (await device.import(book('maths', ['sums']))));
  // On this second absence `songs` is gone with the card, but `sums` must still be held by
  // `maths`, which was imported on the phone.
  await missCard(async () => {
    expect(await device.summary('songs', 'sums')).toEqual([
      'songs: 0 Parent ONLY_SPINE',
      'sums: 1 Parent ARTIFACT_AVAILABLE',
    ]);
  });
  await device.delete('songs');
  expect(await device.summary('sums')).toEqual(['sums: 1 Parent ARTIFACT_AVAILABLE']);
});

test('a lesson on the card stays in the list, however often the card goes, when a book on the phone names it', async () => {
  await device.import(lesson('sums').package);
  await move();
  const root = { identifier: 'maths', mimeType: MimeType.COLLECTION, pkgVersion: 1, childNodes: ['sums'] };
  // Describes `sums` as a part but packs no files for it, so the lesson's files exist on the card
  // alone.
  const outline = packageOf([{ ...root, children: [{ identifier: 'sums' }] }, lesson('sums', 1, PARENT).item]);
  await missCard(async () => void (await device.import(outline)));
  // A second round shows that the lesson is still known as a download of its own after a book on
  // the phone has named it.
  await missCard();
  expect((await listed()).sort()).toEqual(['maths', 'sums']);
  expect(await device.summary('sums')).toEqual(['sums: 2 Default ARTIFACT_AVAILABLE']);
  expect(await device.tree('', device.card)).toContain('content/sums/index.html');
});

test('a card comes back with its contents also after another one was in its place', async () => {
  await device.import(book('maths', ['sums']));
  await move();
  await missCard(async () => {
    // An empty card takes the same place, so the start finds a card there but none of the
    // contents. It is removed again to free the place for the first one.
    await device.insertCard();
    await restart();
    expect(await listed()).toEqual([]);
    await files.removeRecursively(device.card);
  });
  expect(await listed()).toEqual(['maths']);
  expect(await device.summary('sums')).toEqual(['sums: 1 Parent ARTIFACT_AVAILABLE']);
});

describe('what is on the phone when its book is lost with a card', () => {
  const left = ['sums', 'poem'];
  beforeEach(async () => {
    // Of a card that wears out, not all can be read any more.
    await device.import(book('maths', ['sums', 'shapes', 'outlined']));
    // Takes the list of child nodes out of `songs`, so the tests cover a book without that list
    // beside `maths`, which is made without this change.
    await device.import(book('songs', ['poem'], 1, { childNodes: undefined }));
    await device.delete('outlined', true);
    const { copyDirectory } = qvutility;
    vi.spyOn(qvutility, 'copyDirectory').mockImplementation(async (source, target) => {
      if (left.some((id) => source.includes(id))) throw new Error('damaged');
      await copyDirectory(source, target);
    });
    await move();
  });

  it('is listed, and can be removed', async () => {
    // The card is gone for good, and both books with it. The two lessons that could not be copied
    // are all that the user has left.
    await files.removeRecursively(device.card);
    await restart();
    expect((await listed()).sort()).toEqual([...left].sort());
    for (const id of left) await device.delete(id);
    expect((await device.tree()).filter((path) => !path.endsWith('cover.png'))).toEqual([]);
  });

  it('goes back into its book when the card is found, unless it was downloaded meanwhile', async () => {
    const before = await device.summary('maths', 'songs', ...left);
    // During the absence the lessons are listed on their own; once the books are back, both must
    // be parts again with their former counts.
    await missCard();
    expect([await listed(), await device.summary('maths', 'songs', ...left)]).toEqual([['maths', 'songs'], before]);
    // This time `sums` is replaced by a download of the user's own, so it must stay in the list,
    // while `poem` goes back into its book. Deleting both books then leaves `sums` with one holder
    // and `poem` with none.
    await missCard(async () => {
      await device.delete('sums');
      await device.import(lesson('sums').package);
    });
    expect(await listed()).toEqual(expect.arrayContaining(['maths', 'songs', 'sums']));
    for (const id of ['maths', 'songs']) await device.delete(id);
    expect(await device.summary(...left)).toEqual(['sums: 1 Default ARTIFACT_AVAILABLE', 'poem: 0 Parent ONLY_SPINE']);
  });
});

it('takes in on the phone what comes while the card is out, where it stays', async () => {
  await device.import(lesson('poem').package);
  await move();
  // The card vanishes with no start before the import, so the import itself has to end up on the
  // phone although the card was the destination.
  await files.move(device.card, files.externalCacheDirectory);
  await device.import(lesson('late').package);
  await restart();
  expect(await listed()).toEqual(['late']);
  expect((await device.rows())['late'].path).toContain('/internal/');
});

it('takes in what was ordered before a move where the contents are now', async () => {
  const sourceFilePath = `${files.externalCacheDirectory}${device.name}.vkar`;
  await files.write(sourceFilePath, lesson('late').package);
  await move();
  // The request still names the phone, as if ordered before the move. The lesson's three files
  // must land on the card all the same, and nothing at home.
  const request = { sourceFilePath, destinationFolder: device.home, isChildContent: false };
  await firstValueFrom(device.contents.importVkar(request));
  expect([await device.tree(), (await device.tree('', device.card)).length]).toEqual([[], 3]);
  expect((await device.rows())['late'].path).toContain('/sdcard/');
});
