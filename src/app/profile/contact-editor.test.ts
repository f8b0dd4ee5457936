/*
 * Drives the profile tab's contact popups through the screen and checks both what the user sees
 * and what reaches the server. The helpers build on one another: openPopup opens a row's dialog,
 * submit fills its text box and sends it, and askForOtp goes on until the dialog for the password
 * is there. A test sets a refusal, a failure or a held answer on the server before the step that
 * meets it. The recorded update and password requests then prove that nothing was sent too early,
 * twice or after a refusal.
 */
import { RouterLinks } from '@src/app/constants';
import { button, control, heading, openScreen, radio, see, seeNo, server, type TestApp } from '@src/testing';
import { describe, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';

const UPDATE = '/api/user/v1/update';
const WENT_WRONG = 'Something went wrong. Please try again.';
/**
 * Reads the bodies anew at each call, so it can be polled while a request is still on its way.
 */
const updates = () => server.requests(UPDATE).map(({ body }) => body.request);
/** All tests share one platform, where a number belongs to one account. */
const freeNumber = () => String(7_000_000_000 + Math.floor(Math.random() * 1e9));
/**
 * Finds the text box of whichever dialog is open, so the same helper serves the details, the
 * password and the recovery popup.
 */
const field = () => control('dialog').getByRole('textbox');

async function openPopup(row: string | RegExp): Promise<TestApp> {
  const app = await openScreen(RouterLinks.PROFILE_TAB, { user: 'suresh.pillai' });
  await button(row).click();
  return app;
}

async function submit(value: string): Promise<void> {
  await field().fill(value);
  await button('Submit').click();
}

/**
 * The default number lies between 7000000000 and 7999999999, so it has ten digits, as many as the
 * form needs before it can be sent.
 */
async function askForOtp(phone = freeNumber()): Promise<TestApp> {
  const app = await openPopup(/^Change mobile number \+91/);
  await submit(phone);
  await see(control('dialog', 'Confirm mobile number'));
  return app;
}

describe('a new number or address', () => {
  test('is saved after two wrong passwords and the right one', async () => {
    const phone = freeNumber();
    const app = await askForOtp(phone);
    await app.expectAccessible();
    await button('Send the OTP again').click();
    await app.expectToast('The OTP has been sent again');
    // Sending again is allowed until it has worked once.
    await expect.element(button('Send the OTP again')).toBeDisabled();
    // Two wrong tries leave one, which the right password below uses up. The field must be emptied
    // each time, or the user would have to delete the wrong digits herself.
    for (const left of [2, 1]) {
      await submit('000000');
      await see(`Wrong OTP. Tries left: ${left}`);
      await expect.element(field()).toHaveValue('');
    }
    // As it is copied from a message, with a blank that doesn't break and a mark for the direction.
    await submit('\u2068123 456\u2069\u00a0');
    await app.expectToast('Your mobile number has been saved');
    await see(button(`Change mobile number +91 ${phone}`));
    // Comparing the whole list also proves that the wrong passwords led to no update. The number
    // goes out without +91.
    expect(updates()).toEqual([{ userId: app.userId, phone, phoneVerified: true }]);
  });

  // Country code, blanks, hyphens and a leading zero are dropped, and Devanagari and Persian
  // digits become ASCII ones. Four digits stay as they are, but eleven without a leading zero give
  // an empty field: cutting them to ten would make up a number.
  test.each([
    ['+91 98765-43210 ', '9876543210'],
    ['\u00a009876543210', '9876543210'],
    ['९८७६५ ४३२१०', '9876543210'],
    ['۹۸۷۶۵۴۳۲۱۰', '9876543210'],
    ['9876', '9876'],
    ['98765432101', ''],
  ])('pasted as "%s" becomes "%s"', async (pasted, number) => {
    await openPopup(/^Change mobile number \+91/);
    await field().fill(pasted);
    await expect.element(field()).toHaveValue(number);
    // The button follows the cleaned value, not the pasted text: the results with four digits and
    // with none keep it disabled, those with ten enable it.
    await expect.element(button('Submit')).toHaveProperty('disabled', number.length < 10);
  });

  test('is sent as it was typed', async () => {
    const email = `Suresh.${freeNumber()}@example.org`;
    const app = await openPopup('Add an email address');
    // An ending in capitals is refused, while the capital S of the address that is sent below must
    // survive unchanged.
    await field().fill('suresh@example.ORG');
    await see('Enter a valid email address');
    // The key that closes the keyboard sends nothing.
    await userEvent.keyboard('{Enter}');
    // Enter takes the focus away, and the details dialog must still be there for the submit that
    // follows.
    await expect.element(field()).not.toHaveFocus();
    await submit(email);
    await see(control('dialog', 'Confirm email address'));
    await submit('123456');
    await see(button(`Change email address ${email}`));
    // A single entry shows that neither the malformed address nor the Enter key caused an update.
    expect(updates()).toEqual([{ userId: app.userId, email, emailVerified: true }]);
  });

  test("gets no password while it is malformed, taken, blocked, or can't be looked up", async () => {
    const app = await openScreen(RouterLinks.PROFILE_TAB, { user: 'suresh.pillai' });
    await see(button(/^Change mobile number \+91/));
    // The row's text ends in the user's present number, so its last ten characters are the value
    // that must be refused as her own.
    const own = button(/^Change mobile number \+91/)
      .element()
      .textContent.trim()
      .slice(-10);
    await button(/^Change mobile number \+91/).click();
    await field().fill('5800000000');
    await see('Enter a valid mobile number');
    await expect.element(button('Submit')).toBeDisabled();
    await app.expectAccessible();
    for (const [phone, error] of [
      ['9800000001', 'Another account uses this number'],
      [own, 'Your account has this number already'],
      ['9800000005', 'This belongs to a blocked account'],
    ]) {
      await submit(phone);
      await see(error);
    }
    // From here on the lookup itself fails. That says nothing about the number, so it is told in a
    // toast, and the error of the number before must disappear.
    server.fail('/api/user/v1/get');
    await submit(freeNumber());
    await app.expectToast(WENT_WRONG);
    await seeNo('blocked account');
    // The sheet stays open after the failed lookup, so the same number can be sent once more, now
    // without a connection.
    app.setOnline(false);
    await button('Submit').click();
    await app.expectToast('You need to be online');
    app.pressBack();
    await seeNo(control('dialog'));
    // Covers every attempt above at once: a password goes out only after a lookup has cleared the
    // number.
    expect(server.requests('/api/otp')).toEqual([]);
  });

  test('gets no password when its sheet was closed while it was looked up', async () => {
    const LOOKUP = '/api/user/v1/get';
    const app = await openPopup(/^Change mobile number \+91/);
    // Keeps the lookup unanswered until release is called, which leaves time to close the sheet in
    // between.
    const release = server.hold(LOOKUP);
    const phone = freeNumber();
    await submit(phone);
    // The screen may read users for other reasons, so only requests that carry this number count.
    const lookups = () => server.requests(LOOKUP).filter(({ path }) => path.includes(phone));
    await expect.poll(lookups).toHaveLength(1);
    const loader = control('dialog', 'Loading');
    await see(loader);
    // The first press on back takes away the loader, the second the sheet beneath it.
    app.pressBack();
    await seeNo(loader);
    app.pressBack();
    await seeNo(control('dialog'));
    release();
    // The next sheet's own password comes after the one that must not.
    await button(/^Change mobile number \+91/).click();
    const other = freeNumber();
    await submit(other);
    await see(control('dialog', 'Confirm mobile number'));
    // The late answer for the first number must not lead on to a password, so the second number is
    // the only key.
    const keys = server.requests('/api/otp').map(({ body }) => body.request.key);
    expect(keys).toEqual([other]);
  });

  // A password may fail to go out in two ways: by an error status, or by a success status whose
  // body says FAILED. Both have to end the flow and close the dialog.
  test.each([
    [{ params: { err: 'ERROR_RATE_LIMIT_EXCEEDED' } }, 429, /^You have exceeded/],
    [{ result: { response: 'FAILED' } }, 200, /^Something went wrong/],
  ])('goes no further when the password is not sent: %j', async (body, status, toast) => {
    server.answer('/api/otp/v1/generate', body, status);
    const app = await openPopup(/^Change mobile number \+91/);
    await submit(freeNumber());
    await expect.poll(() => app.toasts.at(-1)).toMatch(toast);
    await seeNo(control('dialog'));
  });

  test('can be sent its password again until that has worked once', async () => {
    const app = await askForOtp();
    const resend = button('Send the OTP again');
    // The returned function ends the failure, so the same button is tried first without and then
    // with success.
    const mend = server.fail('/api/otp/v1/generate');
    await resend.click();
    await app.expectToast(WENT_WRONG);
    mend();
    await resend.click();
    await app.expectToast('The OTP has been sent again');
    await expect.element(resend).toBeDisabled();
  });

  // One answer is a success status with FAILED in its body, the other an error with no tries left.
  // Neither leaves anything to retry, so the dialog closes instead of asking again.
  test.each([
    [{ result: { response: 'FAILED' } }, 200],
    [{ params: { err: 'OTP_VERIFICATION_FAILED' }, result: { remainingAttempt: 0 } }, 400],
  ])('is not saved when the check answers %j', async (body, status) => {
    server.answer('/api/otp/v1/verify', body, status);
    const app = await askForOtp();
    await submit('123456');
    await app.expectToast('The OTP was not accepted. Nothing has been changed.');
    await seeNo(control('dialog'));
    expect(updates()).toEqual([]);
  });

  // An update answered with an empty result counts as failed. Comparing all toasts proves that no
  // message of success came as well.
  test('is not reported as saved when the update is not confirmed', async () => {
    server.answer(UPDATE, { result: {} });
    const app = await askForOtp();
    await submit('123456');
    await expect.poll(() => app.toasts).toEqual([WENT_WRONG]);
  });
});

describe('a recovery id', () => {
  test('is saved in lower case, with one request', async () => {
    const app = await openPopup('Add a recovery ID');
    // The address has the right shape, yet its ending is refused; the one below passes.
    await field().fill('home@example.india');
    await see('Enter a valid email address');
    await app.expectAccessible();
    await submit('Home@Example.org');
    await app.expectToast('Your recovery ID has been saved');
    await button(/home@example\.org/).click();
    await see(heading('Change the recovery ID'));
    // The kind that was not filled in is sent as an empty string along with the other one.
    expect(updates()).toEqual([{ userId: app.userId, recoveryEmail: 'home@example.org', recoveryPhone: '' }]);
    await app.expectTelemetry(
      { subtype: 'recovery-account-id-clicked' },
      { eid: 'IMPRESSION', pageId: 'recovery-account-id-popup' },
      { pageId: 'recovery-account-id-popup', values: { recoveryType: 'email' } },
    );
  });

  test('whose popup was closed while it was saved is reported all the same', async () => {
    const app = await openPopup('Add a recovery ID');
    const release = server.hold(UPDATE);
    await submit('home@example.org');
    // The popup may be closed only after the request has gone out; otherwise the test would cover
    // a cancelled edit.
    await expect.poll(updates).toHaveLength(1);
    app.pressBack();
    await seeNo(field());
    release();
    await app.expectToast('Your recovery ID has been saved');
  });

  test('that is refused keeps its popup, its text and its error', async () => {
    server.answer(UPDATE, { params: { err: 'RECOVERY_PARAM_MATCH_EXCEPTION' } }, 400);
    const app = await openPopup('Add a recovery ID');
    await submit('own@example.org');
    await see('Your account has this address already');
    // Each kind keeps its own text and error: the mobile number starts empty, and its failure
    // later leaves the refused address as it was.
    await radio('Mobile number').click();
    await expect.element(field()).toHaveValue('');
    server.fail(UPDATE);
    await submit('9876543210');
    await app.expectToast(WENT_WRONG);
    await radio('Email address').click();
    await see('Your account has this address already');
    await expect.element(field()).toHaveValue('own@example.org');
  });
});
