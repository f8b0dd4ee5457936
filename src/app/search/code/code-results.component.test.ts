/*
 * Runs the results of a code through the whole app against a test server: a single item that opens
 * by itself, a list to choose from, codes with nothing linked, and failures. Each test starts on a
 * neutral screen and opens the search as a scan does, so that going back can be checked against
 * that start. Held or failing answers of the server give the tests control over what happens while
 * a request is under way.
 */
import { PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, seeNo, server, type Situation, type TestApp } from '@src/testing';
import { activeProfile } from '@src/util/active-profile';
import { expect, test } from 'vitest';

/**
 * The address that a code is looked up at; used to hold its answer and to count its requests.
 */
const LOOK_UP = '/api/data/v1/zorv/assemble';
const HOME = RouterLinks.SETTINGS;

/** As the scanner does it, above a page that has nothing to do with codes. */
async function openCode(zorvCode: string, situation: Situation<void> = {}): Promise<TestApp> {
  const app = await openScreen(HOME, situation);
  const corRelation = [{ id: zorvCode, type: 'qr' }];
  // The source comes back in the telemetry: as the env of the result event, and as the pageId of
  // the scan's END.
  const state = { zorvCode, corRelation, source: PageId.LIBRARY, shouldGenerateEndTelemetry: true };
  await app.openPage(RouterLinks.SEARCH, state);
  return app;
}

test("a newcomer's first code shows its unit, brings the book, and tells board, medium and class", async () => {
  const app = await openCode('WA7E03', { user: 'newcomer' });
  // The book isn't on the device yet, and only then is the profile completed from it.
  await app.expectRoute(RouterLinks.QRCODERESULT, { isAvailableLocally: false, isProfileUpdated: true });
  await app.expectTelemetry(
    { subtype: 'zorv-code-search-result-found', env: 'library', values: { scannedData: 'WA7E03', count: 1 } },
    { subtype: 'loading-spine' },
    { subtype: 'loading-spine-completed' },
  );
  await app.expectTelemetry({ subtype: 'profile-attribute-population', values: { mode: 'auto' } });
  expect(await activeProfile(app.sdk.profileService)).toMatchObject({
    syllabus: ['vasantpur-board'],
    medium: ['english'],
    gradeValue: { class7: 'Class 7' },
  });
  expect(await app.preference(PreferenceKey.IS_ONBOARDING_COMPLETED)).toBe('true');
});

test.each(['en', 'hi'])(
  'a book of a framework that is not offered tells its board by name, also in "%s"',
  async (language) => {
    const names = { board: 'Vasantpur State Board', medium: 'English', gradeLevel: ['Class 7'] };
    const book = {
      identifier: 'water7',
      contentType: 'TextBook',
      mimeType: 'application/vnd.drovan.content-collection',
    };
    // Has to be set before the code is opened, since the lookup begins at once. The book names its
    // board, medium and class only in words, and its framework is one that isn't offered.
    server.answer('/api/content/v1/read/water7', { result: { content: { ...book, ...names, framework: 'of-old' } } });
    const preferences = { [PreferenceKey.SELECTED_LANGUAGE_CODE]: language };
    const app = await openCode('WA7E03', { user: 'newcomer', preferences });
    await app.expectRoute(RouterLinks.QRCODERESULT, { isProfileUpdated: true });
    // Polled, as the profile is read from the store and may be written a little after the route
    // has changed.
    await expect
      .poll(() => activeProfile(app.sdk.profileService))
      .toMatchObject({
        syllabus: ['vasantpur-board'],
        board: ['vasantpurstateboard'],
        medium: ['english'],
        grade: ['class7'],
      });
  },
);

// The opened screen replaces the list. Otherwise the one step back would lead to the search and
// not to where the scan began.
test.each([
  ['WA7E03', RouterLinks.QRCODERESULT],
  ['SC8E01', RouterLinks.CONTENT_DETAILS],
  ['LESSON', RouterLinks.CONTENT_DETAILS],
  ['COURSE', RouterLinks.ENROLLED_COURSE_DETAILS],
])('%s opens by itself, and one step back ends the scan where it began', async (code, route) => {
  const app = await openCode(code);
  await app.expectRoute(route);
  app.pressBack();
  await app.expectRoute(HOME);
  await app.expectTelemetry({ eid: 'END', pageId: 'library' });
});

test('several items are listed, and a tapped one leads back to the list', async () => {
  const app = await openCode('BUNDLE');
  await see('4 found for the code "BUNDLE"');
  await see(button(/Teaching with Stories/));
  await app.expectAccessible();
  await button(/Fun with Magnets/).click();
  // A lesson listed under a textbook is opened together with that book as its parent.
  await app.expectRoute(RouterLinks.QRCODERESULT, {
    content: { identifier: 'science6-2' },
    parentContent: { identifier: 'science6' },
  });
  // A step back while the loader is up only calls off the opening, so the loader has to be gone
  // before the press that should leave the screen.
  await seeNo(control('dialog', 'Loading'));
  app.pressBack();
  await app.expectRoute(RouterLinks.SEARCH);
});

test('who goes back while a tapped item is looked up stays in the list, and can tap another', async () => {
  const app = await openCode('BUNDLE');
  // Held before the tap, so that the opening is sure to be still waiting when the user goes back.
  const release = server.hold('/api/content/v1/read/science6');
  await button(/Fun with Magnets/).click();
  await see(control('dialog', 'Loading'));
  app.pressBack();
  await seeNo(control('dialog', 'Loading'));
  // The late answer now arrives for an opening that was called off. It must open nothing, and the
  // next tap must work.
  release();
  await button(/Teaching with Stories/).click();
  await app.expectRoute(RouterLinks.ENROLLED_COURSE_DETAILS);
});

// Neither code has anything linked to it. The scan's END is recorded first, then the impression
// for the missing content, and the alert appears on the screen that the scan began from.
test.each(['UNUSED', 'NOSUCH'])('%s leads back, and says that content is being added', async (code) => {
  const app = await openCode(code);
  await see('The content for this code is being added');
  await app.expectRoute(HOME);
  await app.expectTelemetry({ eid: 'END', pageId: 'library' }, { eid: 'IMPRESSION', pageId: 'zorv-not-linked' });
});

test("without a connection, a code whose book isn't there says so and leads back", async () => {
  // Here the lookup itself fails, unlike a code that is answered with nothing linked, so the user
  // gets the toast for being offline.
  const app = await openCode('WA7E03', { offline: true });
  await app.expectToast('You are offline. Connect to the internet and try again.');
  await app.expectRoute(HOME);
});

test("a single item whose book can't be read stays in the list, and a second tap opens it", async () => {
  // Only reading the item fails; the lookup of the code succeeds. That is why the list can still
  // be shown.
  const mend = server.fail('/api/content/v1/read/paper-boat');
  const app = await openCode('LESSON');
  await see('1 found for the code');
  // The list is shown from the first answer, without asking again, and the failure is told once.
  expect(server.requests(LOOK_UP)).toHaveLength(1);
  await expect.poll(() => app.toasts).toHaveLength(1);
  mend();
  await button(/Paper Boat/i).click();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS);
});

test('an answer that comes after the user has gone on opens nothing', async () => {
  const release = server.hold(LOOK_UP);
  const app = await openCode('LESSON');
  // Makes sure that the request is out before the user goes on, so that the answer really comes to
  // a hidden page.
  await expect.poll(() => server.requests(LOOK_UP)).toHaveLength(1);
  await app.openPage(HOME);
  await app.expectRoute(HOME);
  release();
  // This event is recorded even when the page is hidden, so it shows that the answer has arrived.
  // Without waiting for it, the last check could pass before anything had happened.
  await app.expectTelemetry({ subtype: 'zorv-code-search-result-found' });
  // The results were kept for the hidden page, so they are there on return.
  app.pressBack();
  await see('1 found for the code');
  expect(app.routes.map(({ path }) => path)).not.toContain(RouterLinks.CONTENT_DETAILS);
});
