/*
 * Tests the download service with preferences in memory and a real events bus, on a download
 * manager whose methods are replaced by spies. `start` plays one start of the app. A test then
 * sets in `states` how a download stands, lets the faked clock run with `after` and compares the
 * log, which holds events, telemetry and removals in their order. Handing the preferences, and
 * with them the `device` map, to another `start` plays a restart.
 */
import { type DownloadEntry, downloadManager, type DownloadOrder, DownloadState } from '@platform/downloads';
import { EMPTY, firstValueFrom, of, Subject, type Subscription, throwError } from 'rxjs';
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import type { SdkConfig } from '../config';
import { EventsBusServiceImpl } from '../events/events-bus-service-impl';
import { type EventsBusEvent, EventNamespace } from '../events/types';
import type { SdkTelemetryService, TelemetryInteractRequest } from '../telemetry/types';
import { DownloadServiceImpl } from './download-service-impl';
import type { DownloadRequest } from './types';

/**
 * `more` comes last, so a test can override each default. The played device cuts its download id
 * out of an address of this form, so the two have to change together.
 */
const request = (identifier: string, more: Partial<DownloadRequest> = {}): DownloadRequest => ({
  identifier,
  downloadUrl: `https://files.example/${identifier}.vkar`,
  mimeType: 'application/vkar',
  filename: `${identifier}.vkar`,
  destinationFolder: 'file:///device/internal/files/',
  isChildContent: false,
  ...more,
});
/**
 * Ended after each test, so that no service works on into the next one. Tests of a restart end
 * them earlier, in place of closing the app.
 */
const toWatch: Subscription[] = [];
/** So long the device takes to say that a download has ended. */
const MOMENT = 10;

/** The service on a device whose download manager is played: a download's id is the address, and it stands as set in `states`. */
function start(preferences = new MemoryPreferences(), device = new Map<string, string>()) {
  // Events, telemetry and removals share one log, so their order among each other can be checked.
  const log: string[] = [];
  // An Error makes the query for that download fail. Without an entry a download is pending, with
  // no bytes and an unknown size.
  const states: Record<string, Partial<DownloadEntry> | Error> = {};
  vi.spyOn(downloadManager, 'enqueue').mockImplementation(async ({ uri, subPath }: DownloadOrder) => {
    // Goes by the file name, so "refused-too" is turned away as well.
    if (subPath.includes('refused')) throw new Error('refused');
    const id = uri.slice('https://files.example/'.length, -'.vkar'.length);
    device.set(subPath, id);
    return id;
  });
  // Answers from the `device` map, which outlives this start when it is passed on to the next.
  vi.spyOn(downloadManager, 'findId').mockImplementation(async (subPath) => device.get(subPath));
  vi.spyOn(downloadManager, 'query').mockImplementation(async (id) => {
    const state = states[id] ?? { bytesDownloadedSoFar: 0, totalSizeBytes: -1, status: DownloadState.Pending };
    if (state instanceof Error) throw state;
    return state as DownloadEntry;
  });
  vi.spyOn(downloadManager, 'ended').mockImplementation(async (id) => {
    // An Error has no status, so the undefined in this list lets a lost download count as ended.
    const ends = [DownloadState.Successful, DownloadState.Failed, undefined];
    // The wait comes before the check, so even a package that is there from the beginning is told
    // 10 ms late.
    do await new Promise((resolve) => setTimeout(resolve, MOMENT));
    while (!states[id] || !ends.includes((states[id] as Partial<DownloadEntry>).status));
  });
  vi.spyOn(downloadManager, 'remove').mockImplementation(async (id) => {
    // The map is keyed by path, so the id has to be searched for among the values.
    for (const [subPath, each] of device) if (each === id) device.delete(subPath);
    return log.push(`removed ${id}`);
  });
  const eventsBus = new EventsBusServiceImpl({ eventsBusConfig: { debugMode: false } } as SdkConfig);
  // An event with a payload is logged as identifier, percentage and status, such as "book 13 2";
  // one without is logged by its type, such as START.
  const note = ({ type, payload }: EventsBusEvent) => {
    const progress = payload as { identifier: string; progress: number; status: number } | undefined;
    log.push(progress ? `${progress.identifier} ${progress.progress} ${progress.status}` : type);
  };
  toWatch.push(eventsBus.events(EventNamespace.DOWNLOADS).subscribe(note));
  // Throws after it has logged, so these tests also show that failing telemetry doesn't stop the
  // queue.
  const interact = ({ subType, objId }: TelemetryInteractRequest) => {
    log.push(`${subType!.replace('ContentDownload-', '')} ${objId}`);
    throw new Error('Telemetry is out of order');
  };
  const service = new DownloadServiceImpl(preferences, eventsBus, { interact } as never as SdkTelemetryService);
  toWatch.push(service.onInit().subscribe());
  return {
    service,
    states,
    preferences,
    device,
    /** What has happened since the last call, after so many seconds. */
    async after(seconds = 0) {
      // Zero seconds still let waiting promises go on. `splice` hands out the log and empties it
      // in one step.
      await vi.advanceTimersByTimeAsync(seconds * 1000);
      return log.splice(0);
    },
    add: (...requests: DownloadRequest[]) => firstValueFrom(service.download(requests)),
    cancel: (identifier: string, telemetry?: boolean) => firstValueFrom(service.cancel({ identifier }, telemetry)),
    queue: async () => (await firstValueFrom(service.getActiveDownloadRequests())).map(({ identifier }) => identifier),
  };
}

beforeEach(() => {
  // Has to come before a service starts, or its timers would run on the real clock.
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue(undefined);
  vi.spyOn(console, 'warn').mockReturnValue(undefined);
});
afterEach(() => {
  // The services stop while the clock is still faked; `splice` also leaves the list empty for the
  // next test.
  toWatch.splice(0).forEach((subscription) => subscription.unsubscribe());
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('takes orders again after a start that finds the list of the former ones damaged', async () => {
  const preferences = new MemoryPreferences();
  // The text breaks off inside its second entry and can't be parsed, so the complete first entry
  // is lost with it.
  await firstValueFrom(preferences.putString('to_download_list', '[{"identifier":"old"},{"id'));
  const { add, after, queue } = start(preferences);
  await after();
  await add(request('new'));
  expect(await queue()).toEqual(['new']);
});

it('downloads one request after the other, books first, and hands each over when it has arrived', async () => {
  const { service, states, add, cancel, after, queue } = start();
  const handedOver: DownloadRequest[] = [];
  service.registerOnDownloadCompleteDelegate({
    onDownloadCompletion: (done) => {
      handedOver.push(done);
      return service.cancel(done, false);
    },
  });
  expect(await after(5)).toEqual([]);
  // The priority puts "book" ahead of the lesson ordered before it. The second order of "lesson"
  // adds no second entry.
  await add(request('lesson'), request('book', { withPriority: 1 }), request('lesson', { downloadUrl: 'again' }));
  expect(await queue()).toEqual(['book', 'lesson']);
  expect(await after()).toEqual(['START', 'Initiate book']);

  // 125 of 1000 bytes are 12.5 percent, told as 13. The last number is the status, 2 for a running
  // download. It is told once in five seconds, as nothing changes in between.
  states['book'] = { bytesDownloadedSoFar: 125, totalSizeBytes: 1000, status: DownloadState.Running };
  expect(await after(5)).toEqual(['book 13 2']);
  // A higher priority doesn't interrupt what is running: "urgent" begins when "book" has ended,
  // but ahead of the older "lesson".
  await add(request('urgent', { withPriority: 9 }));
  expect(await after(1)).toEqual([]);
  states['book'] = { bytesDownloadedSoFar: 1000, totalSizeBytes: 1000, status: DownloadState.Successful };
  // The delegate cancels the request that it was handed, which removes the package and makes room
  // for the next. It passes `false` for telemetry, so no "Cancel book" appears.
  expect(await after(1)).toEqual([
    ...['Success book', 'book 100 8', 'END', 'removed book'],
    ...['START', 'Initiate urgent'],
  ]);
  expect(handedOver).toMatchObject([
    { identifier: 'book', downloadedFilePath: 'file:///device/internal/files/Download/book.vkar' },
  ]);
  expect(await queue()).toEqual(['urgent', 'lesson']);
  // Without the second argument the cancel is reported, unlike the delegate's.
  await cancel('urgent');
  expect(await after()).toEqual(['removed urgent', 'Cancel urgent', 'START', 'Initiate lesson']);
});

test('packages that come at once follow each other without a wait, and each is told from its start to its end', async () => {
  const { service, states, add, after } = start();
  service.registerOnDownloadCompleteDelegate({ onDownloadCompletion: (done) => service.cancel(done, false) });
  const ids = ['a', 'b', 'c'];
  // Set before the order, so each package is there as soon as its download begins.
  for (const id of ids) states[id] = { bytesDownloadedSoFar: 9, totalSizeBytes: 9, status: DownloadState.Successful };
  await add(...ids.map((id) => request(id)));
  // Three packages at 10 ms each use up the 30 ms given here. With any wait between them, the last
  // would be missing from the log.
  expect(await after((ids.length * MOMENT) / 1000)).toEqual(
    ids.flatMap((id) => ['START', `Initiate ${id}`, `Success ${id}`, `${id} 100 8`, 'END', `removed ${id}`]),
  );
});

test('a package that comes while its download is cancelled is not taken in', async () => {
  const { service, states, add, cancel, after } = start();
  // Completes without cancelling the request, so a removal can't come from the delegate.
  service.registerOnDownloadCompleteDelegate({ onDownloadCompletion: () => EMPTY });
  states['a'] = { bytesDownloadedSoFar: 9, totalSizeBytes: 9, status: DownloadState.Successful };
  await add(request('a'));
  const { query, remove } = vi.mocked(downloadManager);
  // Resolves when the cancel has reached the removal. That takes another 10 ms, which leaves time
  // for the query to answer in the middle of it.
  const isLeaving = new Promise<void>((resolve) => {
    remove.mockImplementationOnce(async () => {
      resolve();
      return new Promise((removed) => setTimeout(removed, MOMENT, 1));
    });
  });
  // Forces the order: the query itself sets off the cancel, waits until the removal is under way,
  // and then reports a complete package.
  query.mockImplementationOnce(async () => {
    void cancel('a', false);
    await isLeaving;
    return states['a'] as DownloadEntry;
  });
  // Neither success nor progress nor END is told once the cancel is under way. The replaced
  // removal writes no log, so "removed a" is missing, too.
  expect(await after(1)).toEqual(['START', 'Initiate a']);
});

test('an outline waits for other outlines alone, and leaves what runs beside it as it is', async () => {
  const { service, states, add, cancel, after, queue } = start();
  service.registerOnDownloadCompleteDelegate({ onDownloadCompletion: (done) => service.cancel(done, false) });
  const outline = { isOutline: true };
  // The lesson names its book through `rollUp`, not through `collections`, and that book is
  // ordered further down.
  await add(request('film'), request('lesson', { isChildContent: true, rollUp: { l1: 'other' } }));
  states['film'] = { bytesDownloadedSoFar: 1, totalSizeBytes: 4, status: DownloadState.Running };
  expect(await after(1)).toEqual(['START', 'Initiate film', 'film 25 2']);
  // "book" begins beside the running film, while "other" has to wait for "book", an outline like
  // itself.
  await add(request('book', outline), request('other', outline));
  expect(await after()).toEqual(['START', 'Initiate book']);
  states['book'] = { bytesDownloadedSoFar: 1, totalSizeBytes: 1, status: DownloadState.Successful };
  expect(await after(0.3)).toEqual([
    ...['Success book', 'book 100 8', 'END', 'removed book'],
    ...['START', 'Initiate other'],
  ]);
  // Before its book is there, a lesson would come as a download of its own.
  await cancel('film', false);
  // The film's place is free now, but the lesson still waits because "other" is on its way.
  expect(await after()).toEqual(['removed film']);
  await cancel('other', false);
  // With "other" out of the queue the lesson has nothing left to wait for. It isn't dropped along
  // with it, as it names no `collections`.
  expect(await after()).toEqual(['removed other', 'START', 'Initiate lesson']);
  await add(request('third', outline));
  expect(await queue()).toEqual(['lesson', 'third']);
  // Lets "third" begin beside the running lesson, and drops that part of the log.
  await after();
  await firstValueFrom(service.cancelAll());
  // Both removals come before the reports, and five further seconds bring no new start.
  expect(await after(5)).toEqual(['removed lesson', 'removed third', 'Cancel lesson', 'Cancel third']);
});

test('a download that fails keeps its place until it is cancelled; one that gets lost is given up', async () => {
  const { states, add, cancel, after } = start();
  // A total size of 0 allows no percentage, so the progress is told as -1; the 16 is the status of
  // a failure.
  states['a'] = { bytesDownloadedSoFar: 5, totalSizeBytes: 0, status: DownloadState.Failed };
  states['b'] = new Error('lost');
  await add(request('a'), request('b'), request('c'));
  // In these three seconds "b" doesn't begin, because the failed "a" still holds its place.
  expect(await after(3)).toEqual(['START', 'Initiate a', 'a -1 16', 'END']);
  await cancel('a', false);
  // Cancelling something that isn't in the queue leaves no trace in the log below.
  await cancel('unknown');
  // Unlike "a", the lost "b" is removed and cancelled by the service itself, which lets "c" begin.
  // "c" is pending with an unknown size, hence -1 and status 1.
  expect(await after(2)).toEqual([
    ...['removed a', 'START', 'Initiate b', 'b -1 16', 'END', 'removed b', 'Cancel b'],
    ...['START', 'Initiate c', 'c -1 1'],
  ]);
});

test('an address that is refused is looked up again, for as long as that brings anything', async () => {
  const { service, states, add, after } = start();
  const found = ['a-2', 'a-3', 'a-4'];
  service.registerOnDownloadCompleteDelegate({
    onDownloadCompletion: (done) => service.cancel(done, false),
    findAddress: () => of(`https://files.example/${found.shift()}.vkar`),
  });
  // A new address is looked up as long as more bytes came than at the refusal before. "a" is
  // refused at 0 bytes and leads to "a-2"; that one got 1 byte, which is more, and leads to "a-3";
  // there it is still 1, so the search ends.
  const refused = { totalSizeBytes: 4, status: DownloadState.Failed, isRefused: true };
  states['a'] = { ...refused, bytesDownloadedSoFar: 0 };
  states['a-2'] = { ...refused, bytesDownloadedSoFar: 1 };
  states['a-3'] = { ...refused, bytesDownloadedSoFar: 1 };
  await add(request('a'));
  // Three beginnings for the three addresses, then a single failure at 1 of 4 bytes, which is 25
  // percent.
  expect(await after(9)).toEqual([...Array(3).fill(['START', 'Initiate a']).flat(), 'a 25 16', 'END']);
  // The last address is left over, so no lookup followed the refusal that brought no gain.
  expect(found).toEqual(['a-4']);
});

test('a download that is cancelled while its address is looked up does not come back', async () => {
  const { service, states, add, cancel, after } = start();
  // Leaves the lookup open until the test answers it, so that the cancel falls in between.
  const answer = new Subject<string>();
  service.registerOnDownloadCompleteDelegate({ onDownloadCompletion: () => EMPTY, findAddress: () => answer });
  states['a'] = { bytesDownloadedSoFar: 0, totalSizeBytes: 4, status: DownloadState.Failed, isRefused: true };
  await add(request('a'), request('b'));
  // The refusal isn't told as a failure, and "b" has to wait, since "a" keeps its place during the
  // lookup.
  expect(await after(1)).toEqual(['START', 'Initiate a']);
  await cancel('a', false);
  // The answer comes too late: it must neither put "a" back into the queue nor begin it again.
  answer.next('https://files.example/a-2.vkar');
  answer.complete();
  expect(await after()).toEqual(['removed a', 'START', 'Initiate b']);
});

test('a download that has failed starts anew when it is ordered again', async () => {
  const { states, add, after, queue } = start();
  states['a'] = { bytesDownloadedSoFar: 5, totalSizeBytes: 0, status: DownloadState.Failed };
  await add(request('a'));
  // Lets the download fail and drops what was logged about it.
  await after(1);
  await add(request('a'));
  // The failed download is removed from the device before the new one begins, and the queue still
  // holds a single entry.
  expect(await after()).toEqual(['removed a', 'START', 'Initiate a']);
  expect(await queue()).toEqual(['a']);
});

test('a request that the device refuses makes room for the next, also after a cancel', async () => {
  const { add, cancel, after, queue } = start();
  await add(request('refused'), request('a'), request('refused-too'), request('b'));
  // A refusal by the device is reported as a cancel. There is no removal, as the device never
  // accepted the download.
  expect(await after()).toEqual(['Cancel refused', 'START', 'Initiate a']);
  await cancel('a');
  // "refused-too" is tried when its turn comes after "a", and its refusal passes the turn on to
  // "b".
  expect(await after()).toEqual(['removed a', 'Cancel a', 'Cancel refused-too', 'START', 'Initiate b']);
  expect(await queue()).toEqual(['b']);
});

test('a lesson waits until the server has told the address of its book', async () => {
  const { service, add, after } = start();
  // An empty address together with `lookUp` stands for a request whose address the server has yet
  // to tell.
  const open = { downloadUrl: '', lookUp: { contentStatusArray: ['Live'] } };
  const ofBook = { isChildContent: true, collections: ['book'] };
  // "lesson" waits because its book is in the queue, even though that can't begin yet. "other"
  // names no book, and no outline is queued, so it may begin.
  await add(request('book', open), request('lesson', ofBook), request('other', { isChildContent: true }));
  expect(await after()).toEqual(['START', 'Initiate other']);
  // Nothing was found for the book, so it leaves the queue. No delegate tells here which books are
  // stored, so the lesson isn't dropped as left over but comes by itself.
  await firstValueFrom(service.endLookUp(['book'], []));
  await firstValueFrom(service.cancelEach(['other']));
  expect(await after()).toEqual(['removed other', 'Cancel other', 'START', 'Initiate lesson']);
});

test('a request without an address lets others pass until the server has told it', async () => {
  const { service, add, cancel, after, queue } = start();
  const open = { downloadUrl: '', lookUp: { contentStatusArray: ['Live'] } };
  await add(request('cancelled', open), request('found', open), request('unknown', open), request('a'));
  expect(await after()).toEqual(['START', 'Initiate a']);
  await cancel('cancelled', false);
  const ids = ['cancelled', 'found', 'unknown', 'a'];
  // The first list holds what was asked for, the second what was found. "unknown" was not found
  // and leaves; "cancelled" was found but doesn't come back; "a" had its address already and
  // stays, although it isn't among the found.
  await firstValueFrom(service.endLookUp(ids, [request('cancelled'), request('found')]));
  expect(await queue()).toEqual(['found', 'a']);
  await cancel('a', false);
  expect(await after()).toEqual(['removed a', 'START', 'Initiate found']);
});

test('all can be cancelled at once; when the device does not let go of the running one, nothing changes', async () => {
  const { service, add, after, queue } = start();
  // Two orders at the same moment must both reach the stored list, without one overwriting the
  // other.
  await Promise.all([add(request('a')), add(request('b'), request('c'))]);
  expect(await after()).toEqual(['START', 'Initiate a']);
  // The device fails to remove the running download once. The queue must then stay whole, so that
  // the cancel can be repeated.
  vi.mocked(downloadManager.remove).mockRejectedValueOnce(new Error('busy'));
  await expect(firstValueFrom(service.cancelAll())).rejects.toThrow('busy');
  expect(await queue()).toEqual(['a', 'b', 'c']);
  await firstValueFrom(service.cancelAll());
  // Just "a" had been given to the device, so there is one removal, but all three cancels are
  // reported.
  expect(await after(5)).toEqual(['removed a', 'Cancel a', 'Cancel b', 'Cancel c']);
  expect(await queue()).toEqual([]);
});

test('what others want, too, is fetched for them alone when a book is cancelled', async () => {
  const { service, add } = start();
  // Orders of the same identifier become one entry. "shared" then comes for "book" and "other";
  // "wanted first" comes for "book" and, through the order that names no book, for itself.
  await add(
    request('book'),
    request('shared', { collections: ['book'] }),
    request('shared', { collections: ['other'] }),
    request('held', { collections: ['book'] }),
    request('wanted first', { collections: ['book'] }),
    request('wanted first'),
  );
  await firstValueFrom(service.cancelEach(['book']));
  // The cancelled book is gone from every entry. "held" had no other and is left without any; it
  // stays in the queue here, where no delegate is registered to tell what is stored.
  expect(await firstValueFrom(service.getActiveDownloadRequests())).toMatchObject([
    { identifier: 'shared', collections: ['other'] },
    { identifier: 'held', collections: undefined },
    { identifier: 'wanted first', collections: ['wanted first'] },
  ]);
});

test.each(['is cancelled', 'fails', 'was not taken in', 'is unknown to the server'])(
  'a book that %s takes the lessons along that were ordered for it alone',
  async (end) => {
    const { service, states, add, cancel, after, queue } = start();
    service.registerOnDownloadCompleteDelegate({
      onDownloadCompletion: (done) => service.cancel(done, false),
      // Names one stored book throughout, and "book" is not it, however its download ends.
      findPresent: async () => new Set(['stored']),
    });
    const open = { downloadUrl: '', lookUp: { contentStatusArray: [] } };
    await add(
      request('book', end === 'is unknown to the server' ? open : { isOutline: true }),
      request('only here', { collections: ['book'] }),
      request('not looked up', { ...open, collections: ['book'] }),
      request('shared', { collections: ['book', 'stored'] }),
      request('wanted itself', { collections: ['book', 'wanted itself'] }),
    );
    // Gives the book time to begin, where it has an address.
    await after(1);
    if (end === 'is unknown to the server') await firstValueFrom(service.endLookUp(['book'], []));
    if (end === 'is cancelled') await cancel('book');
    // The package arrives and the delegate lets the request go, but `findPresent` still doesn't
    // name the book, so it counts as not taken in.
    if (end === 'was not taken in') states['book'] = { status: DownloadState.Successful };
    if (end === 'fails') states['book'] = new Error('lost');
    await after(1);
    // The two lessons that name nothing but the book are gone. "shared" stays for the stored book,
    // and "wanted itself" because its own identifier is in its list.
    expect(await queue()).toEqual(['shared', 'wanted itself']);
  },
);

test('the lessons of a book that is on the device come although its update fails', async () => {
  const { service, states, add, after, queue } = start();
  service.registerOnDownloadCompleteDelegate({
    onDownloadCompletion: () => EMPTY,
    findPresent: async () => new Set(['book']),
  });
  // Plays an update that gets lost, while `findPresent` goes on naming the book as stored.
  states['book'] = new Error('lost');
  await add(request('book', { isOutline: true }), request('lesson', { isChildContent: true, collections: ['book'] }));
  await after(2);
  // "book" was given up, but its lesson still has a stored book to belong to.
  expect(await queue()).toEqual(['lesson']);
});

test('what is held up by its server lets others pass, and goes on when that answers', async () => {
  const { service, states, add, after, queue } = start();
  service.registerOnDownloadCompleteDelegate({ onDownloadCompletion: (done) => service.cancel(done, false) });
  // Counts as running, but waits for its server with no bytes and an unknown size.
  const heldUp = { bytesDownloadedSoFar: 0, totalSizeBytes: -1, status: DownloadState.Running, isHeldUp: true };
  Object.assign(states, { 'silent book': heldUp, 'silent lesson': heldUp });
  const ofBook = (book: string) => ({ isChildContent: true, collections: [book] });
  await add(
    request('silent book', { isOutline: true }),
    request('its lesson', ofBook('silent book')),
    request('book', { isOutline: true }),
    request('silent lesson', ofBook('stored')),
    request('lesson', ofBook('stored')),
    request('last', ofBook('stored')),
  );
  await after(2);
  // Reads from the calls of the download manager what was begun, in that order; the title given to
  // it is the file name.
  const begun = () => vi.mocked(downloadManager.enqueue).mock.calls.map(([{ title }]) => title.replace('.vkar', ''));
  // Outlines and other downloads each have one that hangs and one that passes it. "its lesson"
  // waits for the silent book, and "last" waits because "lesson" isn't held up.
  expect(begun()).toEqual(['silent lesson', 'silent book', 'lesson', 'book']);
  for (const id of ['silent book', 'silent lesson']) states[id] = { status: DownloadState.Successful };
  await after(2);
  expect(await queue()).toEqual(['its lesson', 'book', 'lesson', 'last']);
  // The two that were silent are done, yet nothing new begins, since "lesson" and "book" are still
  // running.
  expect(begun()).toHaveLength(4);
});

test('on a full storage a download leaves the queue as soon as that can be written, and the next begins', async () => {
  const { preferences, add, cancel, after, queue } = start();
  await add(request('a'), request('b'));
  await after(1);
  // From here on each write fails, as on a full storage, so the shortened queue can't be saved.
  const write = vi.spyOn(preferences, 'putString').mockReturnValue(throwError(() => new Error('full')));
  await expect(cancel('a')).rejects.toThrow('full');
  await after(5);
  // "a" is still listed, and "b" has not begun in its place.
  expect(await queue()).toEqual(['a', 'b']);
  write.mockRestore();
  // The cancel was kept in mind: once writing works again, "a" leaves within a second without
  // another call.
  expect(await after(1)).toEqual(['START', 'Initiate b']);
  expect(await queue()).toEqual(['b']);

  // Ordered again before it has left, it stays.
  vi.mocked(downloadManager.remove).mockRejectedValueOnce(new Error('full'));
  await expect(cancel('b')).rejects.toThrow('full');
  await add(request('b'));
  // Long enough for another attempt to take "b" out, if the new order had not withdrawn the
  // cancel.
  await after(3);
  expect(await queue()).toEqual(['b']);
});

test('the next start goes on with the queue', async () => {
  const { preferences, add, after } = start();
  await add(request('a'), request('b'));
  await after();
  // Ends the first service, so that the two don't work on the same preferences at once.
  toWatch.splice(0).forEach((subscription) => subscription.unsubscribe());
  // Just the preferences are handed over, so the queue can have come from nowhere else.
  expect(await start(preferences).after()).toEqual(['START', 'Initiate a']);
});

test('what the device goes on with after a restart, out of its turn, ends when it is cancelled', async () => {
  const { service, preferences, device, add, after } = start();
  // "book" stands first but has no address yet, so "film" begins out of its turn.
  await add(request('book', { downloadUrl: '', lookUp: { contentStatusArray: [] } }), request('film'));
  expect(await after()).toEqual(['START', 'Initiate film']);
  await firstValueFrom(service.endLookUp(['book'], [request('book')]));
  toWatch.splice(0).forEach((subscription) => subscription.unsubscribe());
  // The device map goes along as well: to the device, "film" is still under way.
  const next = start(preferences, device);
  expect(await next.after()).toEqual(['START', 'Initiate book']);
  // "film" isn't the download that the new service has begun, but the cancel must still reach it
  // on the device, or it would go on there unasked.
  await next.cancel('film', false);
  expect(await next.after()).toEqual(['removed film']);
});

test('downloads can be followed by a value deep inside them', async () => {
  const { service, states, add, after } = start();
  const ofBook = { rollUp: { l1: 'book' } };
  states['a'] = { bytesDownloadedSoFar: 1, totalSizeBytes: 1, status: DownloadState.Successful };
  await add(request('a', ofBook), request('b', ofBook), request('c'));
  await after(1);
  // Without a default, `firstValueFrom` would reject when the stream ends without a value, as it
  // does for the empty path below.
  const track = (fieldPath: string, value: unknown) =>
    firstValueFrom(service.trackDownloads({ groupBy: { fieldPath, value } }), { defaultValue: undefined });
  const ids = (requests?: DownloadRequest[]) => requests?.map(({ identifier }) => identifier);
  const found = await track('rollUp.l1', 'book');
  // "a" is in both lists: it has arrived, but no delegate took it out of the queue. "c" has no
  // `rollUp` and belongs to neither.
  expect([ids(found?.completed), ids(found?.queued)]).toEqual([['a'], ['a', 'b']]);
  // Content that is deleted from the device no longer counts as completed.
  service.onContentDelete('a');
  expect((await track('rollUp.l1', 'book'))?.completed).toEqual([]);
  expect(await track('', 'book')).toBeUndefined();
});
