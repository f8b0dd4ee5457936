/*
 * Drives the form for a group's name, board and class through the real screens, once for a new
 * group and once for an edit. Most steps go by what the user sees, while the outcome is checked in
 * the stored groups, the route and the telemetry. Failures are arranged in the SDK services,
 * either as a single failing call or as a Subject whose answer the test holds back. The latter
 * shows that answers which come too late change nothing.
 */
import { RouterLinks } from '@src/app/constants';
import { LoaderService } from '@src/services/loader.service';
import { ToastService } from '@src/services/toast.service';
import { button, choose, control, heading, openSelect, pick, see, select, type TestApp } from '@src/testing';
import { firstValueFrom, Subject } from 'rxjs';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { failOnce, fromMenu, membersOf, openGroup, openUsers, row, storedGroups, tick, WENT_WRONG } from '../testing';

const BOARD = 'Vasantpur State Board';
const OTHER_BOARD = 'Suryagarh State Board';
/**
 * A function, so that the field is looked up at the time of use, on whichever screen is open then.
 */
const name = () => control('textbox', /^Group name/);

describe('a new group', () => {
  // Goes to the form by the user's own way, through the Groups tab, so the page starts without a
  // stored group.
  async function begin(): Promise<TestApp> {
    const { app } = await openUsers();
    await button('Groups').click();
    await button('Create new group').click();
    await app.expectRoute('user-and-groups/create-group');
    return app;
  }

  // Creating takes two steps, the group and then its members. The second one fails at first, and
  // the retry must not leave two groups behind.
  test('is stored once with its class and members, also when the first try fails halfway', async () => {
    const app = await begin();
    // A name of blanks counts as no name.
    for (const empty of ['', '  ']) {
      await name().fill(empty);
      await expect.element(button('Next')).toBeDisabled();
    }
    await name().fill('Ants');
    await openSelect('Syllabus');
    await see(heading('Syllabus'));
    await pick(BOARD);
    await choose('Class', 'Class 7');
    await app.expectAccessible();
    await button('Next').click();
    await app.expectRoute('user-and-groups/group-members');
    await button('Select all').click();
    // Everybody is ticked by now, so these clicks take ticks away. Asha and ravi remain, which are
    // the "2 Users" looked for below.
    for (const other of ['Guest1', 'Bilal', 'मीरा', 'زویا', 'கவின்']) await tick(other).click();
    await app.expectAccessible();

    failOnce(app.sdk.groupService, 'addProfilesToGroup');
    await button('Create group').click();
    await app.expectToast(WENT_WRONG);
    await button('Create group').click();
    await app.expectRoute(RouterLinks.USER_AND_GROUPS);
    await see(button('Ants Class 7 2 Users'));
    const ants = (await storedGroups(app)).filter(({ name }) => name === 'Ants');
    // Matching against an array of one also checks the length, so a second "Ants" from the retry
    // would fail here.
    expect(ants).toMatchObject([{ syllabus: ['vasantpur-board'], grade: ['class7'] }]);
    expect(await membersOf(app, ants[0].gid)).toEqual(['Asha', 'ravi']);
    await app.expectTelemetry(
      { eid: 'IMPRESSION', pageId: 'create-group-syllabusclass' },
      { subtype: 'create-group-initated', pageId: 'create-group' },
      { eid: 'IMPRESSION', pageId: 'create-group-userselection' },
      { subtype: 'create-group-success' },
    );
  });

  // A failed load of classes undoes the choice of the board. That is why the same board can be
  // picked again and counts as a new choice.
  test('waits for a board whose classes can be had, which can be the same one again', async () => {
    const app = await begin();
    await name().fill('Ants');
    failOnce(app.sdk.frameworkUtilService, 'getFrameworkCategoryTerms');
    await choose('Syllabus', OTHER_BOARD);
    await app.expectToast('Nothing was found. Please try again later.');
    // The button stays usable after the failure; the tap is answered with a toast and the route
    // doesn't change.
    await button('Next').click();
    await app.expectToast('You need the internet for this');
    await choose('Syllabus', OTHER_BOARD);
    await expect.element(select('Class')).toBeEnabled();
    await button('Next').click();
    // No class was picked, and the empty grade is accepted: a class is optional.
    await app.expectRoute('user-and-groups/group-members', { group: { name: 'Ants', grade: [] } });
  });
});

test('boards that fail after the screen was left say nothing on the next one', async () => {
  const { app } = await openUsers();
  // Emits nothing until told to, which keeps the request for the boards open while the user
  // leaves.
  const late = new Subject<never[]>();
  const boards = vi.spyOn(app.sdk.frameworkUtilService, 'getActiveChannelSuggestedFrameworkList');
  // Registered at once, so that the spy is also taken away when a later check fails.
  onTestFinished(() => boards.mockRestore());
  boards.mockReturnValueOnce(late);
  await app.openPage('user-and-groups/create-group');
  await see(control('dialog', /^Loading/));
  await app.goBack();
  // The page has to be gone before the answer comes, or the test would show nothing about late
  // answers.
  await expect.poll(() => document.querySelector('app-create-group')).toBeNull();
  // Watched from here on, so that earlier toasts don't count.
  const toast = vi.spyOn(app.inject(ToastService), 'showToast');
  late.next([]);
  // A step on the next screen gives the late answer time to do its work before the toasts are
  // checked.
  await button('Groups').click();
  expect(toast).not.toHaveBeenCalled();
});

describe('an edit', () => {
  // Two classes, which the form shows as one option: the code "class6,class99" with the name
  // "Class 6, Class 99".
  const studies = { grade: ['class6', 'class99'], gradeValue: { class6: 'Class 6', class99: 'Class 99' } };

  // The group gets its two classes before the app is used. What prepare sets up comes after the
  // group is opened and before the form is, so it meets the form's own first requests.
  async function begin(prepare?: (app: TestApp) => void): Promise<TestApp> {
    const { app } = await openUsers({
      arrange: async ({ groupService }, { groups }) => {
        const all = await firstValueFrom(groupService.getAllGroups());
        const rivers = all.find(({ gid }) => gid === groups.Rivers)!;
        await firstValueFrom(groupService.updateGroup({ ...rivers, ...studies }));
      },
    });
    await openGroup(app, 'Rivers');
    prepare?.(app);
    await fromMenu('Edit group');
    await app.expectRoute(RouterLinks.CREATE_GROUP);
    return app;
  }

  // Finds the group by its new name in the storage, so the result is undefined if the edit wasn't
  // stored.
  async function saveAs(app: TestApp, newName: string) {
    await name().fill(newName);
    await button('Save').click();
    await app.expectRoute('user-and-groups/group-details');
    await see(heading(newName));
    return (await storedGroups(app)).find(({ name }) => name === newName);
  }

  // The first row arranges nothing: the ordinary list has no class99. In all three cases the
  // stored classes must survive a save that changes just the name.
  test.each<[string, ((app: TestApp) => void)?]>([
    ['lacks one of them'],
    ['fails', ({ sdk }) => failOnce(sdk.frameworkUtilService, 'getFrameworkCategoryTerms')],
    ["can't be asked for offline", (app) => app.setOnline(false)],
  ])('keeps the stored classes and their names when the list %s', async (_, prepare) => {
    const app = await begin(prepare);
    await see(button(/^Class.*Class 6, Class 99/));
    await see(button(new RegExp(BOARD)));
    expect(await saveAs(app, 'Lakes')).toMatchObject({ syllabus: ['vasantpur-board'], ...studies });
  });

  test("a late list of the stored board doesn't replace that of the chosen one", async () => {
    const late = new Subject<never[]>();
    const app = await begin((opened) => {
      // The user taps before the loader comes, however slow this machine is.
      vi.spyOn(opened.inject(LoaderService), 'withLoader').mockImplementation((work) => work);
      // Holds back the first request, the one for the stored board. Later calls reach the real
      // method, so the chosen board gets its classes.
      const terms = vi.spyOn(opened.sdk.frameworkUtilService, 'getFrameworkCategoryTerms').mockReturnValueOnce(late);
      onTestFinished(() => terms.mockRestore());
    });
    await choose('Syllabus', OTHER_BOARD);
    await expect.element(select('Class')).toBeEnabled();
    // Makes sure that the first request is still being listened to; otherwise the late answer
    // would reach nobody and the test would pass for nothing.
    expect(late.observed).toBe(true);
    // If this empty answer counted, the classes of the chosen board could be lost and "Class 7"
    // couldn't be picked.
    late.next([]);
    await choose('Class', 'Class 7');
    expect(await saveAs(app, 'Lakes')).toMatchObject({ syllabus: ['suryagarh-board'], grade: ['class7'] });
  });

  // After the failure the form stays open, and going back shows the stored name and not the one
  // typed.
  test('that fails leaves the group as it was', async () => {
    const app = await begin();
    await name().fill('Lakes');
    failOnce(app.sdk.groupService, 'updateGroup');
    await button('Save').click();
    await app.expectToast(WENT_WRONG);
    app.pressBack();
    await app.expectRoute('user-and-groups/group-details', { groupInfo: { name: 'Rivers' } });
    await see(row('Bilal'));
    await see(heading('Rivers'));
  });
});
