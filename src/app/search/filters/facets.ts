import type { ContentSearchCriteria, ContentSearchFilter, FilterValue } from '@sdk';

export const tickedIn = ({ values }: ContentSearchFilter): FilterValue[] => values.filter(({ apply }) => apply);

export const isAnyApplied = (criteria?: ContentSearchCriteria): boolean =>
  !!criteria?.facetFilters?.some((facet) => tickedIn(facet).length);

/** The facets that have values, in the order in which they were asked for, and each with its values sorted. */
export function facetsToShow({ facets = [], facetFilters = [] }: ContentSearchCriteria): ContentSearchFilter[] {
  const offered = facetFilters.filter(({ values }) => values.length);
  const asked = facets.flatMap((code) => offered.find(({ name }) => name === code) ?? []);
  return (asked.length ? asked : offered).map((facet) => ({ ...facet, values: sorted(facet) }));
}

/** An answer only counts the values of its hits. A ticked value without hits stays on offer, or it could not be unticked. */
export function withAnsweredFacets(
  asked: ContentSearchCriteria,
  answered: ContentSearchFilter[] = [],
): ContentSearchCriteria {
  const facets = new Map(answered.map(({ name, values }) => [name, values]));
  for (const facet of asked.facetFilters ?? []) {
    const ticked = tickedIn(facet);
    const others = facets.get(facet.name)?.filter(({ name }) => ticked.every((value) => value.name !== name));
    facets.set(facet.name, [...ticked, ...(others ?? [])]);
  }
  return { ...asked, facetFilters: [...facets].map(([name, values]) => ({ name, values })) };
}

/** Classes go by their index, or "Class 10" would come before "Class 2". "Other" is always last. */
function sorted({ name, values }: ContentSearchFilter): FilterValue[] {
  const place = ({ index }: FilterValue) => index || Number.MAX_SAFE_INTEGER;
  const isOther = (value: FilterValue) => Number(value.name.toLowerCase() === 'other');
  return values.toSorted(
    (a, b) => isOther(a) - isOther(b) || (name === 'gradeLevel' ? place(a) - place(b) : a.name.localeCompare(b.name)),
  );
}
