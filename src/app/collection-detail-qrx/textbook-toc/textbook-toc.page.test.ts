/*
 * Runs the contents page inside the app, opened above the tabs with a tree from the SDK. The tests
 * look at what is marked and scrolled to, and at what `TextbookTocService` holds once the page has
 * been left.
 */
import { RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, seeNo } from '@src/testing';
import { allNodes, fromServerTree } from '@src/util/content-tree';
import { firstValueFrom } from 'rxjs';
import { expect, test } from 'vitest';
import { TextbookTocService } from '../textbook-toc-service';

async function openContents(parentId: string, currentUnit?: string) {
  const app = await openScreen(RouterLinks.TABS);
  const tree = await firstValueFrom(app.sdk.contentService.getContentHeirarchy({ contentId: parentId }));
  const { children: childrenData = [] } = fromServerTree(tree);
  // Holds just the current unit, so index "0" points to it. Without a current unit the list is
  // empty and the title undefined, and nothing is marked.
  const latestParentNodes = allNodes(childrenData).filter(({ identifier }) => identifier === currentUnit);
  const selection = app.inject(TextbookTocService);
  // A leftover choice, so that the tests expecting an empty one prove that entering the page
  // clears it.
  selection.setTextbookIds({ contentId: 'an older choice' });
  await app.openPage(
    'collection-detail-qrx/textbook-toc',
    { childrenData, parentId, stckyUnitTitle: currentUnit, stckyindex: '0', latestParentNodes },
    { inMemory: ['childrenData', 'latestParentNodes'] },
  );
  return { app, chosen: selection.textbookIds };
}

test('marks the current unit, not its namesake, and lists no lesson below the top level', async () => {
  const { app } = await openContents('water7', 'water7-2-1');
  await see(button('Welcome to a Year of Water'));
  // Two units are called "Exercises". Only the second has the identifier that was passed, which
  // shows that the mark goes by identifier and not by title.
  await expect.element(button('Exercises').nth(1)).toHaveAttribute('aria-current', 'true');
  await expect.element(button('Exercises').first()).not.toHaveAttribute('aria-current');
  await seeNo('Make a Rain Gauge');
  await app.expectAccessible();
});

test('brings a current unit far down into view, and leaves no choice behind when it is left', async () => {
  const { app, chosen } = await openContents('tables60', 'tables60-50');
  await expect.element(button('The Table of 50')).toBeInViewport();
  app.pressBack();
  await app.expectRoute(RouterLinks.TABS);
  expect(chosen()).toEqual({});
});

test.each([
  ['Measuring the Rain', 'water7-2', 'unit-clicked'],
  ['Look Further', 'water7-2-1-1', 'sub-unit-clicked'],
])('hands the choice of "%s" to the screen below', async (name, identifier, subtype) => {
  const { app, chosen } = await openContents('water7');
  await button(name).click();
  await app.expectRoute(RouterLinks.TABS);
  // Both rows expect the same root: for "Look Further" the identifier is water7-2-1-1, but the
  // top-level unit around it is water7-2. The book page needs both, one to open and one to scroll
  // to.
  expect(chosen()).toMatchObject({ rootUnitId: 'water7-2', contentId: identifier, unit: { identifier } });
  await app.expectTelemetry({ subtype, pageId: 'textbook-toc', values: { unitClicked: identifier } });
});

test("tells the authors' message for a unit that is still to come", async () => {
  const { app, chosen } = await openContents('water7');
  // Matched by its beginning, as the name of the button may go on after the title.
  await button(/^Rivers and the Sea/).click();
  await see(control('dialog').getByText('This chapter comes after the monsoon holidays.'));
  await app.expectTelemetry({ eid: 'IMPRESSION', subtype: 'coming-soon-popup' });
  expect(chosen()).toEqual({});
});
