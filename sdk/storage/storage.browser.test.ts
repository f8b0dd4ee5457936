/*
 * Runs the storage service on a scripted device with a card and checks where contents end up after
 * transfers, failures, restarts and a swap of phones. Each test starts with a new device, fills
 * phone or card with packages, moves them through the service, and then compares three things:
 * folder trees, database rows and recorded events. Failures are brought about by replacing
 * functions of the platform plugin, often at the second copy. The helpers read the shared `device`
 * variable when called, so they follow along when a test replaces the device.
 */
import { FileError } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, describe, expect, inject, it, test, vi } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { book, Device, files, lesson, qvutility } from '../content-package/testing';
import { serialQueue } from '../util/concurrency';
import { ExistingContentAction, type TransferContentsRequest } from './types';

const { sdkConfig } = createServices(inject('platformUrl'));

let device: Device;
beforeEach(async () => {
  // The service logs each failed transfer, and many tests fail one on purpose.
  vi.spyOn(console, 'error').mockReturnValue();
  device = await Device.start(sdkConfig);
  await device.insertCard();
});
afterEach(() => {
  device.stop();
  vi.restoreAllMocks();
});

/**
 * `more` is spread last, so a test can override the empty contentIds, with which the whole library
 * is moved.
 */
const move = (destinationFolder = device.card, more: Partial<TransferContentsRequest> = {}) =>
  firstValueFrom(device.storage.transferContents({ contentIds: [], destinationFolder, ...more }));
const destination = () => firstValueFrom(device.storage.getStorageDestination());
/**
 * Empties the event log as it reads, so each call answers just what came since the last one.
 * Events of other kinds are dropped with it.
 */
const told = () => device.events.splice(0).flatMap(({ type }) => (type.startsWith('TRANSFER') ? type : []));
const onCard = () => device.tree('', device.card);

/** Where a lesson is played from, and what its page says. */
async function played(identifier: string): Promise<string> {
  const { path } = (await device.rows())[identifier];
  return `${path!.includes('sdcard') ? 'card' : 'phone'}: ${await files.readAsText(`${path}index.html`)}`;
}

/**
 * The first value of onInit comes before its scan is through, and a failure of that scan is
 * swallowed. The scan awaited here makes sure that the folders have been read, and lets an error
 * fail the test.
 */
async function restart(): Promise<void> {
  await firstValueFrom(device.storage.onInit());
  await firstValueFrom(device.storage.scanStorage());
}

/** Leaves packages on the card of which the device knows nothing. */
async function fillCard(...packages: Uint8Array[]): Promise<void> {
  // The packages are unpacked by an ordinary import on the phone; then the whole content folder
  // changes places and the device is emptied.
  for (const bytes of packages) await device.import(bytes);
  await files.move(`${device.home}content`, device.card);
  await device.empty();
}

/** Lets something happen when the second content is about to be copied. */
function midway(happen: () => unknown): void {
  // Taken before the spy is in place; looked up later, it would be the mock and call itself.
  const { copyDirectory } = qvutility;
  let calls = 0;
  // One copy after the other, so that it happens at the same point in every run.
  const inTurn = serialQueue();
  vi.spyOn(qvutility, 'copyDirectory').mockImplementation((source, target) =>
    inTurn(async () => {
      // If `happen` rejects, this copy fails with its error. If it resolves, as after a cancel,
      // the copy still goes ahead and the service has to notice by itself.
      if (++calls === 2) await happen();
      return copyDirectory(source, target);
    }),
  );
}

describe('a library', () => {
  let before: string[];
  beforeEach(async () => {
    await device.import(book('maths', ['sums', 'shapes']));
    await device.import(lesson('poem').package);
    // Holds five contents: maths, its part maths-1, sums, shapes and poem. Hence the totalCount of
    // 5 below.
    before = await device.tree();
    told();
  });

  it('moves to the card and back, telling how far it is', async () => {
    let atCompletion: unknown[] = [];
    // Records at the moment of the event, not after the move, because listeners must already find
    // the new directory and destination by then. The destination is a promise here and is awaited
    // further down.
    vi.spyOn(device.events, 'push').mockImplementation(({ type, payload }) => {
      if (type === 'TRANSFER_COMPLETED')
        atCompletion = [device.storage.getStorageDestinationDirectoryPath(), destination()];
      return progress.push(payload ?? type);
    });
    const progress: unknown[] = [];
    await move();
    expect(progress).toEqual([
      ...[1, 2, 3, 4, 5].map((transferredCount) => ({ progress: { transferredCount, totalCount: 5 } })),
      'TRANSFER_COMPLETED',
    ]);
    expect(await Promise.all(atCompletion)).toEqual([device.card, 'EXTERNAL_STORAGE']);
    expect([await device.tree(), await onCard()]).toEqual([[], before]);
    expect(await played('sums')).toBe('card: sums in version 1');

    await restart();
    // The service goes to whichever storage isn't current, so the same call with the home folder
    // is the way back.
    await move(device.home);
    expect([await device.tree(), await onCard(), await destination()]).toEqual([before, [], 'INTERNAL_STORAGE']);
    expect(await device.summary('maths', 'sums')).toEqual([
      'maths: 1 Default ARTIFACT_AVAILABLE',
      'sums: 1 Parent ARTIFACT_AVAILABLE',
    ]);
  });

  const full = () => Promise.reject(new FileError('QUOTA', 'full'));
  const free = (bytes: number) => vi.spyOn(qvutility, 'getFreeUsableSpace').mockResolvedValue(bytes);
  // Made to fail from the second copy on when passed to midway, so the first content is already
  // over when the card goes.
  const pullCard = () => vi.spyOn(qvutility, 'canWrite').mockRejectedValue(new Error('gone'));
  const cancel = () => firstValueFrom(device.storage.cancelTransfer());
  const notWritable = { message: 'Destination is not writable' };
  // Each row gives what goes wrong, how to bring it about, what the error must contain and which
  // event tells of it. The last two rows have no event, since the service sends none for a plain
  // error.
  test.each<[string, () => unknown, error: object, event?: string]>([
    ['the card is too small', () => free(10_300), { code: 'LOW_MEMORY' }, 'TRANSFER_FAILED_LOW_MEMORY'],
    ['the card fills up', () => midway(full), { code: 'LOW_MEMORY' }, 'TRANSFER_FAILED_LOW_MEMORY'],
    ['the user cancels', () => midway(cancel), { code: 'CANCELLED' }, 'TRANSFER_REVERT_COMPLETED'],
    ['there is no card', () => files.removeRecursively(device.card), notWritable],
    ['the card is pulled out', () => midway(pullCard), notWritable],
  ])('stays where it is when %s', async (_, prepare, error, event) => {
    await prepare();
    await expect(move()).rejects.toMatchObject(error);
    // Progress is left aside; what counts is the closing event, or that there is none.
    expect(told().filter((type) => type !== 'TRANSFER_PROGRESS')).toEqual(event ? [event] : []);
    // The card must be empty again, which shows that contents copied before the failure were taken
    // back.
    expect([await device.tree(), await onCard(), await destination()]).toEqual([before, [], 'INTERNAL_STORAGE']);
    expect(await played('sums')).toBe('phone: sums in version 1');
  });

  it('is moved once at a time, and not to where it is', async () => {
    // Refused before the transfer counts as running, so the move further down isn't blocked by it.
    await expect(move(device.home)).rejects.toThrow('already');
    let meanwhile: unknown[] = [];
    // The second move is tried from inside the first, while that is held up at a copy. Its refusal
    // must leave the first undisturbed, which is checked at the end.
    midway(async () => (meanwhile = [await move().catch(({ code }) => code), device.storage.getRunningTransfer()]));
    await move();
    expect(meanwhile).toEqual([
      'TRANSFER_IN_PROGRESS',
      { storageDestination: 'EXTERNAL_STORAGE', progress: { transferredCount: 2, totalCount: 5 } },
    ]);
    expect([await onCard(), device.storage.getRunningTransfer()]).toEqual([before, undefined]);
  });

  it('keeps a lesson that can’t be copied on the phone, also over a start and the way back', async () => {
    // An ordinary error concerns one content, so the move still succeeds and leaves sums behind.
    // Compare the QUOTA error above, which ends the whole transfer.
    midway(() => Promise.reject(new Error('damaged')));
    await move();
    await restart();
    expect([await played('sums'), await played('poem')]).toEqual([
      'phone: sums in version 1',
      'card: poem in version 1',
    ]);
    await move(device.home);
    // Sums was on the phone all along and the others join it, so the tree is whole again.
    expect(await device.tree()).toEqual(before);
  });

  it('goes with the card, and comes back with it', async () => {
    await move();
    // Takes the card out by moving its folder elsewhere. With no volume for the stored
    // destination, the scan falls back to the phone.
    await files.move(device.card, files.externalCacheDirectory);
    await restart();
    expect(await destination()).toBe('INTERNAL_STORAGE');
    // The rows outlive their files: they stay with a count of 0 and the state ONLY_SPINE.
    expect(await device.summary('maths', 'sums', 'poem')).toEqual(
      ['maths', 'sums', 'poem'].map((id) => `${id}: 0 Parent ONLY_SPINE`),
    );

    await files.move(files.externalCacheDirectory + device.name, `${device.card}..`);
    await move();
    expect(await played('sums')).toBe('card: sums in version 1');
    // Sums goes with the only book that holds it, while poem stands by itself and stays.
    await device.delete('maths');
    expect(await device.summary('sums', 'poem')).toEqual([
      'sums: 0 Parent ONLY_SPINE',
      'poem: 1 Default ARTIFACT_AVAILABLE',
    ]);
  });

  it('loses at a start what has no folder any more, and nothing to a folder that can’t be listed', async () => {
    await files.removeRecursively(`${device.home}content/poem`);
    // An unreadable folder must not be taken for an empty one, or the scan would drop contents
    // that are still there. Called directly, scanStorage passes the error on.
    const listing = vi.spyOn(files, 'readEntries').mockRejectedValue(new FileError('NOT_READABLE', 'busy'));
    await expect(firstValueFrom(device.storage.scanStorage())).rejects.toThrow('busy');
    listing.mockRestore();
    await restart();
    expect(await device.summary('poem', 'maths', 'maths-1')).toEqual([
      'poem: 0 Parent ONLY_SPINE',
      'maths: 1 Default ARTIFACT_AVAILABLE',
      'maths-1: 1 Parent ARTIFACT_AVAILABLE',
    ]);
  });

  it('is found again by its folders on phone and card, each content in its own and with the files that it has', async () => {
    await move(device.card, { contentIds: ['poem'] });
    // Without rows, the scan has nothing but the folders and their manifests to go by.
    await device.db.execute('DELETE FROM content');
    // Shapes still belongs to maths, so it comes back with a count of 1, but as ONLY_SPINE for
    // want of its page.
    await files.remove(`${device.home}content/shapes/index.html`);
    // The identifier in this manifest doesn't match its folder and would lead out of the content
    // folder. As all rows are listed below, one made from it would show.
    await files.write(`${device.home}content/forged/manifest.json`, '{"archive":{"items":[{"identifier":".."}]}}');
    await restart();
    expect(await device.summary(...Object.keys(await device.rows()).sort())).toEqual([
      'maths: 1 Default ARTIFACT_AVAILABLE',
      'maths-1: 1 Parent ARTIFACT_AVAILABLE',
      'poem: 1 Default ARTIFACT_AVAILABLE',
      'shapes: 1 Parent ONLY_SPINE',
      'sums: 1 Parent ARTIFACT_AVAILABLE',
    ]);
    expect([await played('sums'), await played('poem')]).toEqual([
      'phone: sums in version 1',
      'card: poem in version 1',
    ]);
  });
});

test('a card that another phone has used meanwhile holds what that has left on it', async () => {
  const [own, other] = [device.name, `other-${crypto.randomUUID()}`];
  // Puts the card into the phone called `name`: its folder is renamed to that, and the device is
  // started anew under the same name. The awaited scan is where a card marked by another phone is
  // noticed.
  const hand = async (name: string) => {
    device.stop();
    await files.move(device.card, `${device.card}..`, name);
    device = await Device.start(sdkConfig, name);
    await firstValueFrom(device.storage.scanStorage());
  };
  for (const bytes of [book('maths', ['sums', 'shapes']), lesson('poem').package, lesson('song').package]) {
    await device.import(bytes);
  }
  await move();

  await hand(other);
  // Makes the card the other phone's destination, so that the imports after it land there.
  await move(device.card, { shouldMergeInDestination: true });
  await device.import(book('maths', ['sums', 'circles'], 2));
  await device.import(lesson('poem', 2).package);
  await device.delete('song');

  await hand(own);
  // The first phone knew all of this in version 1. Version 2 of maths has circles in place of
  // shapes, and song was deleted, so both shapes and song drop to 0 although this phone removed
  // neither.
  expect(await device.summary('maths', 'sums', 'shapes', 'circles', 'poem', 'song')).toEqual([
    'maths: 1 Default ARTIFACT_AVAILABLE',
    'sums: 1 Parent ARTIFACT_AVAILABLE',
    'shapes: 0 Parent ONLY_SPINE',
    'circles: 1 Parent ARTIFACT_AVAILABLE',
    'poem: 1 Default ARTIFACT_AVAILABLE',
    'song: 0 Parent ONLY_SPINE',
  ]);
  expect(JSON.parse((await device.rows())['poem'].local_data!)).toMatchObject({ pkgVersion: 2 });
});

describe('what the card holds already', () => {
  const { KEEP_HIGER_VERSION, KEEP_LOWER_VERSION, KEEP_SOURCE, KEEP_DESTINATION } = ExistingContentAction;
  // The card holds older in version 1 and newer in version 3, the phone both in version 2. Keeping
  // the higher gives max(1, 2) = 2 and max(3, 2) = 3; keeping the lower gives 1 and 2. No action
  // at all works like KEEP_DESTINATION.
  test.each([
    [undefined, [1, 3]],
    [KEEP_DESTINATION, [1, 3]],
    [KEEP_SOURCE, [2, 2]],
    [KEEP_HIGER_VERSION, [2, 3]],
    [KEEP_LOWER_VERSION, [1, 2]],
  ])(
    'is asked about; with %s, of the versions 1 and 3 against 2 there stay %j',
    async (existingContentAction, versions) => {
      await fillCard(lesson('older', 1).package, lesson('newer', 3).package);
      const ids = ['older', 'newer'];
      for (const id of ids) await device.import(lesson(id, 2).package);
      told();
      // Without shouldMergeInDestination the move is refused whatever the action says; the retry
      // sets that flag and keeps the action.
      await expect(move(device.card, { existingContentAction })).rejects.toMatchObject({ code: 'DUPLICATE_CONTENT' });
      expect([told(), await destination()]).toEqual([['TRANSFER_FAILED_DUPLICATE_CONTENT'], 'INTERNAL_STORAGE']);

      await firstValueFrom(device.storage.retryCurrentTransfer());
      const rows = await device.rows();
      expect(ids.map((id) => JSON.parse(rows[id].local_data!).pkgVersion)).toEqual(versions);
      // The page is read as well, since a row could name one version while the folder holds
      // another.
      expect(await Promise.all(ids.map(played))).toEqual(ids.map((id, i) => `card: ${id} in version ${versions[i]}`));
    },
  );

  it('is registered, and a book on both sides holds its lessons once', async () => {
    await fillCard(book('maths', ['sums']), book('games', ['sums', 'dice']));
    await device.import(book('maths', ['sums']));
    await move(device.card, { shouldMergeInDestination: true });
    // Sums counts 2, one for each book that lists it. The copy of maths on the phone must not add
    // a third.
    expect(await device.summary('maths', 'games', 'sums', 'dice')).toEqual([
      'maths: 1 Default ARTIFACT_AVAILABLE',
      'games: 1 Default ARTIFACT_AVAILABLE',
      'sums: 2 Parent ARTIFACT_AVAILABLE',
      'dice: 1 Parent ARTIFACT_AVAILABLE',
    ]);
    expect([await played('sums'), await played('dice')]).toEqual([
      'card: sums in version 1',
      'card: dice in version 1',
    ]);
  });

  it('survives a transfer that was to replace it and is cancelled', async () => {
    await fillCard(lesson('a').package);
    const before = await onCard();
    for (const id of ['a', 'b', 'c']) await device.import(lesson(id, 2).package);
    // Stops while version 2 of `a` is to take the place of version 1 on the card.
    midway(() => firstValueFrom(device.storage.cancelTransfer()));
    const request = { shouldMergeInDestination: true, existingContentAction: KEEP_SOURCE };
    await expect(move(device.card, request)).rejects.toMatchObject({ code: 'CANCELLED' });
    // The tree lists paths and would look the same with either version, so the text of the page is
    // compared too.
    expect([await onCard(), await files.readAsText(`${device.card}content/a/index.html`)]).toEqual([
      before,
      'a in version 1',
    ]);
  });
});

test('nothing is repeated before the first transfer, and an empty library moves too', async () => {
  await firstValueFrom(device.storage.retryCurrentTransfer());
  expect(told()).toEqual([]);
  // A folder given with content/ at its end is taken for the card itself. With nothing to copy,
  // completion is the one event.
  await move(`${device.card}content/`);
  expect([told(), device.storage.getStorageDestinationDirectoryPath()]).toEqual([['TRANSFER_COMPLETED'], device.card]);
});
