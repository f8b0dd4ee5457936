/*
 * Walks through the popup that asks teachers for the id their state gave them, from the question
 * to the platform's reply. `invited` opens the app as a signed-in user and has the service show
 * the popup; `enter` answers yes and fills in id and state, leaving the submit to the test. The
 * fake server's replies decide the outcome, and its recorded requests show what was sent. A test
 * that needs another feed, form or reply sets it before the step that asks for it.
 */
import { RouterLinks } from '@src/app/constants';
import { ExternalIdVerificationService } from '@src/services/externalid-verification.service';
import { button, control, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';

const MIGRATE = '/api/user/v1/migrate';
const popup = control('dialog', 'Your state');
const idField = control('textbox', 'Your teacher id');
const submit = button(/^submit$/i);

/**
 * Server answers for the feed or the form have to be set before this call, since it already brings
 * up the popup.
 */
async function invited(): Promise<TestApp> {
  const app = await openScreen(RouterLinks.TABS, {
    user: 'farida.khan',
    arrange: ({ profileService }) => firstValueFrom(profileService.acceptTermsAndConditions({ version: 'v3' })),
  });
  await app.inject(ExternalIdVerificationService).showExternalIdVerificationPopup();
  return app;
}

/**
 * The id goes in before the state so that the check in between shows that an id alone does not
 * enable the submit.
 */
async function enter(id: string): Promise<void> {
  await button(/^yes$/i).click();
  await idField.fill(id);
  await expect.element(submit).toBeDisabled();
  await button('Select your state').click();
  await button('suryagarh').click();
}

test('a wrong id is asked for again, and the right one is verified', async () => {
  const app = await invited();
  await enter('SG-1');
  await submit.click();
  await see('Your state does not know this teacher id.');
  // A refused id is cleared, which disables the submit again. The chosen state is kept: below,
  // only the id is filled in before the second try succeeds.
  await expect.element(idField).toHaveValue('');
  await expect.element(submit).toBeDisabled();
  await app.expectAccessible();

  await idField.fill('SG-1187');
  await submit.click();
  await see('You belong to your state now.');
  await button('OK').click();
  await seeNo(popup);
  const request = { userId: app.userId, userExtId: 'SG-1187', channel: 'suryagarh', action: 'accept' };
  // Index 1 is the second request; index 0 carried the wrong id.
  expect(server.requests(MIGRATE)[1]?.body).toMatchObject({ request });
  await app.expectTelemetry(
    { eid: 'IMPRESSION', pageId: 'user-verification-popup' },
    { id: 'ext-user-verify-confirm' },
    { id: 'ext-user-verify-submit' },
    { id: 'ext-user-verify-success', env: 'user' },
    { subtype: 'popup-dismissed', values: { popup_close: 'TEACHER_PROFILE_VERIFIED' } },
  );
});

test('who belongs to an organisation without texts is not asked', async () => {
  // An empty form leaves the popup without texts, so no dialog may appear at all.
  server.answer('/api/data/v1/form/read', { result: { form: { data: {} } } });
  await invited();
  await seeNo(control('dialog'));
});

test('with one state, the id is enough', async () => {
  // With a single prospect channel there is nothing to select: the request names 'vasantpur'
  // although no state was tapped.
  const userFeed = [{ id: 'feed', category: 'orgmigrationaction', data: { prospectChannels: ['vasantpur'] } }];
  server.answer('/api/user/v1/feed', { result: { response: { userFeed } } });
  await invited();
  await button(/^yes$/i).click();
  await idField.fill('VP-2041');
  await submit.click();
  // Polled, because the request may not have been recorded yet when the click returns.
  await expect.poll(() => server.requests(MIGRATE)[0]?.body).toMatchObject({ request: { channel: 'vasantpur' } });
});

// Back undoes one step at a time: from the id field to the question, and only from the question
// out of the popup.
test('without the id at hand, back leads to the question, and from there out without an answer', async () => {
  const app = await invited();
  await button(/^yes$/i).click();
  await see(idField);
  app.pressBack();
  await see(button(/^no$/i));
  await button(/^yes$/i).click();
  await see(idField);
  app.pressBack();
  await see(button(/^no$/i));
  app.pressBack();
  await seeNo(popup);
  // Leaving by back sends nothing, unlike a tap on No, which sends a 'reject'.
  expect(server.requests(MIGRATE)).toEqual([]);
});

// The outcome of a refusal does not matter to the user: with 200 as with 500 the popup closes and
// no toast appears.
test.each([200, 500])('declining closes it without a word when the platform answers %i', async (status) => {
  server.answer(MIGRATE, { responseCode: 'OK' }, status);
  const app = await invited();
  await button(/^no$/i).click();
  await seeNo(popup);
  // A refusal carries a channel too, although the user never got as far as choosing a state.
  expect(server.requests(MIGRATE)[0]?.body).toMatchObject({ request: { action: 'reject', channel: 'vasantpur' } });
  expect(app.toasts).toEqual([]);
});

// Unlike the wrong id above, this reply does not lead back to the field: the popup shows a closing
// text and goes with OK.
test('an id that can not be checked ends in the failure text', async () => {
  await invited();
  await enter('VP-404');
  await submit.click();
  await see('Please ask your head teacher.');
  await button('OK').click();
  await seeNo(popup);
});

// An error status closes the popup, so a new try means being asked again; compare the unknown
// reply below, which leaves it open.
test.each([429, 500])('a failure with status %i closes it and says so', async (status) => {
  server.fail(MIGRATE, status);
  const app = await invited();
  await enter('SG-1187');
  await submit.click();
  await app.expectToast('Your ID could not be verified. Please try again later.');
  await seeNo(popup);
});

// The id and state are entered once and submitted three times, which shows that neither being
// offline nor an unknown reply clears them.
test('without a connection, or after a reply that is none of the known, the id can be sent again', async () => {
  const app = await invited();
  await enter('SG-1187');
  app.setOnline(false);
  await submit.click();
  await app.expectToast('You need to be online');
  app.setOnline(true);
  // The returned function takes the 'BUSY' answer back, so that the last submit meets the server's
  // usual reply.
  const mend = server.answer(MIGRATE, { responseCode: 'BUSY' });
  await submit.click();
  await app.expectToast('Something went wrong. Please try again.');
  mend();
  await submit.click();
  await see('You belong to your state now.');
});
