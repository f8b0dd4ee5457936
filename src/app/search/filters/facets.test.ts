/*
 * Checks `facetsToShow`, which decides what facets appear and in which order, and
 * `withAnsweredFacets`, which merges the ticks of a request with the values of an answer. The
 * request built by `criteria` asks for board, gradeLevel and subject, so `topic` stands for a
 * facet that nobody has asked for.
 */
import { type ContentSearchCriteria, type ContentSearchFilter, SearchType } from '@sdk';
import { expect, it } from 'vitest';
import { facetsToShow, withAnsweredFacets } from './facets';

const facet = (name: string, ...names: string[]): ContentSearchFilter => ({
  name,
  values: names.map((each) => ({ name: each })),
});
const criteria = (...facetFilters: ContentSearchFilter[]): ContentSearchCriteria => ({
  searchType: SearchType.FILTER,
  facets: ['board', 'gradeLevel', 'subject'],
  facetFilters,
});

it.each([
  ['in the order of the request', [facet('subject', 'a'), facet('board', 'a')], ['board', 'subject']],
  ['only those with values', [facet('board'), facet('subject', 'a')], ['subject']],
  ['not one that nobody has asked for', [facet('topic', 'a'), facet('board', 'a')], ['board']],
  ['such a one when there is no other', [facet('topic', 'a'), facet('board')], ['topic']],
])('shows facets: %s', (_, answered, shown) => {
  expect(facetsToShow(criteria(...answered)).map(({ name }) => name)).toEqual(shown);
});

/**
 * The index 0 of "kg" and the missing one of "nursery" both count as the highest place, so the two
 * follow "class 10" in the order given here. "other" has index 1 and would come first if its name
 * didn't send it to the end.
 */
const CLASSES = [
  { name: 'other', index: 1 },
  { name: 'kg', index: 0 },
  { name: 'class 10', index: 10 },
  { name: 'nursery' },
  { name: 'class 2', index: 2 },
];

it.each([
  [{ name: 'gradeLevel', values: CLASSES }, ['class 2', 'class 10', 'kg', 'nursery', 'other']],
  [facet('board', 'OTHER', 'State board', 'central board'), ['central board', 'State board', 'OTHER']],
])('sorts the values of $name', (answered, names) => {
  // The copy would reveal a sort done in place on the caller's values.
  const before = structuredClone(answered);
  expect(facetsToShow(criteria(answered))[0].values.map(({ name }) => name)).toEqual(names);
  expect(answered).toEqual(before);
});

it('keeps the ticks that an answer no longer names, and drops the other values that it lacks', () => {
  const [hindi, urdu] = ['hindi', 'urdu'].map((name) => ({ name, apply: true }));
  // "tamil" goes, being neither ticked nor answered. "urdu" stays for its tick alone, and "hindi",
  // both ticked and answered, must appear once.
  const asked = criteria({ name: 'medium', values: [{ name: 'tamil' }, hindi, urdu] }, facet('board', 'a', 'b'));
  expect(withAnsweredFacets(asked, [{ name: 'medium', values: [hindi] }, facet('board', 'b')]).facetFilters).toEqual([
    { name: 'medium', values: [hindi, urdu] },
    facet('board', 'b'),
  ]);
  // Without an answer the ticked values are all that is left.
  expect(withAnsweredFacets(asked).facetFilters?.[0].values).toEqual([hindi, urdu]);
});
