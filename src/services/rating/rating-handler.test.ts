/*
 * Runs the rating handler inside a started app and checks which popup, toast and telemetry event
 * follow a play or a tap. Every test first starts the app with a stored date, since the age of
 * that date decides whether the app or the content is asked about. It then calls the handler
 * directly and judges by what is on screen, by the recorded events and by the stored preference.
 * The last group answers the app's own popup and looks at what each answer does to the next
 * request.
 */
import { files } from '@platform/files';
import { qvutility } from '@platform/utility';
import type { Content, Profile } from '@sdk';
import { toLocalIso } from '@sdk/util/dates';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, control, heading, located, openScreen, see, seeNo, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { describe, expect, it, onTestFinished, test, vi } from 'vitest';
import { AppGlobalService } from '../app-global.service';
import { RatingHandler } from './rating-handler';

const CONTENT_POPUP = 'Rate this content';
const APP_POPUP = 'How do you like the app?';

const hoursAgo = (hours: number) => toLocalIso(new Date(Date.now() - hours * 3_600_000));
/**
 * One access record is enough to count as played, because the handler only looks at the length of
 * `contentAccess`. Pass an empty list through `more` for content nobody has opened.
 */
const played = (identifier = 'magnets', more = {}) =>
  ({ identifier, contentData: { pkgVersion: '1' }, contentAccess: [{}], ...more }) as unknown as Content;
const rated = played('magnets', { contentFeedback: [{ rating: 2, comments: 'level' }] });

const start = (date: string, offline = false) =>
  openScreen(RouterLinks.TABS, { preferences: { [PreferenceKey.APP_RATING_DATE]: date }, offline });
/**
 * Passes false for `isContentPlayed`, so whether the content counts as played rests on its access
 * records alone.
 */
const afterPlay = (app: TestApp, content = played()) =>
  app.inject(RatingHandler).showRatingPopup(false, content, 'automatic');
/**
 * An event sent when nothing is asked carries no `isPlayed` and shows up here as undefined, so the
 * list still counts it.
 */
const requests = (app: TestApp) =>
  app.telemetry.filter(({ subtype }) => subtype === 'rating-clicked').map(({ values }) => values?.['isPlayed']);

// 48 hours make exactly 2 days and are enough, while 47 hours make about 1.96 and are not. "soon"
// parses to NaN, which fails the comparison with the limit, so the content is asked about.
test.each([
  ['two days after the first start', hoursAgo(48), false, APP_POPUP, 'N'],
  ['an hour earlier', hoursAgo(47), false, CONTENT_POPUP, 'Y'],
  ['without a connection', hoursAgo(48), true, CONTENT_POPUP, 'Y'],
  ['with a date that is none', 'soon', false, CONTENT_POPUP, 'Y'],
])('after a play %s', async (_, date, offline, popup, isPlayed) => {
  const app = await start(date, offline);
  await afterPlay(app);
  await see(heading(popup));
  await app.expectTelemetry({ subtype: 'rating-clicked', values: { isPlayed } });
});

// The date is old enough for the app popup throughout, so its absence is due to the earlier checks
// alone. The unplayed content gives "N" twice, with a toast only for the manual request. The rated
// content and the selected user each end in no question, hence the two undefined entries.
it('does not ask about what is unplayed or rated, nor while the app changes hands', async () => {
  const app = await start(hoursAgo(48));
  const unplayed = played('magnets', { contentAccess: [] });
  await afterPlay(app, unplayed);
  await expect.poll(() => requests(app)).toEqual(['N']);
  expect(app.toasts).toEqual([]);
  await app.inject(RatingHandler).showRatingPopup(false, unplayed, 'manual');
  await app.expectToast('Please try the content before you rate it');
  await afterPlay(app, rated);
  app.inject(AppGlobalService).setSelectedUser({ uid: 'asha' } as Profile);
  await afterPlay(app);
  await expect.poll(() => requests(app)).toEqual(['N', 'N', undefined, undefined]);
  await seeNo(control('dialog'));
});

it('does not ask over a page that is still on its way', async () => {
  const app = await start(hoursAgo(0));
  await app.popups.prepare();
  const handler = app.inject(RatingHandler);
  // Holds the choice of the question back until the app begins to leave the page. The answer is
  // then "content", so only the check for a page change can keep the popup away.
  vi.spyOn(handler, 'readRatingFile').mockReturnValue(firstValueFrom(app.navigation.leaving$).then(() => true));
  // Not awaited here: it can't finish before the navigation on the next line has begun.
  const asked = afterPlay(app);
  await app.openPage(RouterLinks.DISTRICT_MAPPING, { isShowBackButton: false });
  await asked;
  await seeNo(control('dialog'));
});

it('remembers a new rating for its own content only, and asks once for a double tap', async () => {
  const app = await start(hoursAgo(0));
  const handler = app.inject(RatingHandler);
  const closed = handler.showContentRatingPopup(rated, 'manual');
  await expect.element(control('checkbox', 'Right for my class')).toBeChecked();
  await button('5 of 5 stars').click();
  await button('Submit').click();
  await closed;

  // `rated` still carries two stars and "level", so the five stars and the cleared checkbox below
  // can only come from the rating the handler has kept.
  const tap = () => void handler.showRatingPopup(false, rated, 'manual');
  tap();
  tap();
  await expect.element(button('5 of 5 stars')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(control('checkbox', 'Right for my class')).not.toBeChecked();
  await button('Close').click();
  await seeNo(control('dialog'));

  // Another identifier doesn't match the kept rating, so this content counts as unrated and is
  // asked about.
  await afterPlay(app, played('compass'));
  await see('How did you like it?');
});

describe('the rating of the app', () => {
  // The popup's promise settles only after it has closed, so it is kept while `answer` works the
  // popup and awaited last.
  async function ask(app: TestApp, answer: () => unknown) {
    const closed = app.inject(RatingHandler).showAppRatingPopup();
    await see(heading(APP_POPUP));
    await answer();
    await closed;
  }
  async function give(stars: number) {
    await button(`${stars} of 5 stars`).click();
    await button('Submit').click();
  }

  // Calling the popup directly skips the date check, which is why it can appear three times in a
  // row. Each way of closing it here starts the wait anew, so the play at the end leads to the
  // content popup.
  it('is put off for two days, and counts how often', async () => {
    const app = await start(hoursAgo(48));
    await ask(app, async () => {
      await expect.element(button('Submit')).toBeDisabled();
      await app.expectAccessible();
      await button('Later').click();
    });
    await ask(app, () => give(5).then(() => button('Later').click()));
    await ask(app, () => app.pressBack());
    await app.expectTelemetry(
      { subtype: 'app-rating-appeared', values: { appRatingPopAppearedCount: 1 } },
      { subtype: 'rate-later-clicked', values: { rateLaterCount: 1 } },
      { subtype: 'rate-later-clicked', values: { rateLaterCount: 2 } },
      { subtype: 'app-rating-appeared', values: { appRatingPopAppearedCount: 3 } },
    );
    await afterPlay(app);
    await see(heading(CONTENT_POPUP));
  });

  it('is put off by a tap beside it, too', async () => {
    const app = await start(hoursAgo(48));
    // The backdrop sits in the popover's shadow root, out of reach of a plain query. The click
    // goes near its corner, as the middle may be covered by the popup.
    const backdrop = () => document.querySelector('ion-popover')!.shadowRoot!.querySelector('ion-backdrop')!;
    await ask(app, () => located(backdrop()).click({ position: { x: 20, y: 20 } }));
    await afterPlay(app);
    await see(heading(CONTENT_POPUP));
  });

  // The store fails to open, yet the marker file is written. The date stays as it was and is still
  // two days old, so it is the marker that turns the next question to the content.
  it('leads to the store from four stars on, and is never asked for again', async () => {
    const store = vi.spyOn(qvutility, 'openPlayStore').mockRejectedValue(new Error('There is no store'));
    onTestFinished(() => store.mockRestore());
    const date = hoursAgo(48);
    const app = await start(date);
    await ask(app, () => give(4).then(() => button('Rate in the store').click()));
    expect(store).toHaveBeenCalledExactlyOnceWith('org.quorvel.app');
    const marker = `${files.dataDirectory}quorvel-app-rating/app-rating.doc`;
    await expect.poll(() => files.readAsText(marker)).toBe('APP-Rating = 4');
    expect(await app.preference(PreferenceKey.APP_RATING_DATE)).toBe(date);
    await afterPlay(app);
    await see(heading(CONTENT_POPUP));
  });

  it('leads to the help with three stars', async () => {
    const date = hoursAgo(48);
    const app = await start(date);
    await ask(app, () => give(3).then(() => button('Open the help section').click()));
    await app.expectRoute(RouterLinks.FAQ_HELP);
    await app.expectTelemetry(
      { subtype: 'rating-submitted', values: { appRating: 3 } },
      { subtype: 'help-section-clicked' },
    );
    // Going to the help counts as putting the rating off, so the date has been renewed, unlike
    // after the way to the store.
    expect(await app.preference(PreferenceKey.APP_RATING_DATE)).not.toBe(date);
  });
});
