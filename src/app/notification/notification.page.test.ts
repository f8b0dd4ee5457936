/*
 * Runs the page of push messages, and what a tapped message opens, against a replaced push
 * channel. The app hands its listener to the mock, and the tests call it through push() to let
 * messages arrive. What comes of them is checked on the screen, in the notification store, in the
 * events for the header and in the telemetry. A test must open a screen before it pushes, since
 * deliver is set when the app subscribes.
 */
import { type PushMessage, pushMessaging } from '@platform/push';
import { type NotificationAction, NotificationStatus } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { ScreensService } from '@src/services/user-groups/screens.service';
import { button, control, heading, openScreen, see, seeNo, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';

const BOOK = { actionType: 'bookUpdate', identifier: 'science6', title: 'A new chapter', richText: 'About magnets' };
const ADDRESS = { actionType: 'extURL', deepLink: 'https://example.org/', title: 'A contest', ctaText: 'Take part' };
const UPDATE = { actionType: 'updateApp', title: 'A new version', richText: '<b>Faster</b>' };

let deliver: (message: PushMessage) => void;
/**
 * Runs on through all tests, so that no id is used twice.
 */
let lastId = 0;

// The real channel would also reach the apps of other tests.
beforeEach(() => {
  vi.spyOn(pushMessaging, 'onMessage').mockImplementation((listener) => {
    deliver = listener;
    return () => undefined;
  });
});
afterEach(() => vi.restoreAllMocks());

/**
 * A string goes out as it is, which allows broken JSON; an object is serialised first. Fields in
 * more win over the defaults, as wasTapped does. Returns the id, for checks on a single message.
 */
function push(action: NotificationAction | string, more: object = {}): number {
  const actionData = typeof action === 'string' ? action : JSON.stringify(action);
  deliver({ id: ++lastId, wasTapped: false, actionData, ...more });
  return lastId;
}

const stored = (app: TestApp) =>
  firstValueFrom(app.sdk.notificationService.getAllNotifications({ notificationStatus: NotificationStatus.ALL }));
const unread = (count: number) => see(`New notifications: ${count}`);

test('counts what is unread, also offline, and tells the header when that is nothing', async () => {
  const app = await openScreen(RouterLinks.NOTIFICATION, { offline: true });
  await see(heading('No new notifications'));
  // displayTime counts in seconds, hence the division. Month 2 is March, and 14:07 local time
  // shows as 2:07.
  push(BOOK, { displayTime: new Date(2020, 2, 5, 14, 7).getTime() / 1000 });
  push(ADDRESS);
  push(UPDATE);
  // A message tapped in the tray counts as read, so four rows give three unread.
  push({ title: 'Seen in the tray' }, { wasTapped: true });
  await see('Seen in the tray');
  await unread(3);
  await see(/^Thu, 5 March 2:07$/);
  await app.expectAccessible();
  const statuses = app.listen('notification-status:update');

  // Only its button reads a message that has one.
  await button('A contest').click();
  await page.getByText('About magnets').click();
  await unread(2);
  await seeNo('Faster');
  await button('A new version').click();
  await see(page.getByText('Faster', { exact: true }));
  await unread(1);
  // One message is still unread, and the event is published only when none is.
  expect(statuses).toEqual([]);
  await button('Take part').click();
  await unread(0);
  expect(statuses).toEqual([{ isUnreadNotifications: false }]);

  expect((await stored(app)).map(({ isRead }) => isRead)).toEqual([1, 1, 1, 1]);
  await app.expectTelemetry(
    { subtype: 'notification-description-toggle-expand', values: { expandNotification: true } },
    { subtype: 'notification-read', values: { notificationBody: ADDRESS, notificationDeepLink: ADDRESS.deepLink } },
  );
});

test('deletes one message, then all', async () => {
  const app = await openScreen(RouterLinks.NOTIFICATION);
  const id = push(BOOK);
  push(ADDRESS);
  await unread(2);
  const row = control('listitem').filter({ hasText: BOOK.title }).element() as HTMLIonItemSlidingElement;
  // Opening the row is tried again until its bin can be found; the count of one shows that no
  // other bin is reachable.
  await vi.waitFor(async () => {
    await row.open('end');
    expect(button('Delete').elements()).toHaveLength(1);
  });
  await button('Delete').click();
  await unread(1);
  expect(await stored(app)).toMatchObject([{ actionData: ADDRESS }]);

  await button('Clear').click();
  await see(heading('No new notifications'));
  expect(await stored(app)).toEqual([]);
  const subtype = 'clear-all-notifications-clicked';
  await app.expectTelemetry(
    { subtype, values: { deleteNotificationId: id, swipeDirection: 'right' } },
    { subtype, values: { clearAllNotifications: true } },
  );
});

test('a hostile message shows as text or not at all, and runs nothing', async () => {
  const attack = '<img src="x" onerror="window.attacked = true">';
  await openScreen(RouterLinks.NOTIFICATION);
  // Broken JSON, null and a bare string carry no message to show: of the six pushed, three leave
  // no row.
  for (const broken of ['{"title":', 'null', '"text"']) push(broken);
  push({ title: attack, richText: attack, ctaText: attack });
  // Fields of the wrong type still leave a row, but none of them may show up as NaN, an invalid
  // date or an object.
  push(JSON.stringify({ title: { toString: 1 }, richText: 7 }), { displayTime: 'soon' });
  push({ ...UPDATE, richText: `${attack}<script>window.attacked = true</script>Harmless` });
  await button(UPDATE.title).click();
  await see('Harmless');
  expect(control('listitem').elements()).toHaveLength(3);
  // The title, the text and the button label of one message each show the markup as plain
  // characters.
  expect(page.getByText(attack).elements()).toHaveLength(3);
  expect(document.querySelector('app-notification :is([onerror], script)')).toBeNull();
  expect(document.body.innerText).not.toMatch(/NaN|Invalid|object/);
  expect(window).not.toHaveProperty('attacked');
});

test('a tapped message waits for the library, then opens its book; one that only arrives opens nothing', async () => {
  const app = await openScreen(RouterLinks.NOTIFICATION);
  push(BOOK, { wasTapped: true });
  // Another identifier, so that opening the wrong one of the two would be noticed at the end.
  push({ ...BOOK, identifier: 'vigyan7' });
  await unread(1);
  await app.expectRoute(RouterLinks.NOTIFICATION);
  // Going back shows the library, and the held message opens its book then.
  app.pressBack();
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'science6' } });
});

test('a tapped message opens its book also where the phone has changed hands since the library was seen', async () => {
  const app = await openScreen(RouterLinks.LIBRARY_TAB);
  await app.inject(ScreensService).openForNewUser(RouterLinks.COURSE_TAB);
  await app.expectRoute(RouterLinks.COURSE_TAB);
  push(BOOK, { wasTapped: true });
  await app.expectRoute(RouterLinks.COLLECTION_DETAIL_QRX, { content: { identifier: 'science6' } });
});

test('a tapped message opens the store or a web address, and no other address', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue({ closed: true } as Window);
  const app = await openScreen(RouterLinks.LIBRARY_TAB);
  push({ ...ADDRESS, deepLink: 'javascript:alert(1)' }, { wasTapped: true });
  await app.expectToast('Something went wrong. Please try again.');
  push(UPDATE, { wasTapped: true });
  push(ADDRESS, { wasTapped: true });
  // The whole list is compared, so it also shows that the javascript: address never got as far as
  // window.open.
  await expect
    .poll(() => open.mock.calls.map(([address]) => address))
    .toEqual([expect.stringContaining('/store/details?id=org.quorvel.app'), ADDRESS.deepLink]);
});
