/*
 * Opens one unit of a book in a modal, the way a course does, and taps its assessment. The tests
 * check when the tap is left to the course page, and when a question comes before the details
 * page.
 */
import { RouterLinks } from '@src/app/constants';
import type { InputsOf } from '@src/services/popover.service';
import { button, openScreen, see, seeNo } from '@src/testing';
import { fromServerTree } from '@src/util/content-tree';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';
import { CollectionChildComponent } from './collection-child.component';

const EXAM = 'Test Yourself: A Year of Water';
/**
 * Only 'drip' counts as done: the enrolled case below expects a single row that ends in "Done".
 */
const contentStatusData = {
  contentList: [
    { contentId: 'drip', status: 2 },
    { contentId: 'water-states', status: 1 },
  ],
};

/** A unit as a course shows it. */
async function show(inputs: InputsOf<CollectionChildComponent>) {
  const app = await openScreen(RouterLinks.TABS);
  const book = await firstValueFrom(app.sdk.contentService.getContentHeirarchy({ contentId: 'water7' }));
  const childData = fromServerTree(book).children!.find(({ identifier }) => identifier === 'water7-3');
  // The test's own inputs come last, so they can replace the defaults.
  await app.popups.showModal(CollectionChildComponent, {
    childData,
    fromCourseToc: true,
    contentStatusData,
    ...inputs,
  });
  return app;
}

// The stored progress is the same in both cases, but without enrolment it isn't shown, hence 0.
test.each([
  { isEnrolled: false, isBatchNotStarted: false, done: 0 },
  { isEnrolled: true, isBatchNotStarted: true, done: 1 },
])('leaves a tap to the course while it is closed: %o', async ({ done, ...standing }) => {
  const app = await show(standing);
  const taps = app.listen('courseToc:content-clicked');
  await button(EXAM).click();
  expect(taps).toEqual([standing]);
  expect(button(/Done$/).elements()).toHaveLength(done);
  // Still a single route, so no page was opened.
  expect(app.routes).toHaveLength(1);
});

test('asks before an assessment of a batch that has ended', async () => {
  const app = await show({ isEnrolled: true, batch: { status: 2 } });
  await button(EXAM).click();
  await see('This course has ended.');
  await button('Skip').click();
  await seeNo('This course has ended.');
  expect(app.routes).toHaveLength(1);
  // The second tap also shows that a skipped question leaves the row usable.
  await button(EXAM).click();
  await button('Start').click();
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, { content: { identifier: 'water-exam' } });
});
