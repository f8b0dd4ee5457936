/*
 * Drives the rating popover through a running test app, and checks the stored comment format on
 * its own. The popover tests follow a rating from the taps to the result for the opener, the
 * stored feedback, the telemetry and the toast. They also cover a missing form, a lost connection
 * and a failed store.
 */
import type { QuorvelSdk } from '@sdk';
import { PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { firstValueFrom, Subject } from 'rxjs';
import { expect, it, onTestFinished, test, vi } from 'vitest';
import { ContentRatingAlertComponent } from './content-rating-alert.component';
import { readComment, writeComment } from './rating-comment';

const content = { identifier: 'magnets', contentType: 'Resource', pkgVersion: 2 };
const reason = (name: string) => control('checkbox', name);
const ownWords = control('textbox', 'Tell us more');

/**
 * Gives back the promise of the popover's result. It is awaited only after the taps, since it
 * stays open until the popover closes.
 */
const rate = (app: TestApp, inputs: { rating?: number; comment?: string; navigateBack?: boolean } = {}) =>
  app.popups.openPopover(ContentRatingAlertComponent, { content, pageId: PageId.COURSE_DETAIL, ...inputs });

/**
 * Reads back what the feedback service holds for the active user, so a test can tell a stored
 * rating from one that was only reported.
 */
async function stored({ contentFeedbackService, profileService }: QuorvelSdk) {
  const { uid } = await firstValueFrom(profileService.getActiveProfileSession());
  return firstValueFrom(contentFeedbackService.getFeedback({ uid, contentId: 'magnets' }));
}

// Each row is checked in both directions. In the last one the text starts at the first part with
// the prefix, so the later "OTHER-wise fine" stays part of the user's words, commas included.
test.each([
  ['', [], ''],
  ['content,level', ['content', 'level'], ''],
  ['OTHER,OTHER-short', ['OTHER'], 'short'],
  ['level,OTHER,OTHER-slow, long,OTHER-wise fine', ['level', 'OTHER'], 'slow, long,OTHER-wise fine'],
])('the comment "%s" is read and written', (comment, keys, text) => {
  expect(readComment(comment)).toEqual({ keys, text });
  expect(writeComment({ keys, text })).toBe(comment);
});

it('stores stars, reasons and own words, and reports each reason', async () => {
  const app = await openScreen(RouterLinks.TABS);
  const result = rate(app);
  await see('How did you like it?');
  // No stars are chosen yet, so there is nothing to submit.
  await seeNo(button('Submit'));

  await button('2 of 5 stars').click();
  await reason('Pictures and sound').click();
  // Other stars, other reasons.
  await button('4 of 5 stars').click();
  await expect.element(reason('Pictures and sound')).not.toBeChecked();
  // Ticked in another order than the expected comment has: the keys follow the order of the form's
  // options, not that of the taps.
  for (const name of ['Something else', 'Right for my class', 'The content']) await reason(name).click();
  await ownWords.fill('Clear, and short');
  await app.expectAccessible();
  await button('Submit').click();

  const comment = 'content,level,OTHER,OTHER-Clear, and short';
  expect(await result).toEqual({ rating: 4, comment, message: 'rating.success' });
  expect(await stored(app.sdk)).toMatchObject([{ rating: 4, comments: comment }]);
  await app.expectToast('Thank you for your rating!');
  await app.expectTelemetry(
    { eid: 'IMPRESSION', subtype: 'rating-popup', pageId: 'course-detail' },
    { subtype: 'rating-submitted', values: { Ratings: 4, Comment: comment } },
  );
  // The component reports its reasons under the home environment, so other feedback events are
  // kept out of the count.
  const reasons = app.telemetry.filter(({ eid, env }) => eid === 'FEEDBACK' && env === 'home');
  expect(reasons.map(({ event }) => event)).toMatchObject([
    { object: { id: 'magnets', version: '2' }, edata: { commentid: 'content', commenttxt: 'The content' } },
    { edata: { commentid: 'level' } },
    { edata: { commentid: 'OTHER', commenttxt: 'Clear, and short' } },
  ]);
});

// The form for "ur" can't be read, so the English one is used. Going back closes the popover
// without a value, hence the undefined result and the empty store.
it('shows an earlier rating, with English reasons where the language has none; back changes nothing', async () => {
  const app = await openScreen(RouterLinks.TABS, { preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'ur' } });
  const result = rate(app, { rating: 3, comment: 'level,OTHER,OTHER-Slow, long' });
  await expect.element(reason('Right for my class')).toBeChecked();
  await expect.element(reason('The content')).not.toBeChecked();
  // Found by its role within the dialog, because the helper above looks for the English label.
  await expect.element(control('dialog').getByRole('textbox')).toHaveValue('Slow, long');
  app.pressBack();
  expect(await result).toBeUndefined();
  expect(await stored(app.sdk)).toEqual([]);
});

it('keeps the earlier reasons when the form is out of reach, and then leaves the screen', async () => {
  const app = await openScreen(RouterLinks.TABS);
  // Opens a page on top of the tabs, so that leaving the screen has somewhere to return to.
  await app.openPage('language-setting/true');
  // Set once the page is open, so that the failure meets the popover's request for the form.
  server.fail('/');
  const result = rate(app, { rating: 3, comment: 'level', navigateBack: true });
  await see(button('Submit'));
  await seeNo('Why did you give this rating?');
  // With no options to compare with, the key "level" is sent on as it came in.
  await button('Submit').click();
  expect(await result).toMatchObject({ rating: 3, comment: 'level' });
  await app.expectRoute(RouterLinks.TABS);
});

it('offline it shows the reasons that it has kept, and asks the server for none', async () => {
  const app = await openScreen(RouterLinks.TABS, { preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'ur' } });
  // Fetches the English form while still online, so that there is a kept one to fall back on.
  await firstValueFrom(app.sdk.formService.getForm({ type: 'contentfeedback', subType: 'en', action: 'get' }));
  app.setOnline(false);
  const attempts = vi.spyOn(window, 'fetch');
  onTestFinished(() => attempts.mockRestore());
  void rate(app, { rating: 3 });
  await see(reason('Right for my class'));
  // Only requests that name the form count, as the app may send others meanwhile.
  expect(attempts.mock.calls.filter(([, init]) => String(init?.body).includes('contentfeedback'))).toEqual([]);
});

it('sends once however often it is tapped, and says when the rating was not stored', async () => {
  const app = await openScreen(RouterLinks.TABS);
  // Leaves the answer open, so the second click falls while the first rating is still being sent.
  // The error comes only after both.
  const answer = new Subject<boolean>();
  const send = vi.spyOn(app.sdk.contentFeedbackService, 'sendFeedback').mockReturnValue(answer);
  const result = rate(app, { rating: 5 });
  await button('Submit').dblClick();
  answer.error(new Error('The phone is full'));
  expect(await result).toMatchObject({ message: 'rating.error' });
  expect(send).toHaveBeenCalledOnce();
  await app.expectToast('Something went wrong. Please try again.');
});
