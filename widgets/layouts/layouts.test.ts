/*
 * Draws the three layouts through one set of bindings, so that the same records and limits can be
 * compared across them. The tables check how many cards and buttons appear and what their taps
 * report; the single tests cover offline dimming, hover actions, samples, placeholders and long
 * stacks. `given()` feeds a layout its inputs, `change` alters them while it is drawn, and `told`
 * collects what its outputs emit.
 */
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { draw } from '../testing';

/**
 * Book 1 alone is on the device, which the offline test relies on.
 */
const listOf = (length: number) =>
  Array.from({ length }, (_, index) => ({ name: `Book ${index}`, isAvailableLocally: index === 1 }));
const BOUND = '[contentList]="given().list" [maxCardCount]="given().limit"';

// Where the layouts differ: with a limit of 0 the stack drops its button, since it compares the
// list with the cards shown, but the course row keeps it, since it compares with the limit itself.
// NaN is falsy and so counts as no limit.
it.each([
  ['qv-library-cards-stack', 3, 3, 3, false],
  ['qv-library-cards-stack', 4, 3, 3, true],
  ['qv-library-cards-stack', 4, 0, 4, false],
  ['qv-library-cards-stack', 4, NaN, 4, false],
  ['qv-library-cards-grid', 4, 3, 3, true],
  ['qv-course-cards-hlist', 3, 3, 3, false],
  ['qv-course-cards-hlist', 4, 3, 3, true],
  ['qv-course-cards-hlist', 4, 0, 4, true],
  ['qv-course-cards-hlist', 4, null, 4, false],
  ['qv-course-cards-hlist', 0, 3, 0, false],
])(
  '%s with %i records and a limit of %s shows %i cards; a button: %s',
  async (layout, length, limit, cards, hasButton) => {
    const { all } = await draw(`<${layout} ${BOUND} />`, { list: listOf(length), limit });
    // The boolean becomes a count, so a row marked true expects exactly one button.
    expect([all('.qv--card').length, all('button').length]).toEqual([cards, Number(hasButton)]);
  },
);

const event = expect.any(Event);
const list = listOf(4);

// The button of the stack reports the bare event. The others add the whole list of four, although
// the limit lets only three cards show.
it.each([
  ['qv-library-cards-stack', { data: list[2], index: 2 }, event],
  ['qv-library-cards-grid', { event, data: list[2] }, { event, data: list }],
  ['qv-course-cards-hlist', { event, data: list[2] }, { event, data: list }],
  ['qv-course-cards-hlist type="my_course_card_grid"', { event, data: list[2] }, { event, data: list }],
])('%s reports a card and its button', async (layout, card, button) => {
  const { tap, told } = await draw(`<${layout} ${BOUND} (cardClick)="tell($event)" (viewMoreClick)="tell($event)" />`, {
    list,
    limit: 3,
  });
  await tap('.qv--card', 2);
  await tap('button');
  expect(told).toEqual([card, button]);
});

it('dims only those cards of an offline stack that are not on the device', async () => {
  const { texts } = await draw(`<qv-library-cards-stack [isOffline]="true" ${BOUND} />`, { list, limit: 3 });
  // Book 1 is on the device and Book 3 lies beyond the limit, which leaves 0 and 2.
  expect(texts('.offline')).toEqual(['Book 0', 'Book 2']);
});

it('gives the cards of a grid its hover actions, and passes them on', async () => {
  const { tap, told } = await draw(
    `<qv-library-cards-grid type="infinite_card_grid_with_hover" ${BOUND} [hoverData]="[{ label: 'Save' }]"
       (cardClick)="tell('card')" (hoverActionClick)="tell($event)" />`,
    { list, limit: 3 },
  );
  await tap('qv-card-hover button', 1);
  // The card's own output would have added 'card': a tap on an action must not count as a tap on
  // the card too.
  expect(told).toEqual([{ event, hover: { label: 'Save' }, content: list[1] }]);
});

it.each([
  [undefined, 'qv-course-card'],
  ['my_course_card_grid', 'qv-my-course-card'],
  ['my_course_recently_viewed_card_grid', '.qv--card--recently-viewed'],
])('a row of the type %s has samples at its start only, and placeholders that take no taps', async (type, card) => {
  const { all, change, tap, told } = await draw(
    `<qv-course-cards-hlist [type]="given().type" ${BOUND} [isLoading]="given().isLoading" (cardClick)="tell(1)" />`,
    { type, list: undefined as object[] | undefined, limit: 10, isLoading: false },
  );
  // The limit of 10 leaves room for all nine samples.
  expect(all(card)).toHaveLength(9);
  await change({ list });
  expect(all(card)).toHaveLength(4);
  // Taking the list away later empties the row; the samples do not come back.
  await change({ list: undefined });
  expect(all(card)).toHaveLength(0);
  await change({ isLoading: true, limit: 3 });
  expect(all(card)).toHaveLength(3);
  await tap(card);
  expect(told).toEqual([]);
});

it('lets the keys reach the far end of a long stack, and reports the place in the whole list', async () => {
  // With groups of 20 this makes ten full groups and a last one of five, which starts at index
  // 200.
  const list = Array.from({ length: 205 }, (_, index) => ({ name: `Book ${index}` }));
  const { all, texts, told } = await draw(
    '<qv-library-cards-stack [contentList]="given().list" [maxCardCount]="0" (cardClick)="tell($event)" />',
    { list },
  );
  expect(texts('h4')).toEqual(list.map(({ name }) => name));

  // Card 199 ends the tenth group, so Tab has to cross into the eleventh, which the browser may
  // have skipped drawing. The reported index must be 200, not 0, the card's place within its
  // group.
  all('[role=button]')[199].focus();
  await userEvent.keyboard('{Tab}{Enter}');
  expect(told).toMatchObject([{ data: list[200], index: 200 }]);
});
