/*
 * Checks the table of contents, the filter by type and the player's buttons by what is drawn and
 * what is reported. The trees come from two helpers, `content` for leaves and `unit` for
 * collections, and the identifier doubles as the name, so expected texts and identifiers read
 * alike. `told` keeps the events in order, which lets a test bind a reported record again as the
 * active content, as a caller would.
 */
import { describe, expect, it } from 'vitest';
import { MimeTypeMasterData } from '../pipes/mime-type-master-data';
import { MimeTypePipe } from '../pipes/mime-type.pipe';
import { draw } from '../testing';
import type { PlayerActionButton, TocNode } from '../types';

const [VIDEO, PDF] = ['video/mp4', 'application/pdf'];
const content = (identifier: string, mimeType = VIDEO): TocNode => ({ identifier, name: identifier, mimeType });
/**
 * Leaving out `children` is not the same as passing an empty list: the first is a unit whose
 * contents are not known, the second one that is known to hold nothing. `mimeTypesCount` is JSON
 * text, not an object.
 */
const unit = (identifier: string, children?: TocNode[], mimeTypesCount?: string): TocNode => ({
  ...content(identifier, MimeTypeMasterData.COLLECTION),
  children,
  mimeTypesCount,
});

describe('the table of contents', () => {
  const contents = (tree: TocNode, filter = ['all']) =>
    draw(
      `<qv-toc-item [tocData]="given().tree" [activeMimeTypeFilter]="given().filter" [activeContent]="given().active"
         (tocCardClick)="tell($event)" (noContent)="tell($event)" />`,
      { tree, filter, active: undefined as TocNode | undefined },
    );
  // `C` lies in two units on purpose. Only the parent put before it, as in `U1_C` and `U3_C`,
  // tells the two apart.
  const book = () =>
    unit('R', [unit('U1', [content('C')]), unit('U2', [unit('U3', [content('C')])]), content('D', PDF)]);

  it('announces its first content, and reports taps on the others with their ancestors', async () => {
    const tree = book();
    const { told, tap, change, all } = await contents(tree);
    // The first card announces itself from a timeout, so the test must wait for it; otherwise the
    // taps below could come before it and shift the indexes.
    await expect.poll(() => told).toHaveLength(1);
    expect(told[0].event).toEqual({});
    expect(all('qv-accordion-header').map((header) => header.ariaExpanded)).toEqual(['true', 'false']);

    // Card 0 is active already and stays silent, so these three taps add two reports. The mark
    // does not move by itself: only after the third record is bound as active is card 2 silent and
    // card 0 reported again.
    for (const index of [0, 1, 2]) await tap('qv-toc-card button', index);
    await change({ active: told[2].data });
    for (const index of [2, 0]) await tap('qv-toc-card button', index);
    expect(told.map(({ data, rollup }) => [data.qvUniqueIdentifier, ...rollup].join(' '))).toEqual([
      'U1_C R U1',
      'U3_C R U2 U3',
      'R_D R',
      'U1_C R U1',
    ]);
    // The card sends a copy, so a caller that changes the record does not change the tree.
    expect(told[2].data).not.toBe(tree.children![2]);
  });

  it.each([
    ['an empty unit', [unit('U', [])], [{ message: 'No Content Available' }]],
    ['no chapters', [], [{ message: 'No Content Available' }]],
    ['chapters that are not known', undefined, []],
  ])('says whether there is nothing to play: %s', async (_, children, notices) => {
    expect((await contents(unit('R', children))).told).toEqual(notices);
  });

  // Where a unit carries readable counts, they decide and its children are not asked: the third
  // unit holds a video but counts only a PDF, so it is hidden. Counts that cannot be parsed are
  // passed over, and the children decide.
  it.each([
    ['all', [unit('U', [unit('V', [])]), content('D', PDF)], ['D']],
    [VIDEO, [unit('U', [content('C'), content('E', PDF)]), content('D', PDF)], ['U', 'C']],
    [VIDEO, [unit('U', [content('C')], `{"${PDF}":1}`), content('E')], ['E']],
    [VIDEO, [unit('U', [content('C')], 'broken')], ['U', 'C']],
    [PDF, [content('C'), content('E')], ['No content available']],
  ])('shows what passes the filter %s (%#)', async (type, children, shown) => {
    const { texts } = await contents(unit('R', children), [type]);
    expect(texts('.title, qv-toc-card, p')).toEqual(shown);
  });

  it('picks anew for another tree, unless the filter changes with it', async () => {
    const { change, texts } = await contents(book());
    await change({ tree: unit('S', [content('A'), content('B')]) });
    expect(texts('[aria-current]')).toEqual(['A']);
    // The filter changes together with the tree, so no new pick is made. `A` keeps the mark
    // although `B` now comes first, since the mark is matched by identifier and not by object or
    // position.
    await change({ tree: unit('S', [content('B'), content('A')]), filter: [VIDEO] });
    expect(texts('[aria-current]')).toEqual(['A']);
  });
});

// Under `all`, a single content passes whatever its type, but a unit with known children needs one
// of an accepted type. That is why the same audio passes alone and fails inside a unit. A unit
// without a list passes `all` and fails a definite type.
it.each([
  [content('A', 'audio/mp3'), 'all', true],
  [unit('U', [content('A', 'audio/mp3')]), 'all', false],
  [unit('U', [content('Y', 'video/x-youtube')]), 'all', true],
  [unit('U', []), 'all', false],
  [unit('U'), 'all', true],
  [unit('U'), VIDEO, false],
  [content('D', PDF), PDF, true],
  [content('D', PDF), VIDEO, false],
  [unit('U', [unit('V', [content('C')])]), VIDEO, true],
])('hasMimeType looks into a node (%#)', (node, type, answer) => {
  expect(new MimeTypePipe().transform(node, [type])).toBe(answer);
});

it("completes the caller's player actions, shows fullscreen last, and reports the caller's own records", async () => {
  const fullscreen: PlayerActionButton = { name: 'fullscreen', label: 'Large' };
  // Both fullscreen records must leave the list, and the later one wins, so `Large` is shown and
  // `Overruled` is not.
  const buttons: PlayerActionButton[] = [
    { name: 'fullscreen', label: 'Overruled' },
    fullscreen,
    { name: 'rate', label: 'Rate', iconPath: '' },
    { name: 'print', label: 'Print', iconPath: 'data:,own', disabled: true },
  ];
  const { texts, tap, told } = await draw(
    '<qv-player-actions [actionButtons]="given()" (buttonClick)="tell($event.data)" />',
    buttons,
  );
  expect(texts('button')).toEqual(['Rate', 'Print', 'Large']);
  // Reads the caller's own array after the drawing: two records are left, and the missing icon has
  // been written into the first.
  expect(buttons.map(({ iconPath }) => iconPath)).toEqual(['assets/orvanta/images/sprite.svg#rate', 'data:,own']);
  // Button 1 is disabled and reports nothing, so the single report comes from fullscreen.
  await tap('button', 1);
  await tap('button', 2);
  expect(told).toHaveLength(1);
  expect(told[0]).toBe(fullscreen);
});
