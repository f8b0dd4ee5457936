/*
 * Takes two people through long journeys in the app, against a server that is started with the
 * bare option. The baseURL fixture is replaced so that each test gets a server of its own, which
 * lives as long as the test does and is closed after it. One journey goes from the first start to
 * a downloaded book and a filtered search, the other from signing in to the first finished lesson
 * of a course.
 */
import { startServer } from '../tools/server.mjs';
import { expect, test as base } from './fixtures';

const test = base.extend({
  baseURL: async ({}, use) => {
    // Port 0 asks the system for any free port, so tests that run side by side don't meet on one;
    // platform.url tells the pages where to go.
    const platform = await startServer({ port: 0, testControls: true, bare: true });
    await use(platform.url);
    await platform.close();
  },
});

test.describe('a platform that leaves out what it may leave out', () => {
  test('has a newcomer find, narrow and download what she needs', async ({ app }) => {
    const { search, filters, textbook, page } = app;
    await app.start();
    await app.languageScreen.choose();
    await app.roleScreen.choose();
    await app.permissionScreen.skip();
    await app.classScreen.choose('Vasantpur State Board', 'English', 'Class 7');
    await app.districtScreen.choose('Vasantpur', 'Amrapur');
    await app.districtScreen.submit();

    await app.library.hit('A Year of Water').first().click();
    await textbook.downloadAll();
    await textbook.downloaded();
    await expect(textbook.lesson('water-cycle').getByRole('img', { name: 'on this phone' })).toBeVisible();
    await page.goBack();

    await search.open();
    await search.search('water');
    await expect(search.status).toContainText('water');
    // Counted only once the status names the word, as the filtered number is measured against it.
    const all = await search.hits.count();
    await filters.open();
    await filters.tick('RESOURCE_TYPE', 'video');
    await filters.apply();
    await expect.poll(() => search.hits.count()).toBeLessThan(all);
    // Fewer hits than before could also be none.
    await expect(search.hits.first()).toBeVisible();
  });

  test('has a teacher without class, place and number sign in, complete her profile and join a course', async ({
    guest: app,
  }) => {
    const { course, courses, districtScreen, profile, signInCard } = app;
    await app.shell.openTab('Profile');
    await signInCard.signIn(await signInCard.newAccount('farida.khan'));
    await app.termsScreen.accept();
    await districtScreen.chooseState('Moti Islands');
    await districtScreen.button('NOT_NOW').click();
    await profile.open();
    await expect(profile.button('ADD_PHONE')).toBeVisible();
    await profile.edit('PROFILE_DETAILS_TITLE');
    await profile.choose('BOARD', 'Vasantpur State Board');
    await profile.choose('MEDIUM', 'English');
    await profile.choose('CLASS', 'Class 7');
    await profile.button('SAVE').click();
    await expect(profile.block('PROFILE_DETAILS_TITLE')).toContainText('Class 7');

    await courses.openTab();
    await courses.card('New courses', 'Teaching about Water').click();
    await course.join();
    await expect(course.percent(0)).toBeVisible();
    await course.play('Read', 'well-depth');
    await course.readSheet();
    // One of the course's three lessons is done: a third, shown as 33.
    await expect(course.percent(33)).toBeVisible();
    await course.back();
    await expect(courses.myCourse('Teaching about Water')).toBeVisible();
  });
});
