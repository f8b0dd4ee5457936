/*
 * Opens whole screens as a given user against a test server, and follows the checks that decide
 * what this user is asked next: new terms, the district, the teacher id or nothing. The user
 * chosen and `arrange` set what is still due. Answers that are held, failed or replaced are mostly
 * set up before the screen opens, because the checks begin with the start. Tests for something
 * that must not appear first wait for a sign that the app has got that far, as it would be missing
 * too early on anyway.
 */
import { CachedItemRequestSourceFrom, type QuorvelSdk } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { activeProfile, serverProfile } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { describe, expect, test } from 'vitest';
import { AppGlobalService } from '../app-global.service';
import { ExternalIdVerificationService } from '../externalid-verification.service';
import { ScanAlertsService } from '../scan/scan-alerts.service';
import { LogoutHandlerService } from './logout-handler.service';
import { TncUpdateHandlerService } from './tnc-update-handler.service';

const ACCEPT = '/api/user/v1/tnc/accept';
const ENROL = '/api/course/v1/enrol';
const INVITATION = 'Are you a teacher of a state school?';
const agreement = control('checkbox', 'I have read the terms of use and accept them');

/**
 * `checkForTncUpdate` sets this signal to false when it begins, so true tells that the checks are
 * through. Only then does a missing question prove anything.
 */
const checksEnded = (app: TestApp) =>
  expect.poll(() => app.inject(AppGlobalService).isSignInOnboardingCompleted()).toBe(true);
const session = ({ sdk }: TestApp) => firstValueFrom(sdk.authService.getSession());

/**
 * The order matters: the button stays disabled until the box is ticked.
 */
async function accept(): Promise<void> {
  await agreement.click();
  await button('Continue').click();
}

/** As after an earlier run, in which the terms were accepted and the classes were taken from the platform. */
async function pastTerms({ profileService }: QuorvelSdk): Promise<void> {
  await firstValueFrom(profileService.acceptTermsAndConditions({ version: 'v3' }));
  // With a class set, `firstStep` finds categories and goes straight to the district check. The
  // active profile is spread in first, so that its other fields are kept.
  await firstValueFrom(profileService.updateProfile({ ...(await activeProfile(profileService)), grade: ['class7'] }));
}

describe('at a start', () => {
  test('a profile without classes takes those of the platform, and nothing is shown', async () => {
    const app = await openScreen(RouterLinks.TABS, { user: 'arjun.verma' });
    await checksEnded(app);
    // The classes come from the platform's record. Once they are taken over, `firstStep` answers
    // 'nothing', so neither the district nor the teacher id is asked for at this start.
    expect(await activeProfile(app.sdk.profileService)).toMatchObject({ grade: ['class8'], medium: ['hindi'] });
    expect(document.querySelector('ion-modal, ion-popover')).toBeNull();
  });

  test('a user of no state is asked for the district, and then for the teacher id even if saving fails', async () => {
    // Makes the saving of the district fail after the tap on Submit; the user must get on to the
    // invitation and the tabs regardless.
    server.fail('/api/user/v1/update');
    const app = await openScreen(RouterLinks.TABS, { user: 'sunita.patil', arrange: pastTerms });
    await app.expectRoute(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: false });
    await button('Submit').click();
    await see(INVITATION);
    await app.expectRoute(RouterLinks.TABS);
  });

  test('a user who already plays is asked for the district after that, and after the question for a rating', async () => {
    // Keeps `firstStep` waiting for the user's record, so that the play begins before the checks
    // know that a district is missing.
    const release = server.hold('/api/user/v2/read');
    const state = { content: { identifier: 'water-link' } };
    const app = await openScreen(RouterLinks.CONTENT_DETAILS, { user: 'sunita.patil', arrange: pastTerms, state });
    await button('Play').click();
    await app.expectTelemetry({ eid: 'START', type: 'content' });
    release();
    // The app's own question has been answered before this one.
    await serverProfile(app.sdk.profileService, app.userId, CachedItemRequestSourceFrom.SERVER);
    // Back and OK end the play, which brings up the rating. `askAgain` waits for that dialog to be
    // answered before it begins the checks anew, so the district comes only after Close.
    app.pressBack();
    await button('OK').click();
    await see(control('dialog', 'Rate this content'));
    await button('Close').click();
    await app.expectRoute(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: false });
    // As when she presses back just before it comes.
    await app.goBack();
    // Leaving the district screen without an answer lets `askAgain` go on: after its pause the
    // checks are still not completed, so it runs them again and the same question returns.
    await app.expectRoute(RouterLinks.DISTRICT_MAPPING);
    const asked = ['content-details', 'district-mapping'];
    // The path in full: content, player, back on the content, district, back on the content,
    // district again.
    expect(app.routes.map(({ path }) => path)).toEqual(['content-details', 'player', ...asked, ...asked]);
  });

  test('a waiting course is joined before the teacher id is asked for: its loader would lie over the question', async () => {
    const preferences = {
      batch_detail: JSON.stringify({ id: 'ganit-khel-now', courseId: 'ganit-khel', status: 1 }),
      course_data: JSON.stringify({ identifier: 'ganit-khel' }),
    };
    // While the joining is held, its loader stays in front. The missing invitation is thus looked
    // for at a moment when the course is surely not joined yet.
    const release = server.hold(ENROL);
    const app = await openScreen(RouterLinks.TABS, { user: 'sunita.patil', preferences, arrange: pastTerms });
    await button('Submit').click();
    await expect.poll(() => server.requests(ENROL)).toHaveLength(1);
    await see(control('dialog', 'Loading'));
    await seeNo(INVITATION);
    release();
    await app.expectToast('You have joined the course');
    await see(INVITATION);
    await seeNo(control('dialog', 'Loading'));
  });

  test('nothing stands in the way without a connection', async () => {
    const app = await openScreen(RouterLinks.TABS, { user: 'sunita.patil', offline: true });
    await checksEnded(app);
    // Offline, `firstStep` answers 'nothing' before it reads any record, even though this user has
    // not been taken past the terms.
    await seeNo(agreement);
  });

  test('a late answer shows nothing to the guest who has the phone by then', async () => {
    const release = server.hold('/api/user/v2/read');
    const app = await openScreen(RouterLinks.TABS, {
      user: 'sunita.patil',
      arrange: ({ profileService }) => activeProfile(profileService),
    });
    // Not awaited here: it can't settle before the held record is released.
    const checked = app.inject(TncUpdateHandlerService).checkForTncUpdate();
    // The logout must come after the run has noted its user. Once the request is out, that has
    // happened.
    await expect.poll(() => server.requests('/api/user/v2/read')).not.toEqual([]);
    await app.inject(LogoutHandlerService).onLogout();
    release();
    await checked;
    // `goOn` compares the signed-in user with the one it began with, and drops the step when they
    // differ.
    expect(document.querySelector('ion-modal')).toBeNull();
  });
});

describe('new terms', () => {
  const user = 'imran.sheikh';

  test('are accepted with the box ticked; a teacher of a state needs no district', async () => {
    const app = await openScreen(RouterLinks.TABS, { user });
    await see(agreement);
    await expect.element(button('Continue')).toBeDisabled();
    await app.expectAccessible();
    await accept();
    await checksEnded(app);
    await seeNo(agreement);
    // No district screen in between: `isSSOUser` is true for this teacher, which counts as being
    // placed.
    expect(app.routes.map(({ path }) => path)).toEqual(['tabs/resources']);
    // Asked from the server and not from the stored record, so it shows that the acceptance has
    // arrived there.
    const { promptTnC } = await serverProfile(app.sdk.profileService, app.userId, CachedItemRequestSourceFrom.SERVER);
    expect(promptTnC).toBe(false);
    const pageId = 'terms-n-conditions';
    await app.expectTelemetry(
      { eid: 'IMPRESSION', pageId },
      { subtype: 'acceptance_checkbox_clicked', pageId, values: { isChecked: true } },
      { subtype: 'continue-clicked', pageId },
    );
  });

  // After the terms the result of taking over the classes is ignored, unlike in `firstStep`, where
  // success ends the checks. So the district is asked for in the same run.
  test('lead a teacher without a class on to her district', async () => {
    const app = await openScreen(RouterLinks.TABS, { user: 'farida.khan' });
    await accept();
    await app.expectRoute(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: false });
  });

  test('can be accepted at their own address', async () => {
    // `checkForTncUpdate` waits until this page is left before it looks for a step, so the terms
    // aren't shown a second time above it.
    const app = await openScreen(RouterLinks.TERMS_AND_CONDITIONS, { user });
    await accept();
    await app.expectRoute(RouterLinks.TABS);
    await checksEnded(app);
  });

  test('warn at the first press of back, and sign out at the second', async () => {
    const app = await openScreen(RouterLinks.TABS, { user });
    await see(agreement);
    app.pressBack();
    await app.expectToast('Accept the terms to use Quorvel. Press back again to sign out.');
    expect(await session(app)).toBeDefined();
    app.pressBack();
    await seeNo(agreement);
    expect(await session(app)).toBeUndefined();
  });

  test('let a user without a connection go on, who can neither accept nor sign out', async () => {
    const app = await openScreen(RouterLinks.TABS, { user });
    await see(agreement);
    // Only now, since a start without a connection would not have shown the terms at all.
    app.setOnline(false);
    app.pressBack();
    await app.expectToast('Accept the terms to use Quorvel. Press back again to sign out.');
    app.pressBack();
    await seeNo(agreement);
    await checksEnded(app);
    // The terms close without an acceptance, and `continueAfterTerms` then ends the checks with
    // 'nothing'. The session stays.
    expect(await session(app)).toBeDefined();
  });

  test('leave the back button to a popup above them', async () => {
    const app = await openScreen(RouterLinks.TABS, { user });
    await see(agreement);
    const notice = control('dialog', 'No content yet');
    await app.inject(ScanAlertsService).showContentComingSoonAlert();
    await see(notice);
    app.pressBack();
    await seeNo(notice);
    // An empty list shows that the press was not counted as the first of the two that sign out.
    expect(app.toasts).toEqual([]);
    await see(agreement);
  });

  // The first case answers with an error status, the second with a successful request whose
  // content denies the acceptance. Both must end the session.
  test.each([
    ['is refused', () => server.fail(ACCEPT, 400)],
    ['is not confirmed', () => server.answer(ACCEPT, { result: { response: 'FAILURE' } })],
  ])('sign the user out when the acceptance %s', async (_, disturb) => {
    disturb();
    const app = await openScreen(RouterLinks.TABS, { user });
    await accept();
    await seeNo(agreement);
    await app.expectToast('You could not be signed in. Please try again.');
    expect(await session(app)).toBeUndefined();
  });

  test('stay for another try when the platform has too much to do', async () => {
    const mend = server.fail(ACCEPT, 429);
    const app = await openScreen(RouterLinks.TABS, { user });
    await accept();
    await app.expectToast('Something went wrong. Please try again.');
    mend();
    // The box isn't ticked again: the page has stayed open with its tick, and a second tap on
    // Continue is enough.
    await button('Continue').click();
    await checksEnded(app);
    expect(await session(app)).toBeDefined();
  });

  test('stay for another try when the connection is lost', async () => {
    const app = await openScreen(RouterLinks.TABS, { user });
    await see(agreement);
    // The terms are on the screen already, so only the acceptance itself meets the lost
    // connection.
    app.setOnline(false);
    await accept();
    await app.expectToast('You need to be online');
    app.setOnline(true);
    await button('Continue').click();
    await checksEnded(app);
    expect(await session(app)).toBeDefined();
  });

  test('are not loaded from an address that is no web address', async () => {
    // All three fields of the terms are filled, so `hasProfileTncUpdated` is true and the page
    // does open. Only the address is unusable.
    const response = { id: 'x', promptTnC: true, tncLatestVersion: 'v9', tncLatestVersionUrl: 'javascript:alert(1)' };
    server.answer('/api/user/v2/read', { result: { response } });
    const app = await openScreen(RouterLinks.TABS, { user });
    // Waits until the page is up; before that, a missing frame would say nothing.
    await app.expectTelemetry({ eid: 'IMPRESSION', pageId: 'terms-n-conditions' });
    await agreement.click();
    expect(document.querySelector('ion-modal iframe')).toBeNull();
  });
});

test.each([
  ['the first entry of the feed is of another kind', [{ category: 'news', data: { prospectChannels: ['vasantpur'] } }]],
  ['the invitation names no state', [{ category: 'OrgMigrationAction', data: { prospectChannels: [] } }]],
])('no teacher id is asked for when %s', async (_, userFeed) => {
  server.answer('/api/user/v1/feed', { result: { response: { userFeed } } });
  const app = await openScreen(RouterLinks.TABS, { user: 'arjun.verma' });
  await app.inject(ExternalIdVerificationService).showExternalIdVerificationPopup();
  // The feed was really asked for, so the missing popover is due to its content.
  expect(server.requests('/api/user/v1/feed')).toHaveLength(1);
  expect(document.querySelector('ion-popover')).toBeNull();
});
