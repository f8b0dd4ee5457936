/*
 * Opens the profile tab as different users and checks what is seen, where taps lead, and which
 * toasts and telemetry follow. Records, trainings and certificates come through the app's SDK, so
 * a case changes them there or on the test server and then waits for the page to follow. Cases
 * that interfere with a running page first wait for something of the record to be visible;
 * otherwise they would meet the first load instead of the later refresh they are about.
 */
import { CourseRequests } from '@sdk/course/course-requests';
import { RouterLinks } from '@src/app/constants';
import { AppHeaderService } from '@src/services/app-header.service';
import { Events } from '@src/services/events.service';
import {
  button,
  control,
  failLater,
  heading,
  openScreen,
  organiser,
  see,
  seeNo,
  server,
  type TestApp,
} from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { describe, expect, test } from 'vitest';

const { PROFILE_TAB } = RouterLinks;
const user = 'anita.rao';

test('a teacher of the state sees her roles, school, badges, trainings and contributions', async () => {
  const app = await openScreen(PROFILE_TAB, { user });
  await see(heading('Anita Rao'));
  await see(heading('Government Middle School, Amrapur'));
  await see('Block: Purana Bazar');
  await see('Classes: Class 6, Class 7');
  await see(button(/rao\.family@example\.org/));
  // The headings count whole lists, also the entries that are still folded away.
  for (const name of [/^My badges \(3\)/, /^Completed courses \(3\)/, /^Contributions \(4\)/]) await see(heading(name));
  await seeNo(heading('Location'));
  await app.expectAccessible();

  // A folded list shows two entries, so the third role waits behind "+ 1 More". The first such
  // button belongs to the roles, the last one to the trainings.
  await seeNo('Course Mentor');
  await button('+ 1 More').first().click();
  await see('Course Mentor');
  await button('Show less').click();
  await seeNo('Course Mentor');
  await button('+ 1 More').last().click();
  await see('A Phone in the Classroom');
  // Three courses are completed, but just two of them come with a certificate.
  expect(button('Download').elements()).toHaveLength(2);
  // One event for each list that was opened; "Show less" sends none.
  await app.expectTelemetry({ subtype: 'view-more-clicked' }, { subtype: 'view-more-clicked' });

  await button(/^The name as/).click();
  await see(control('tooltip', /^The name as/));
  // A click anywhere on the page closes the tooltip, as the listener sits on the host element.
  await heading('Anita Rao').click();
  await seeNo(control('tooltip'));

  // The button is part of the app's header and not of this page, so its event is sent directly.
  app.inject(AppHeaderService).sidebarEvent({ name: 'download' });
  await app.expectRoute(RouterLinks.ACTIVE_DOWNLOADS);
  await app.expectTelemetry({ pageId: 'profile', subtype: 'active-downloads-clicked' });
});

test('nothing stands on the page until the record is there', async () => {
  // The answer is held back until `release`, which leaves time to look at the page in between.
  const release = server.hold('/api/user/v2/read');
  await openScreen(PROFILE_TAB, { user });
  await see(control('dialog', 'Loading'));
  expect(document.querySelector('app-profile ion-content')!.textContent.trim()).toBe('');
  release();
  await see(heading('Anita Rao'));
});

// Each contribution is of another kind, and the kind decides which details page opens.
test.each([
  ['Every Child Can Learn', RouterLinks.ENROLLED_COURSE_DETAILS, 'inclusive'],
  ['My World Around Me', RouterLinks.COLLECTION_DETAIL_QRX, 'evs3'],
  ['How Long, How Heavy', RouterLinks.CONTENT_DETAILS, 'measuring'],
] as const)('the contribution "%s" opens %s', async (name, route, identifier) => {
  const app = await openScreen(PROFILE_TAB, { user });
  await button(new RegExp(name)).click();
  await app.expectRoute(route, { content: { identifier } });
  await app.expectTelemetry({ env: 'user', subtype: 'content-clicked', values: { sectionName: 'Contributions' } });
});

test('a teacher of no state has a place of her own to edit, but not without a connection', async () => {
  const app = await openScreen(PROFILE_TAB, { user: 'suresh.pillai' });
  const place = control('region', 'Location');
  await see('District: Sonbarsa');
  await see(button('Add an email address'));
  await seeNo('Shared Classroom');
  await app.expectAccessible();
  app.setOnline(false);
  await place.getByRole('button').click();
  await app.expectToast('You need the internet for this');
  // The connection is checked before the tap is reported, so a refused edit leaves no event.
  expect(app.telemetry.map(({ subtype }) => subtype)).not.toContain('edit-clicked');
  app.setOnline(true);
  // The refused tap must not block the button: the same one works as soon as the connection is
  // back.
  await place.getByRole('button').click();
  await app.expectRoute(RouterLinks.DISTRICT_MAPPING, { profile: { userId: app.userId }, isShowBackButton: true });
});

test('without a connection the copy on the device is shown', async () => {
  await openScreen(PROFILE_TAB, { user, offline: true });
  await see(heading('Anita Rao'));
  await see('Board: Vasantpur State Board');
});

describe('a course that was finished is among the trainings, with its certificate,', () => {
  const course = { courseId: 'water-lessons', batchId: 'water-lessons-now' };
  const lessons = ['well-depth', 'water-cycle', 'water-exam'];

  async function finishCourse({ courseService, profileService }: TestApp['sdk']): Promise<void> {
    const { uid: userId } = await firstValueFrom(profileService.getActiveProfileSession());
    // Enrolling comes first, because the lesson states below are reported for this user, course
    // and batch.
    const enrolment = { userId, ...course };
    await firstValueFrom(courseService.enrollCourse(enrolment));
    for (const contentId of lessons)
      await firstValueFrom(courseService.updateContentState({ ...enrolment, contentId, status: 2 }));
  }

  test('when the tab is first opened', async () => {
    // The course is finished before the page exists, so the first load alone has to bring it.
    await openScreen(PROFILE_TAB, { user: 'suresh.pillai', arrange: finishCourse });
    await see('Teaching about Water');
    await see(button('Download'));
  });

  test('when the user comes back to the tab', async () => {
    const app = await openScreen(PROFILE_TAB, { user: 'suresh.pillai' });
    await see('District: Sonbarsa');
    await control('tab', 'Library').click();
    // The page must be out of sight before the course is finished. Otherwise the test could not
    // tell a refresh on return from one that happened while the tab was open.
    await seeNo('District: Sonbarsa');
    await finishCourse(app.sdk);
    await control('tab', 'Profile').click();
    await see('Teaching about Water');
    await see(button('Download'));
  });

  test('when the user pulls the page down, though it was finished on another phone', async () => {
    const app = await openScreen(PROFILE_TAB, { user: 'suresh.pillai' });
    await see('District: Sonbarsa');
    const { courseService, sdkConfig, apiService } = app.sdk;
    const enrolment = { userId: app.userId, ...course };
    await firstValueFrom(courseService.enrollCourse(enrolment));
    const updates = lessons.map((contentId) => ({ ...enrolment, contentId, status: 2 }));
    // Sent past `courseService`, as another phone would do it. The service on this device learns
    // nothing of it, so the pull has to fetch the news from the server.
    await new CourseRequests(sdkConfig.courseServiceConfig, apiService).updateContentStates(app.userId, updates);
    // The event stands in for the gesture; the page reacts to nothing else of the refresher.
    document.querySelector('app-profile ion-refresher')!.dispatchEvent(new CustomEvent('ionRefresh'));
    await see('Teaching about Water');
    await see(button('Download'));
  });
});

test('a pull that fails after the user has gone on to another tab is not told there', async () => {
  const app = await openScreen(PROFILE_TAB, { user });
  await see(heading('Anita Rao'));
  // Keeps the request of the pull open, so that it can fail at a chosen moment: after the page has
  // left the screen.
  const fail = failLater(app.sdk.profileService, 'getServerProfilesDetails');
  document.querySelector('app-profile ion-refresher')!.dispatchEvent(new CustomEvent('ionRefresh'));
  await control('tab', 'Library').click();
  await seeNo(heading('Anita Rao'));
  fail();
  await control('tab', 'Profile').click();
  await see(heading('Anita Rao'));
  // Checked only after coming back, which gives a wrongly shown toast the time to appear.
  expect(app.toasts).toEqual([]);
});

test("a certificate that can't be had says so", async () => {
  server.fail('/api/certreg');
  const app = await openScreen(PROFILE_TAB, { user });
  await button('Download').first().click();
  await app.expectToast('Something went wrong. Please try again.');
  await app.expectTelemetry({ subtype: 'download-certificate-clicked', values: { courseId: 'storytelling' } });
});

test('certificates follow the organiser: one is added while the user is away, and all are withdrawn before she taps', async () => {
  const app = await openScreen(PROFILE_TAB, { user });
  // A function, so that each poll counts the buttons anew.
  const downloads = () => button('Download').elements().length;
  await see(heading(/^Completed courses/));
  // Unfolds the trainings; with two entries shown, the third certificate could not be counted.
  await button('+ 1 More').last().click();
  await expect.poll(downloads).toBe(2);
  await organiser.changeBatch(app, 'assessment-now', { hasCertificate: true });
  // The return to the app makes the page read the trainings again, and the count goes from 2 to 3.
  app.comeBack();
  await expect.poll(downloads).toBe(3);

  // The page isn't told of the withdrawal and still offers three downloads. The failing tap is
  // what makes it read the courses again, after which no button is left.
  for (const batch of ['assessment-now', 'storytelling-past', 'phone-past'])
    await organiser.changeBatch(app, batch, { hasCertificate: false });
  await button('Download').first().click();
  await app.expectToast('Something went wrong. Please try again.');
  await expect.poll(downloads).toBe(0);
});

test('nothing of a user is left for the next one', async () => {
  const app = await openScreen(PROFILE_TAB, { user });
  await see(heading(/^Completed courses/));
  await firstValueFrom(app.sdk.authService.resignSession());
  // The session has ended by now, so the page has to drop the old record and finds no new one to
  // put in its place.
  app.inject(Events).publish('user-profile-changed');
  await seeNo('Anita Rao');
  await seeNo(heading(/^Completed courses/));
});
