/*
 * Drives the report screens in a browser through taps on the rendered pages, over a class that
 * `addClass` arranges in the SDK. `openReports` opens the first screen, `openListOf` goes on to
 * the list of contents, and `openRivers` to a group's report, so a test starts as deep as it
 * needs. What the user sees is read back as plain text by `rows`, `column` and `card`, mostly
 * inside `expect.poll`, since the pages fill after an asynchronous read. Results that arrive later
 * are played by changing the SDK's data and then publishing 'users:imported'.
 */
import { TranslateService } from '@ngx-translate/core';
import type { SummarizerService } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { Events } from '@src/services/events.service';
import { addClass, button, control, heading, openScreen, see, seeNo, type TestApp } from '@src/testing';
import { delayWhen, firstValueFrom, Subject, throwError } from 'rxjs';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Locator, page } from 'vitest/browser';

const FAILED = 'Something went wrong. Please try again.';
/** It isn't on the phone, so its id stands for its name. */
const QUIZ = /^leaf-quiz/;

// Some spies sit on `console` and on `HTMLAnchorElement.prototype`, which outlive the app of a
// single test, so they would leak into the next one.
afterEach(() => vi.restoreAllMocks());

/**
 * Runs of white space become one space, so line breaks in a template don't matter to the expected
 * texts.
 */
const texts = (locator: Locator) => locator.elements().map((each) => each.textContent.replace(/\s+/g, ' ').trim());
/**
 * Drops the heading row and joins the cells with a space, so a row reads like 'Q001 00:12 1/1'.
 * Pass a popup as `place` to leave out the table behind it.
 */
const rows = (place: Pick<Locator, 'getByRole'> = page) =>
  (place.getByRole('row').elements().slice(1) as HTMLTableRowElement[]).map(({ cells }) =>
    [...cells].map((cell) => cell.textContent.trim()).join(' '),
  );
/**
 * Gives back a function, so that `expect.poll` reads the table anew on each try. It splits at
 * spaces and so needs cells without any: index 2 of 'Q001 00:12 1/1' is '1/1'.
 */
const column = (index: number) => () => rows().map((row) => row.split(' ')[index]);
const card = () => texts(page.getByRole('paragraph'));
const about = (id: string, type: string) => ({ object: { id, type } }) as never;

async function openReports() {
  // Assigned inside `arrange`, where the compiler can't see it, hence the `!`. The spread below
  // relies on `openScreen` having run `arrange` before it resolves.
  let added!: Awaited<ReturnType<typeof addClass>>;
  const app = await openScreen(RouterLinks.REPORTS, { arrange: async (sdk) => (added = await addClass(sdk)) });
  return { app, ...added };
}

/**
 * The name is matched as the start of the button's text, because more text may follow it. It goes
 * into the pattern unescaped, so it must hold no special characters.
 */
async function openListOf(app: TestApp, name: string, among: 'Users' | 'Groups' = 'Users') {
  await button(among).click();
  await button(new RegExp(`^${name}`)).click();
  await app.expectRoute('reports/reports-list');
}

async function openRivers(app: TestApp) {
  await openListOf(app, 'Rivers', 'Groups');
  await button(QUIZ).click();
  await app.expectRoute('reports/group-report');
}

/**
 * The popover's element stays in the document until it has closed. A back or a tap that comes
 * sooner could still meet the popup instead of the page.
 */
async function untilPopupIsGone() {
  await expect.poll(() => document.querySelector('ion-popover')).toBeNull();
}

/**
 * Only the next call fails; later ones reach the real operation again, which lets a test try a
 * second time. `console.error` is silenced because `ReportsService` logs the failure there.
 */
function failOnce(app: TestApp, operation: keyof SummarizerService) {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(app.sdk.summarizerService, operation).mockReturnValueOnce(throwError(() => new Error('unreadable')));
}

test('a user alone on the phone has no others below her, and no groups', async () => {
  const app = await openScreen(RouterLinks.REPORTS);
  await see(button(/^Guest1\s*Teacher$/));
  await seeNo('Other users');
  await button('Groups').click();
  await see('No groups yet');
  await app.expectAccessible();
  await button('Users').click();
  const viewed = { eid: 'IMPRESSION', pageId: 'reports-users-group', env: 'user' };
  // The same impression is expected three times: on opening, and after each of the two taps on a
  // tab.
  await app.expectTelemetry(
    viewed,
    { subtype: 'groups-tab-clicked' },
    viewed,
    { subtype: 'users-tab-clicked' },
    viewed,
  );
});

test('a signed-in user comes first, by the name that the opener gives, and every local user below', async () => {
  const app = await openScreen(RouterLinks.SETTINGS, { user: 'meera.joshi', arrange: addClass });
  await app.openPage(RouterLinks.REPORTS, { profile: { id: app.userId, firstName: 'Meeru' } });
  await see(heading('Other users'));
  const names = ['Meeru', 'Guest1', 'Asha', 'मीरा', 'Bilal', 'زویا', 'கவின்', 'ravi'];
  // The `^` belongs to 'Meeru' alone and the `$` to the roles alone: it finds the button that
  // begins with her name and those that end in a role.
  expect(texts(button(/^Meeru|(Teacher|Student)$/))).toEqual(names.map((name) => expect.stringContaining(name)));
});

test("a user's report is sorted by the numbers behind its texts, and back closes a question before the page", async () => {
  const { app, pupils } = await openReports();
  await openListOf(app, 'Asha');
  await button('leaf-quiz Scored: 14.5 /15').click();
  await app.expectRoute('reports/user-report', { handle: 'Asha' });
  // The score is the sum of the rows below, 1 + 1 + 0.5 + 2 + 10 = 14.5. The time is the SDK's own
  // total, not the sum of the rows, which would be 93 seconds.
  await expect.poll(card).toEqual(['Score14.5 / 15', 'Total time01:40']);
  expect(rows()).toEqual([
    'Q001 00:12 1/1',
    'Q002 00:07 1/1',
    'Q003 00:45 0.5/1',
    'Q004 00:20 2/2',
    'Q005 00:09 10/10',
  ]);
  await app.expectAccessible();

  // Sorted as text, '10/10' would come before '2/2'. This order comes out only when the scores are
  // compared as numbers.
  const rising = ['0.5/1', '1/1', '1/1', '2/2', '10/10'];
  // The third round shows that another tap turns the order back to ascending, and doesn't leave
  // the table unsorted.
  for (const [order, results] of [
    ['ascending', rising],
    ['descending', [...rising].reverse()],
    ['ascending', rising],
  ] as const) {
    await button('Result').click();
    await expect.poll(column(2)).toEqual(results);
    await expect.element(button('Result').element().parentElement).toHaveAttribute('aria-sort', order);
  }

  // The tap lands on the time, not on the question's name, so a cell in the middle of the row has
  // to open the question too.
  await control('cell', '00:07').click();
  await see(control('dialog', 'Q002'));
  expect(texts(control('definition'))).toEqual(['1/1', 'What do roots take from the soil?', 'No description']);
  await app.expectAccessible();
  app.pressBack();
  // Without this wait the second back could reach the popup while it closes, and the page would
  // stay.
  await untilPopupIsGone();
  await app.expectRoute('reports/user-report');
  app.pressBack();
  await app.expectRoute('reports/reports-list');
  // Telemetry names things by their ids: the question shown as Q002 is reported as 'leaf-2', and
  // Asha by her uid.
  await app.expectTelemetry(
    { subtype: 'user-clicked', pageId: 'reports-users-group', event: about(pupils.Asha, 'User') },
    { eid: 'IMPRESSION', pageId: 'assesment-content-list' },
    { subtype: 'content-clicked', event: about('leaf-quiz', 'Content') },
    { eid: 'IMPRESSION', pageId: 'user-assesment-details' },
    { subtype: 'question-clicked', pageId: 'user-assesment-details', event: about('leaf-2', 'Question') },
  );
});

test("a group's report by members and by questions, with each member's answer", async () => {
  const { app, pupils, groups } = await openReports();
  // Gives one question a maximum that is no whole number and a title in markup, so that the rows
  // and the popup below show how both are displayed.
  await app.sdk.dbService.execute(
    "UPDATE learner_assessments SET max_score = 1.5, qtitle = '<p>' || qtitle || '</p>' WHERE qid = 'leaf-2'",
  );
  await openRivers(app);
  // Averages over the three members: (3 + 15 + 2) / 3 = 6.67, and (50 + 1200 + 7507) / 3 = 2919
  // seconds, which is 48:39.
  const averages = ['Average score6.67', 'Average time48:39'];
  await expect.poll(card).toEqual(averages);
  await button('Time').click();
  // As text, '125:07' would stand before '20:00', so this order shows that the seconds are
  // compared.
  await expect.poll(rows).toEqual(['Bilal 00:50 3', 'கவின் 20:00 2', 'زویا 125:07 15']);

  await button('By questions').click();
  // A row holds the question, its maximum, and how many of the three members got it right. For
  // Q002 that is 2/3: a score of 1 out of 1.5 counts, a score of 0 doesn't, as the popup's rows
  // show.
  await expect.poll(rows).toEqual(['Q001 1 1/3', 'Q002 1.5 2/3', 'Q003 1 1/3', 'Q004 2 3/3', 'Q005 10 1/3']);
  expect(card()).toEqual(averages);
  await button('Q002').click();
  const popup = control('dialog', 'Q002');
  await see(popup);
  expect(texts(control('definition'))).toEqual(['2/3', 'What do roots take from the soil?', 'No description']);
  await button('User').click();
  await expect.poll(() => rows(popup)).toEqual(['Bilal 00:09 1/1.5', 'زویا 00:20 1/1.5', 'கவின் 00:04 0/1.5']);
  await app.expectAccessible();
  await button('Close').click();
  await untilPopupIsGone();

  await button('By users').click();
  await button('Bilal').click();
  await app.expectRoute('reports/user-report', { handle: 'Bilal', report: { uid: pupils.Bilal } });
  // The maximum is 15.5 and not 15, because the update above raised that of 'leaf-2' from 1 to
  // 1.5.
  await expect.poll(card).toEqual(['Score3 / 15.5', 'Total time00:50']);
  const pageId = 'group-assesment-details';
  await app.expectTelemetry(
    { subtype: 'group-clicked', event: about(groups.Rivers, 'Group') },
    { subtype: 'byuser-tab-clicked', pageId },
    { subtype: 'byquestion-tab-clicked', pageId },
    { subtype: 'question-clicked', pageId, event: about('leaf-2', 'Question') },
    { subtype: 'user-clicked', pageId, event: about(pupils.Bilal, 'User') },
  );
});

test("members begin in the order of names in the user's language, which the header shows and the first tap turns", async () => {
  const { app } = await openReports();
  // The new names mix a small first letter, an accent and a capital. By character codes 'Zoya'
  // would come first and 'Émile' last, which is not the order of a language.
  for (const [name, newName] of [
    ['Bilal', 'bilal'],
    ['زویا', 'Zoya'],
    ['கவின்', 'Émile'],
  ]) {
    await app.sdk.dbService.execute('UPDATE profiles SET handle = ? WHERE handle = ?', false, [newName, name]);
  }
  await openRivers(app);
  await expect.poll(column(0)).toEqual(['bilal', 'Émile', 'Zoya']);
  // A function, so that the heading is looked up again after the table has been sorted.
  const header = () => button('Name').element().parentElement;
  await expect.element(header()).toHaveAttribute('aria-sort', 'ascending');
  await button('Name').click();
  await expect.poll(column(0)).toEqual(['Zoya', 'Émile', 'bilal']);
  await expect.element(header()).toHaveAttribute('aria-sort', 'descending');
});

test('the open report and the list behind it follow a file that brings results', async () => {
  const { app } = await openReports();
  await openRivers(app);
  await expect.poll(column(2)).toEqual(['3', '15', '2']);
  await button('By questions').click();
  await expect.poll(column(2)).toContain('3/3');
  // Moves all answers to another content with a score of 0, then brings those to 'leaf-4' back.
  // The open report is left with Q004 alone, right for 0 of 3 members.
  await app.sdk.dbService.execute("UPDATE learner_assessments SET score = 0, content_id = 'newer-quiz'");
  await app.sdk.dbService.execute("UPDATE learner_assessments SET content_id = 'leaf-quiz' WHERE qid = 'leaf-4'");
  app.inject(Events).publish('users:imported');
  await expect.poll(rows).toEqual(['Q004 2 0/3']);
  await button('By users').click();
  await expect.poll(column(2)).toEqual(['0', '0', '0']);
  app.pressBack();
  await app.expectRoute('reports/reports-list');
  // The list was read before the change, so it can show the new content only if it has read again
  // as well.
  await see(button(/^newer-quiz/));
});

test("a group's open report and the list behind it take in the members whom a file brings", async () => {
  const { app, pupils, groups } = await openReports();
  await openRivers(app);
  await expect.poll(column(2)).toEqual(['3', '15', '2']);
  const uidList = [pupils.Asha, pupils.ravi];
  await firstValueFrom(app.sdk.groupService.addProfilesToGroup({ groupId: groups.Rivers, uidList }));
  app.inject(Events).publish('users:imported');
  // The three earlier members are gone after the call, and ravi has no results, so Asha's row is
  // the only one left.
  await expect.poll(rows).toEqual(['Asha 01:40 14.5']);
  await button('By questions').click();
  await control('row', /Q004/).click();
  await control('dialog').getByRole('button', { name: 'User' }).click();
  await expect.poll(() => rows(control('dialog'))).toEqual(['Asha 00:20 2/2']);
  app.pressBack();
  await untilPopupIsGone();
  app.pressBack();
  await app.expectRoute('reports/reports-list');
  // Opens the report afresh from the list, which must hand on the new members and not those it was
  // opened with.
  await button(QUIZ).click();
  await expect.poll(rows).toEqual(['Asha 01:40 14.5']);
});

test('a list says that it is empty only when it has been read', async () => {
  const { app } = await openReports();
  const read = new Subject<void>();
  // Made before the spy is set, so it is the real answer for no users. `delayWhen` then holds it
  // back until `read` emits.
  const summary = app.sdk.summarizerService.getSummary({ uids: [] });
  vi.spyOn(app.sdk.summarizerService, 'getSummary').mockReturnValueOnce(summary.pipe(delayWhen(() => read)));
  await button(/^ravi/).click();
  await see(control('dialog', 'Loading'));
  // A `Subject` doesn't replay: if `read` emitted before the page had subscribed, the answer would
  // never arrive and the loader would stay.
  await expect.poll(() => read.observed).toBe(true);
  await seeNo('No results yet');
  read.next();
  await see('No results yet');
  await seeNo(control('dialog', 'Loading'));
});

test('a double tap on the download saves one file', async () => {
  const { app } = await openReports();
  // The file is handed over by a click on a link. The stub keeps the browser from really saving it
  // and counts how often it would have.
  const handOver = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  await openListOf(app, 'Asha');
  await button(QUIZ).click();
  await see('Q001');
  await button('Download').dblClick();
  await expect.poll(() => app.toasts).toEqual([expect.stringMatching(/^The report is in your downloads/)]);
  expect(handOver).toHaveBeenCalledOnce();
});

test("a group's report that can't be read or exported says so, and can be tried again", async () => {
  const { app } = await openReports();
  const handOver = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  // Has to be set before the report opens, because opening it makes the first read.
  failOnce(app, 'getReportsByUser');
  await openRivers(app);
  await app.expectToast(FAILED);
  expect(card()).toEqual(['Average score--', 'Average time--/--']);
  await expect.element(button('Download')).toBeDisabled();

  // Going to the other tab and back reads the members again, and this time the read succeeds.
  await button('By questions').click();
  await button('By users').click();
  await see(button('Bilal'));
  failOnce(app, 'getLearnerAssessmentDetails');
  await button('Download').click();
  // The first toast is from the failed read, the second from the failed export, which must not
  // hand over a file either.
  await expect.poll(() => app.toasts).toEqual([FAILED, FAILED]);
  expect(handOver).not.toHaveBeenCalled();

  await button('Download').click();
  // The name ends in the content's id and the time of the export in milliseconds, as
  // `ReportsService.download` builds it.
  await expect.poll(() => app.toasts[2]).toMatch(/^The report is in your downloads: .+_leaf-quiz_\d+\.csv$/);
  expect(handOver).toHaveBeenCalledOnce();
  await app.expectTelemetry({ subtype: 'download-report-clicked', pageId: 'group-assesment-details' });
});

test('no heading of the table is cut where its word is long and the letters are large', async () => {
  const { app } = await openReports();
  await openRivers(app);
  document.documentElement.style.fontSize = '130%';
  // The document is shared with the tests that follow, so the larger letters must not stay.
  onTestFinished(() => void (document.documentElement.style.fontSize = ''));
  await firstValueFrom(app.inject(TranslateService).use('ta'));
  for (const view of [/பயனர்/, /கேள்வி/]) {
    await button(view).first().click();
    const headings = () => page.getByRole('columnheader').elements();
    await expect.poll(() => headings().length).toBe(3);
    // An element whose content is wider than its own box is cut or overflows, so any such element
    // inside a heading marks it.
    const cut = headings().filter((heading) =>
      [...heading.querySelectorAll('*')].some(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth),
    );
    expect(cut.map((heading) => heading.textContent)).toEqual([]);
  }
});

test('a group whose members are read late does not open over another page', async () => {
  const { app } = await openReports();
  await button('Groups').click();
  await see(button(/^Rivers/));
  const read = new Subject<never[]>();
  const { profileService } = app.sdk;
  // Bound before the spy replaces the method; looked up later, it would be the mock, which would
  // call itself without end.
  const getAllProfiles = profileService.getAllProfiles.bind(profileService);
  // Only the question for a group's members is held back. Other reads of profiles go through, so
  // the remaining screens work as usual.
  vi.spyOn(profileService, 'getAllProfiles').mockImplementation((asked) =>
    asked?.groupId ? read : getAllProfiles(asked),
  );
  await button(/^Rivers/).click();
  await app.openPage(RouterLinks.SETTINGS);
  await app.expectRoute(RouterLinks.SETTINGS);
  await see(control('dialog', 'Loading'));
  read.next([]);
  await expect.poll(() => document.querySelector('ion-loading')).toBeNull();
  // The loader is gone by now, but a navigation could still be under way. Checking the route
  // sooner might miss a report that opens late.
  await app.navigation.settled();
  await app.expectRoute(RouterLinks.SETTINGS);
});

test.each(['reports/reports-list', 'reports/user-report', 'reports/group-report'] as const)(
  '%s without a state gives way to the list of users',
  async (route) => {
    const app = await openScreen(route);
    await app.expectRoute(RouterLinks.REPORTS);
    await see(button(/^Guest1/));
  },
);
