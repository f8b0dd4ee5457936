/*
 * Checks which pills each layout draws and selects, what a tap reports, and how long its selection
 * lasts. `row` binds all inputs to one record, so a test can change one of them while the widget
 * stays drawn, and sends both outputs to the same `told`.
 */
import { expect, it } from 'vitest';
import { draw } from '../testing';

interface Given {
  layout: string;
  list?: string[];
  tocList?: { text: string; value: string }[];
  selected?: number[];
}

/**
 * At 100 pixels without wrapping, the pills overflow their container, so there is something to
 * scroll.
 */
const row = (given: Given) =>
  draw(
    `<qv-library-filters style="width: 100px; white-space: nowrap" [layout]="given().layout" [list]="given().list" [tocList]="given().tocList"
       [selectedItems]="given().selected" (selectedFilter)="tell($event)" (selectedMimeType)="tell($event)" />`,
    given,
  );
const list = ['all', 'video', 'audio'];
const tocList = [
  { text: 'Films', value: 'video' },
  { text: 'Everything', value: 'all' },
];

// Each case gives the inputs, the texts of the pills and the texts of those selected. The round
// layout ignores `tocList`, and position 7 lies outside its list.
it.each<[Given, string[], string[]]>([
  [{ layout: 'square', list: ['Hindi'] }, ['Hindi medium'], []],
  [{ layout: 'round', list, tocList, selected: [0, 2, 7] }, list, ['all', 'audio']],
  [{ layout: 'round', list }, list, []],
  [{ layout: 'round-with-icon', list }, list, ['all']],
  [{ layout: 'round-with-icon', list, selected: [] }, list, []],
  [{ layout: 'round-with-icon', list, tocList }, ['Films', 'Everything'], ['Everything']],
  [{ layout: 'other', list }, [], []],
])('draws and selects pills: %j', async (given, pills, selected) => {
  const { texts } = await row(given);
  expect([texts('.pill'), texts('.active[aria-pressed=true]')]).toEqual([pills, selected]);
});

it('marks the tapped pill alone until an input changes, and scrolls to it', async () => {
  const { tap, texts, told, change, all } = await row({ layout: 'round', list, selected: [0, 1] });
  await tap('#class2');
  // A second tap does not deselect the pill; it reports the same record again.
  await tap('#class2');
  const report = { event: expect.any(Event), data: { text: 'audio', selected: true, index: 2 } };
  expect(told).toStrictEqual([report, report]);
  expect(texts('.active')).toEqual(['audio']);
  // Polled because smooth scrolling takes some time.
  await expect.poll(() => all('.qv-slider-pills-container')[0].scrollLeft).toBeGreaterThan(0);

  // Without a list the old pills stay, and with them the tapped one. Binding the list again builds
  // new pills, so positions 0 and 1 apply once more.
  await change({ list: undefined });
  expect([texts('.pill'), texts('.active')]).toEqual([list, ['audio']]);
  await change({ list });
  expect(texts('.active')).toEqual(['all', 'video']);
});

it('reports the MIME types of a content type, and an empty record where there are none', async () => {
  const { tap, told } = await row({ layout: 'round-with-icon', list });
  await tap('#mimeType1');
  // 'audio' is no known content type, hence the empty record.
  await tap('#mimeType2');
  const value = ['video/mp4', 'video/x-youtube', 'video/webm'];
  expect(told).toEqual([
    { event: expect.any(Event), data: { value, text: 'video', selected: true, type: 'video', index: 1 } },
    {},
  ]);
});
