/*
 * Tests the way of a file that is handed to the app, from its copy in the inbox to the dialog, the
 * toast, the opened screen and the removal of the copy. Helpers store a file, queue it as a launch
 * action and let the splash service handle it; others hold an import back, build packages with
 * chosen contents or make storing fail. The tests then act on the dialogs as a user would. Handing
 * over doesn't wait for the import, so results are waited for or polled before a test goes on.
 */
import { FileError, files } from '@platform/files';
import { queueLaunchAction } from '@platform/splash';
import { receive } from '@platform/splash/inbox';
import { noteOriginal, type Original } from '@platform/splash/originals';
import { INBOX } from '@platform/splash/received';
import { ContentEventType, EventNamespace, type ProfileImportResponse } from '@sdk';
import { lesson, packageOf, PARENT } from '@sdk/content-package/testing';
import { QvPopoverComponent } from '@src/app/components/popups/qv-popover/qv-popover.component';
import { RouterLinks } from '@src/app/constants';
import { importPackage } from '@src/app/download-manager/testing';
import {
  addClass,
  button,
  control,
  located,
  openScreen,
  type SampleClass,
  see,
  seeNo,
  server,
  type TestApp,
} from '@src/testing';
import { platformUrl } from '@src/testing/server';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { firstValueFrom, from, Subject, switchMap } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { SplashScreenService } from '../splash-screen.service';
import { ScreensService } from '../user-groups/screens.service';
import { LinksService } from './links.service';

/**
 * Written out and not taken from the app's keys, so that the tests check the wording that the user
 * reads.
 */
const LOADED = 'The file has been loaded';
const FAILED = 'The file could not be loaded. Please ask for it to be sent again.';
const REFUSED = "The app can't open this kind of file";

const sample = async (name: string) =>
  new Uint8Array(await (await fetch(`${platformUrl}/samples/${name}`)).arrayBuffer());
const dialog = () => control('dialog', 'Load a file');
/**
 * Polls, because the copy is finished after the toast or the screen that a test has waited for.
 */
const expectNoCopy = () => expect.poll(() => files.readEntries(INBOX)).toEqual([]);

/**
 * Goes the way of a real launch. Without bytes the sample of that name is used; with them, a test
 * can give one file the name or the contents of another.
 */
async function handOver(app: TestApp, name: string, bytes?: Uint8Array<ArrayBuffer>, original?: object): Promise<void> {
  const received = await receive(new File([bytes ?? (await sample(name))], name));
  // Must come before the action is handled, which looks the original up by the path of the copy.
  if (original) noteOriginal(received.filePath, original as Original);
  queueLaunchAction({ type: 'IMPORT', payload: { ...received } });
  await app.inject(SplashScreenService).handleQuorvelSplashScreenActions();
}

/**
 * The mark of the unknown sender is the difference: it turns the import of an archive into a
 * question.
 */
async function handOverFromStranger(app: TestApp, name: string): Promise<void> {
  const received = await receive(new File([await sample(name)], name));
  queueLaunchAction({ type: 'IMPORT', payload: { ...received, isSenderUnknown: true } });
  await app.inject(SplashScreenService).handleQuorvelSplashScreenActions();
}

/** Keeps the next import from starting. Answers how to let it. */
function holdImport({ sdk: { contentService } }: TestApp): () => void {
  let release!: () => void;
  const released = new Promise<void>((resolve) => (release = resolve));
  // Bound before the spy takes its place; a call through contentService inside the mock would
  // reach the spy instead.
  const importVkar = contentService.importVkar.bind(contentService);
  // Holds a single import. Later ones go straight to the real method.
  vi.spyOn(contentService, 'importVkar').mockImplementationOnce((request) =>
    from(released).pipe(switchMap(() => importVkar(request))),
  );
  return release;
}

it('loads a package on LOAD, heeds no other import, and opens its lesson without a connection', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // Held so that the events sent below arrive while the import is under way.
  const release = holdImport(app);
  await handOver(app, 'lesson.vkar');
  app.setOnline(false);
  await see(/File name: .lesson\.vkar/);
  await see(/Size: \d+\.\d\d KB/);
  await app.expectAccessible();
  // No original was noted for this file, so the dialog has no box for deleting it.
  expect(dialog().element().querySelector('ion-checkbox')).toBeNull();
  await button('Load').click();
  await expect.element(button('Load')).toBeDisabled();
  // Close doesn't call off a running import: the progress is still seen below, and the lesson
  // still opens.
  await dialog().getByRole('button', { name: 'Close' }).click();

  const emit = (type: ContentEventType, payload: object) =>
    app.sdk.eventsBusService.emit({ namespace: EventNamespace.CONTENT, event: { type, payload } });
  // The path of the copy is made while the file is received, so it is read from the call.
  const { sourceFilePath } = vi.mocked(app.sdk.contentService.importVkar).mock.lastCall![0];
  // One event belongs to this file and the next two to another source. The count must stay at 20 /
  // 45, and the foreign end must not open 'birds'.
  emit(ContentEventType.IMPORT_PROGRESS, { currentCount: 20, totalCount: 45, sourceFilePath });
  emit(ContentEventType.IMPORT_PROGRESS, { currentCount: 1, totalCount: 2, sourceFilePath: 'a download' });
  emit(ContentEventType.IMPORT_COMPLETED, { contentId: 'birds', sourceFilePath: 'a download' });
  await see('20 / 45');
  release();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'food-groups' } });
  await app.expectToast(LOADED);
  await app.expectTelemetry({ eid: 'IMPRESSION', pageId: 'import-content-popup' }, { type: 'delete-unchecked' });
  await expectNoCopy();
});

// The number is how often the original is removed, and also the state of the box: 1 gives checked,
// 0 gives unchecked.
it.each([
  ['with the leave of the browser', 'granted', 1],
  ['not when that is refused', 'denied', 0],
])('deletes a file that the installed app was opened with: %s', async (_, permission, count) => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // The import calls just these two methods of an original: one when the box is tapped, one after
  // a whole import.
  const original = { requestPermission: vi.fn(async () => permission), remove: vi.fn(async () => undefined) };
  await handOver(app, 'lesson.vkar', undefined, original);
  await see(dialog());
  const box = dialog().element().querySelector('ion-checkbox')!;
  await located(box).click();
  // Permission is asked for at the tap on the box, before Load, and the box then follows the
  // answer.
  await expect.poll(() => original.requestPermission).toHaveBeenCalledOnce();
  await expect.poll(() => box.checked).toBe(!!count);
  await button('Load').click();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS);
  expect(original.remove).toHaveBeenCalledTimes(count);
});

it('puts a package on the storage that the user has chosen', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const destinationFolder = 'file:///device/sdcard/files/';
  // The list of contents is empty, so the call serves to change the chosen storage.
  await firstValueFrom(app.sdk.storageService.transferContents({ contentIds: [], destinationFolder }));
  await handOver(app, 'lesson.vkar');
  await button('Load').click();
  const basePath = expect.stringContaining('/device/sdcard/');
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'food-groups', basePath } });
});

it('offers packages one after the other; one that is declined or left opens nothing', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // Meant for the second package: the first is declined before its import and doesn't use up the
  // hold.
  const release = holdImport(app);
  await handOver(app, 'course.vkar');
  await handOver(app, 'lesson.vkar');
  await see('course.vkar');
  await dialog().getByRole('button', { name: 'Close' }).click();
  await see('lesson.vkar');
  await button('Load').click();
  await see('Importing');
  // Back takes the dialog away but not the import, which still ends in its toast. Without an
  // answer from the dialog no screen opens.
  app.pressBack();
  await seeNo(dialog());
  release();
  await app.expectToast(LOADED);
  await expectNoCopy();
  expect(app.sdk.contentService.importVkar).toHaveBeenCalledOnce();
  // The one route is the settings screen where the test began.
  expect(app.routes).toHaveLength(1);
});

/**
 * This and the change of user each add a route, and the test waits for it before it looks for the
 * question again.
 */
const followLink = (app: TestApp) => app.inject(LinksService).openLink('https://learn.example/play/content/birds');
const changeUser = (app: TestApp) => app.inject(ScreensService).openForNewUser();

it.each([
  ['lesson.vkar', 'a link', followLink],
  ['class.vkpr', 'a link', followLink],
  ['lesson.vkar', 'a change of user', changeUser],
  ['class.vkpr', 'a change of user', changeUser],
])('the question for %s outlasts %s, and back declines it', async (name, _, happen) => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // Handed over by an unknown sender so that class.vkpr asks too; a package asks in either case.
  await handOverFromStranger(app, name);
  await see(dialog());
  await happen(app);
  await expect.poll(() => app.routes).toHaveLength(2);
  await see(dialog());
  // While the question is open the copy must still be there, since a yes would need it.
  expect(await files.readEntries(INBOX)).toHaveLength(1);
  app.pressBack();
  await seeNo(dialog());
  await expectNoCopy();
});

it('the question for a file waits for the popup that the user has just tapped for', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  let arrive!: () => void;
  // The component comes as a promise that the test settles itself, so the tapped popup is still
  // loading when the file arrives.
  const program = new Promise<typeof QvPopoverComponent>((resolve) => (arrive = () => resolve(QvPopoverComponent)));
  const popup = app.popups.showPopover(program, { qvPopoverHeading: 'Tapped', actionsButtons: [] });
  await see(control('dialog', 'Loading'));
  await handOver(app, 'lesson.vkar');
  arrive();
  const { dismiss } = await popup;
  await see(control('dialog', 'Tapped'));
  // The question for the file may appear only after this popup has gone.
  await dismiss();
  await see(dialog());
});

it('back calls off what is loaded above an offered package, and not the offer', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  await handOver(app, 'lesson.vkar');
  await see(dialog());
  // The held response keeps the link's loader above the offer, so that the first back has the
  // loader to close and the second the offer.
  server.hold('/api/content/v1/read/birds');
  void app.inject(LinksService).openLink('https://learn.example/play/content/birds');
  const loader = control('dialog', 'Loading');
  await see(loader);
  app.pressBack();
  await seeNo(loader);
  await see(dialog());
  app.pressBack();
  await seeNo(dialog());
});

/** The sample's lesson, as a stranger has described it. */
async function lessonWith(claims: object) {
  // Unpacks the sample, overwrites fields of the first item in its manifest and packs it again.
  // The other entries stay as they are.
  const entries = unzipSync(await sample('lesson.vkar'));
  const manifest = JSON.parse(strFromU8(entries['manifest.json']));
  Object.assign(manifest.archive.items[0], claims);
  return new Uint8Array(zipSync({ ...entries, 'manifest.json': strToU8(JSON.stringify(manifest)) }));
}
const forNewerApp = () => lessonWith({ compatibilityLevel: 99 });

it('names what a package would replace as the phone knows it, and goes on to replace it', async () => {
  const app = await openScreen(RouterLinks.SETTINGS, { downloaded: ['food-groups'] });
  // The file calls the lesson 'Festival songs', but its id is that of the downloaded one, so the
  // dialog has to show the phone's own title. With version 9999 it counts as newer and replaces
  // that lesson.
  await handOver(app, 'festival-songs.vkar', await lessonWith({ name: 'Festival songs', pkgVersion: 9999 }));
  await see('Will change on your phone:');
  await see('What Is in My Lunch?');
  await app.expectAccessible();
  await button('Load').click();
  await app.expectToast(LOADED);
});

const collection = { mimeType: 'application/vnd.drovan.content-collection', contentType: 'TextBook' };
/** A book of two lessons, of which one may be damaged, and one is not in the file: its sender hasn't downloaded it. */
function bookFile(pkgVersion: number, isDamaged = false): Uint8Array<ArrayBuffer> {
  const parts = ['whole', 'spoilt', 'absent'].map((id) => lesson(id, 1, PARENT));
  // Takes the entries of the first two lessons. 'absent' is still listed in the book, but nothing
  // of it is packed.
  const [whole, spoilt] = parts.map(({ entries }) => entries);
  const childNodes = parts.map(({ item }) => item.identifier!);
  const children = childNodes.map((identifier) => ({ identifier }));
  const root = { ...collection, identifier: 'gift', name: 'A gift', pkgVersion, childNodes, children };
  const entries = { ...whole, ...spoilt };
  // This entry can't be unpacked, while the rest of the book can.
  if (isDamaged) entries['spoilt/files.zip'] = strToU8('no zip file');
  return new Uint8Array(packageOf([root, ...parts.map(({ item }) => item)], entries));
}

it.each([
  ['with a damaged lesson', [bookFile(1, true)], 'The file has been loaded, except for damaged lessons: 1'],
  ['whose sender lacks a lesson', [bookFile(1)], LOADED],
  [
    'in an older version than the phone has',
    [bookFile(2), bookFile(1)],
    'Your phone already has a newer version of this',
  ],
])(
  'says what came of a book %s, opens it, and deletes no file that it has not taken in whole',
  async (_, books, text) => {
    const app = await openScreen(RouterLinks.SETTINGS);
    const original = { requestPermission: async () => 'granted', remove: vi.fn(async () => undefined) };
    // Books before the last go in directly, without a dialog. In the third case version 2 is there
    // when version 1 is handed over; in the others the loop has nothing to do.
    for (const book of books.slice(0, -1)) await importPackage(app.sdk, book);
    await handOver(app, 'gift.vkar', books.at(-1), original);
    await see(dialog());
    await located(dialog().element().querySelector('ion-checkbox')!).click();
    // Waits for the tick, so that Load is tapped with the deletion already agreed to.
    await expect.poll(() => dialog().element().querySelector('ion-checkbox')!.checked).toBe(true);
    await button('Load').click();
    await app.expectToast(text);
    await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'gift' } });
    // A lesson that the file never held doesn't make it incomplete, so that original is removed
    // once. The damaged book and the outdated one keep theirs.
    expect(original.remove).toHaveBeenCalledTimes(text === LOADED ? 1 : 0);
  },
);

it.each([
  ['was cut off', () => sample('truncated.vkar'), [], FAILED],
  ['is a database', () => sample('class.vkpr'), [], FAILED],
  ['needs a newer app', forNewerApp, [], 'This file needs a newer version of the app'],
  [
    'is there in a newer version',
    () => lessonWith({ pkgVersion: 0.5 }),
    ['food-groups'],
    'Your phone already has a newer version of this',
  ],
  ['is there already', () => sample('lesson.vkar'), ['food-groups'], 'This content is already on your phone'],
])('a package that %s closes its popover and says so', async (_, bytes, downloaded, text) => {
  const app = await openScreen(RouterLinks.SETTINGS, { downloaded });
  // The name is the same in each case, so the bytes and what the phone already has make the
  // difference.
  await handOver(app, 'gift.vkar', await bytes());
  await button('Load').click();
  await app.expectToast(text);
  await seeNo(dialog());
  await expectNoCopy();
  expect(app.routes).toHaveLength(1);
});

it('imports archives without a question, refuses other files, and keeps a copy of none', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const updates = app.listen('savedResources:update');
  // A row holds the name, the sample that fills it and the expected toast. The order matters:
  // again.vkpr has nothing newer because class.vkpr was imported just before.
  const cases = [
    ['class.vkpr', 'class.vkpr', LOADED],
    ['again.vkpr', 'class.vkpr', 'The file has nothing newer than your phone'],
    ['telemetry.psa', 'telemetry.psa', LOADED],
    ['telemetry.zip', 'telemetry.zip', LOADED],
    ['lie.vkpr', 'note.txt', FAILED],
    ['lie.psa', 'class.vkpr', FAILED],
    ['lie.zip', 'lesson.vkar', FAILED],
    ['note.txt', 'note.txt', REFUSED],
  ];
  for (const [i, [name, content, text]] of cases.entries()) {
    await handOver(app, name, await sample(content));
    // Toast i belongs to row i, so an import has to end before the next file is handed over.
    await expect.poll(() => app.toasts[i], { message: name }).toBe(text);
  }
  // The two good telemetry files publish this event. Users are announced by another one, and
  // failed files by none.
  expect(updates).toHaveLength(2);
  await expectNoCopy();
});

/** A file of the phone's own class, in which these have played again and got no mark. */
async function classFileWhere({ sdk }: TestApp, pupils: Record<string, string>, ...names: string[]) {
  const request = { userIds: Object.values(pupils), destinationFolder: files.externalDataDirectory };
  const { exportedFilePath } = await firstValueFrom(sdk.profileService.exportProfile(request));
  // Opens the exported file as a database and changes the results in it, so the phone's own
  // results stay as they were.
  await sdk.dbService.open(exportedFilePath, async () => {
    for (const name of names) {
      // The score becomes 0 and the time moves on by 60000, so that the file's result is newer
      // than the phone's and would replace it.
      const play = 'UPDATE learner_assessments SET score = 0, timestamp = timestamp + 60000 WHERE uid = ?';
      await sdk.dbService.execute(play, true, [pupils[name]]);
    }
  });
  return new Uint8Array(await files.readAsBytes(exportedFilePath));
}

it('names the pupils whose results a file would replace, and leaves them if the user declines', async () => {
  // Filled by `arrange` while the app is being opened, so the ids are there once openScreen has
  // settled.
  let pupils!: SampleClass['pupils'];
  const app = await openScreen(RouterLinks.SETTINGS, { arrange: async (sdk) => ({ pupils } = await addClass(sdk)) });
  // One of the two names is written from right to left, which is the case that the marks around
  // names are for.
  const file = await classFileWhere(app, pupils, 'Asha', 'زویا');
  const marksOf = async (uid: string) => {
    const reports = await firstValueFrom(
      app.sdk.summarizerService.getReportsByUser({ uids: [uid], contentId: 'leaf-quiz' }),
    );
    return reports[0]?.score;
  };
  // The same file is handed over twice. Cancel comes first and leaves 14.5; after Load the mark is
  // 0, and a refusal could no longer be told from an import.
  for (const [answer, marks] of [
    ['Cancel', 14.5],
    ['Load', 0],
  ] as const) {
    await handOver(app, 'class.vkpr', file);
    // The dots around the names match the invisible characters that keep their direction apart
    // from the sentence.
    await see(/^Results will change for: .Asha., .زویا.$/);
    await app.expectAccessible();
    await button(answer).click();
    await seeNo(dialog());
    await expect.poll(() => marksOf(pupils.Asha)).toBe(marks);
  }
  await app.expectToast(LOADED);
  // This pupil's result wasn't changed in the file, so the mark stays at 3 after the import.
  expect(await marksOf(pupils.Bilal)).toBe(3);
});

it('a link opens while an archive is still being imported', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  // Until the test sends a value, the import stays open.
  const imported = new Subject<ProfileImportResponse>();
  vi.spyOn(app.sdk.profileService, 'importProfile').mockReturnValueOnce(imported);
  await handOver(app, 'class.vkpr');
  queueLaunchAction({ type: 'DEEPLINK', payload: { url: 'https://learn.example/play/content/birds' } });
  await app.inject(SplashScreenService).handleQuorvelSplashScreenActions();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS);
  expect(app.toasts).toEqual([]);
  // Turns true when the import has passed its preview and waits for its result, so the value sent
  // below isn't lost.
  await expect.poll(() => imported.observed).toBe(true);
  await see(control('dialog', 'Loading'));
  // The import takes the first value as its answer, so the subject needn't complete.
  imported.next({ imported: 1, failed: 0 });
  await app.expectToast(LOADED);
  await expectNoCopy();
});

it.each([RouterLinks.USER_AND_GROUPS, RouterLinks.REPORTS])('the lists on %s follow a file of users', async (route) => {
  const app = await openScreen(route);
  // Shows that the list is already drawn, so the names seen later must have come by an update.
  await see(button(/^Guest1/));
  await handOver(app, 'class.vkpr');
  await see(button(/^Kabir/));
  await button('Groups').click();
  await see(button(/^Class 6 B/));
});

it('imports an archive from an unknown sender only when the user agrees', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const imports = vi.spyOn(app.sdk.profileService, 'importProfile');
  // The same bytes under two names, so that the name tells which question is in front. Both are
  // queued before the service handles them in one call.
  for (const name of ['forged.vkpr', 'class.vkpr']) {
    const received = await receive(new File([await sample('class.vkpr')], name));
    queueLaunchAction({ type: 'IMPORT', payload: { ...received, isSenderUnknown: true } });
  }
  await app.inject(SplashScreenService).handleQuorvelSplashScreenActions();
  await see('forged.vkpr');
  await button('Cancel').click();
  await see('class.vkpr');
  await button('Load').click();
  await app.expectToast(LOADED);
  await expectNoCopy();
  // There is a single import, of the file that was agreed to; the declined one got no further than
  // its preview.
  expect(imports.mock.calls).toEqual([[{ sourceFilePath: expect.stringMatching(/class\.vkpr$/) }]]);
});

/** As the browser does on a full phone, for this file alone: the app's start writes files of its own. */
function refuseToStore(name: string): void {
  // Kept before the spy takes its place, so that files with other names can still be written.
  const { createWritable } = FileSystemFileHandle.prototype;
  const writing = vi.spyOn(FileSystemFileHandle.prototype, 'createWritable');
  // A function and not an arrow, because `this` must be the handle whose name decides.
  writing.mockImplementation(function (this: FileSystemFileHandle, options) {
    const full = new DOMException('No room', 'QuotaExceededError');
    return this.name === name ? Promise.reject(full) : createWritable.call(this, options);
  });
  // Also runs when the test fails. The prototype is shared, so later tests would otherwise fail to
  // store that file.
  onTestFinished(() => writing.mockRestore());
}

it('says of a full phone what a download says: for the copy, and at each import', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  const notice = control('dialog', 'Not enough space');
  const closeNotice = async () => {
    await notice.getByRole('button', { name: 'Close' }).click();
    await seeNo(notice);
  };
  refuseToStore('course.vkar');
  // The copy itself finds no room, so the notice comes without an offer to load.
  await handOver(app, 'course.vkar');
  await closeNotice();

  // From here on the copy succeeds, as lesson.vkar isn't the refused name, and it is the import
  // that runs out of space.
  const extracting = vi.spyOn(files, 'keepReserve').mockRejectedValue(new FileError('QUOTA', 'full'));
  onTestFinished(() => extracting.mockRestore());
  // Runs twice to see that the notice comes back after it has been closed, and not just the first
  // time.
  for (let attempt = 0; attempt < 2; attempt++) {
    await handOver(app, 'lesson.vkar');
    await button('Load').click();
    await closeNotice();
  }
  // The notice replaces the toast: offerPackage shows none when the import has found no room.
  expect(app.toasts).toEqual([]);
  await expectNoCopy();
});
