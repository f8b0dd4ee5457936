/*
 * Drives the help screen and the report screen in a browser and checks what the user sees, the
 * mails that open and the telemetry. A test first says how the server and the phone behave, then
 * opens a screen. That order matters, because the help page starts to read its document as soon as
 * it is built. What arrives later is awaited with see or a poll.
 */
import { files } from '@platform/files';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import { button, control, heading, openScreen, see, server } from '@src/testing';
import { firstValueFrom, throwError } from 'rxjs';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { FaqDocuments } from './faq-documents';

const inLanguage = (code: string) => ({ preferences: { [PreferenceKey.SELECTED_LANGUAGE_CODE]: code } });
/**
 * One Devanagari letter is enough, so the tests don't depend on the exact title of the Hindi
 * document.
 */
const HINDI = /\p{Script=Devanagari}/u;
const QUESTION = 'What is the square code in my textbook?';

// The spies sit on shared objects such as window.open and the prototype of FaqDocuments. Left in
// place, they would make the reads of later tests fail too.
afterEach(() => vi.restoreAllMocks());

/** The mails that the app opens from now on. */
function watchMails(): URL[] {
  // This very array is returned while still empty and filled by later events, so callers must poll
  // it. Call this before the press that opens the mail.
  const mails: URL[] = [];
  const { navigation } = window as unknown as { navigation: EventTarget };
  const catchMail = (event: Event) => {
    // Stops the navigation itself, so that no mail program is started and the test's page stays
    // where it is.
    event.preventDefault();
    mails.push(new URL((event as unknown as { destination: { url: string } }).destination.url));
  };
  navigation.addEventListener('navigate', catchMail);
  onTestFinished(() => navigation.removeEventListener('navigate', catchMail));
  return mails;
}

test.each([
  ['Hindi', inLanguage('hi'), 'मदद'],
  ['Hindi, offline', { ...inLanguage('hi'), offline: true }, 'Help'],
  ['a language without a document', inLanguage('as'), 'Help'],
])('the help for %s has the name of the app in every place', async (_, situation, title) => {
  // Set for every row, though only the last one asks for this document.
  server.fail('/help/faq-as.json', 404);
  await openScreen(RouterLinks.FAQ_HELP, situation);
  await see(heading(title));
  // The name has to occur twice in one question, which fails if only the first placeholder is
  // filled in.
  await see(button(/Quorvel.*Quorvel/));
  expect(document.body.innerText).not.toContain('APP_NAME');
});

test('a page that is no document, as of a network that wants a login, gives way to English', async () => {
  // Here a body does arrive, unlike with the 404 above, so its shape has to give it away.
  server.answer('/help/faq-hi.json', '<html>Log in</html>');
  await openScreen(RouterLinks.FAQ_HELP, inLanguage('hi'));
  await see(heading('Help'));
});

test('on a line that hangs, English stands in for a language that the phone lacks, until that has come', async () => {
  // Both the setting with the document's address and the documents themselves are held back. The
  // Hindi read can't finish, and English takes over after its 300 ms.
  const releases = ['/api/data/v1/system/settings/get/faqURL', '/help/'].map(server.hold);
  await openScreen(RouterLinks.FAQ_HELP, inLanguage('hi'));
  await see(heading('Help'));
  // The open question makes the page keep English, even when Hindi arrives during the remark.
  await button(QUESTION).click();
  await button('No').click();
  await control('textbox').fill('Where is it printed?');
  for (const release of releases) release();
  // Nothing is taken from under the hands of a user who writes.
  await expect.poll(() => server.requests('/help/faq-hi.json')).toHaveLength(1);
  await button('Submit').click();
  await see('Thank you for telling us.');
  // The second press closes the question, and the document that has waited meanwhile takes its
  // place.
  await button(QUESTION).click();
  await see(heading(HINDI));
});

test('the help that the phone has is shown at once, and gives way to a newer one', async () => {
  // While the server is held, the title "Kept" can only have come from the phone.
  const release = server.hold('/help/');
  const kept = { constants: { help: 'Kept' }, faqs: [] };
  await openScreen(RouterLinks.FAQ_HELP, {
    ...inLanguage('hi'),
    async arrange({ keyValueStore, sharedPreferences }) {
      await keyValueStore.setValue('faq--hi', JSON.stringify(kept));
      await firstValueFrom(sharedPreferences.putString('ttl_faq--hi', '1'));
    },
  });
  await see(heading('Kept'));
  release();
  await see(heading(HINDI));
});

test('without any document, and on a full phone, a problem can still be reported', async () => {
  vi.spyOn(files, 'write').mockRejectedValue(new Error('There is no room'));
  // With no document at all the page offers its failure notice, and the report screen then gets
  // the app's own texts.
  vi.spyOn(FaqDocuments.prototype, 'read').mockReturnValue(throwError(() => new Error('No document')));
  const app = await openScreen(RouterLinks.FAQ_HELP);
  await button('Report a problem').click();
  await app.expectRoute(RouterLinks.FAQ_REPORT_ISSUE);
  const mails = watchMails();
  await control('textbox', 'Please describe the problem here').fill('No help');
  await button('Submit').click();
  // The list is empty until the mail opens, hence the optional access inside the poll.
  await expect.poll(() => mails[0]?.searchParams.get('body')).toContain('No help');
});

test('a link in an answer opens outside the app, and a script address not at all', async () => {
  const description = '<a href="https://example.org/more">More</a> <a href="javascript:alert(1)">Trap</a>';
  server.answer('/help/faq-hi.json', { constants: {}, faqs: [{ topic: 'Links', description }] });
  const open = vi.spyOn(window, 'open').mockReturnValue({} as Window);
  await openScreen(RouterLinks.FAQ_HELP, inLanguage('hi'));
  await button('Links').click();
  await control('link', 'More').click();
  await control('link', 'Trap').click();
  // The script link is pressed last, yet the list of opened addresses must hold the first link
  // alone.
  expect(open.mock.calls.map(([address]) => address)).toEqual(['https://example.org/more']);
});

test('"no" and a remark reach the telemetry, also after a visit to the report', async () => {
  // The detour makes the help page be shown twice. A listener left over from the first visit would
  // report each message again, which the exact count at the end would reveal.
  const app = await openScreen(RouterLinks.FAQ_HELP);
  await button('Report a problem').click();
  await app.expectRoute(RouterLinks.FAQ_REPORT_ISSUE);
  await app.expectAccessible();
  app.pressBack();
  await app.expectRoute(RouterLinks.FAQ_HELP);

  await button(QUESTION).click();
  await button('No').click();
  await control('textbox').fill('Where is it printed?');
  await app.expectAccessible();
  await button('Submit').click();
  await see('Thank you for telling us.');
  // Positions count from 0 and the ids of sections from 1: this question has position 1 here and
  // id 2 in the event of its opening. The remark goes out under the same subtype as the "no"
  // before it.
  const said = (value: object) => ({
    subtype: 'no-clicked',
    pageId: 'faq',
    values: { values: { position: 1, value } },
  });
  await app.expectTelemetry(
    { subtype: 'report-issue-clicked' },
    {
      subtype: 'help-section-clicked',
      event: expect.objectContaining({ object: expect.objectContaining({ id: '2' }) }),
    },
    said({ topic: QUESTION }),
    said({ knowMoreText: 'Where is it printed?' }),
  );
  expect(app.telemetry.filter(({ subtype }) => subtype === 'no-clicked')).toHaveLength(2);
});

// The second text has 26 characters with its line break, which leaves 974 of 1000. Its &, + and ?
// come through only if the mail address encodes them, and its line break becomes \r\n. The third
// fills the limit with letters of three bytes each, so its encoded address is far longer than the
// text.
test.each([
  ['', 1000, 'Please describe the problem here\r\n\r\n'],
  ['a <b>c</b> &amp; 1+1\n?to=x', 974, 'Summary of the problem\r\n\r\na <b>c</b> &amp; 1+1\r\n?to=x'],
  ['क'.repeat(1000), 0, `Summary of the problem\r\n\r\n${'क'.repeat(1000)}`],
])('report %# opens as a mail with the user, the text as typed, and the device', async (text, left, expected) => {
  const app = await openScreen(RouterLinks.FAQ_HELP, { user: 'guest student' });
  // The sender's line names the medium and the class in words, so the framework has to be loaded
  // before the mail is written.
  await expect.poll(() => app.inject(AppGlobalService).getNameForCodeInFramework('medium', 'english')).toBeDefined();
  await button('Report a problem').click();
  await app.expectRoute(RouterLinks.FAQ_REPORT_ISSUE);
  const mails = watchMails();
  await control('textbox').fill(text);
  await see(page.getByText(`${left} characters left`, { exact: true }));

  // What a frame of a lesson posts opens nothing, though it has the app's origin.
  const data = { action: 'initiate-email-clicked', initiateEmailBody: 'Forged' };
  // The origin is right but the source is a message port, so only the check of the source can turn
  // this down. If it got through, its mail would come first and fail the comparison of the text.
  window.dispatchEvent(
    new MessageEvent('message', { data, origin: location.origin, source: new MessageChannel().port1 }),
  );
  await button('Write the e-mail').click();
  await expect.poll(() => mails).toHaveLength(1);

  const [{ pathname, searchParams }] = mails;
  const device = app.sdk.deviceInfo.getDeviceID();
  expect([pathname, searchParams.get('subject')]).toEqual(['support@example.org', `Quorvel support request-${device}`]);
  // A line with two dashes parts the user's words from the facts about the device.
  const [message, facts] = searchParams.get('body')!.split('\r\n\r\n--\r\n');
  expect(message).toBe(`From: Student, Vasantpur State Board, English Medium, Class 6.\r\n\r\n${expected}`);
  expect(facts).toMatch(/Version: 1\.0\.0\.\d+\r/);
  expect(facts).toContain(`Device: ${device}`);
  await app.expectTelemetry({ subtype: 'initiate-email-clicked', pageId: 'faq-report-issue', env: 'user' });
  // The help page is shown again after a mail was written, so its button now offers another
  // report.
  await app.goBack();
  await see(button('Report another problem'));
});
