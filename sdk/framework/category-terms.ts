/*
 * Works out which terms of a category a user can choose after the choice made in an earlier
 * category. The terms are found through the associations of the selected ones, then cleared of
 * duplicates and nameless entries, sorted, and finally "Others" is moved. It doesn't check which
 * category an association belongs to, so associations should already be limited to the category
 * asked for, as `FrameworkMapper` does for the next one.
 */
import {
  type CategoryTerm,
  type Framework,
  type FrameworkCategory,
  FrameworkCategoryCode,
  type GetFrameworkCategoryTermsRequest,
} from './types';

type TermsRequest = Pick<
  GetFrameworkCategoryTermsRequest,
  'currentCategoryCode' | 'prevCategoryCode' | 'selectedTermsCodes'
>;

/** The terms to choose from in one category, in the order in which they are shown. */
export function selectCategoryTerms(framework: Framework, request: TermsRequest): CategoryTerm[] {
  // This makes a new array, so the sorting and swapping below leave the framework's own list
  // alone. Nameless terms must go before `localeCompare` is called on them.
  const terms = withoutDuplicates(findTerms(framework, request)).filter(({ name }) => name);
  if (request.currentCategoryCode === FrameworkCategoryCode.GRADE_LEVEL) sortByIndex(terms);
  else terms.sort((a, b) => a.name.localeCompare(b.name));
  return swapOthersToEnd(terms);
}

function findTerms(framework: Framework, request: TermsRequest): CategoryTerm[] {
  const { currentCategoryCode, prevCategoryCode, selectedTermsCodes } = request;
  const allTerms = () => findCategory(framework, currentCategoryCode).terms ?? [];
  if (!prevCategoryCode) return allTerms();

  // Only a missing selection is an error; an empty one passes and yields no terms.
  if (!selectedTermsCodes) throw new Error(`Nothing was selected in the category ${prevCategoryCode}`);
  const associations = (findCategory(framework, prevCategoryCode).terms ?? [])
    .filter((term) => selectedTermsCodes.includes(term.code))
    .map((term) => term.associations ?? []);
  // A term without associations goes with everything.
  if (associations.some((list) => list.length === 0)) return allTerms();

  const known = (framework.categories ?? []).flatMap((category) => category.terms ?? []);
  // Terms of a category that wasn't asked for are missing here.
  return associations.flat().flatMap(({ identifier }) => known.find((term) => term.identifier === identifier) ?? []);
}

function findCategory(framework: Framework, code: string): FrameworkCategory {
  const category = framework.categories?.find((candidate) => candidate.code === code);
  if (!category) throw new Error(`The framework ${framework.identifier} has no category ${code}`);
  return category;
}

function withoutDuplicates(terms: CategoryTerm[]): CategoryTerm[] {
  const textOf = (term: CategoryTerm) =>
    JSON.stringify(Object.entries(term).map(([key, value]) => [key, String(value)]));
  // Terms are equal when their members match as text. The `Map` keeps the place of the first and
  // the object of the last.
  return [...new Map(terms.map((term) => [textOf(term), term])).values()];
}

function sortByIndex(terms: CategoryTerm[]): void {
  // Indexes 3, none, 1 and 2 give 4 here, which puts the term without an index at the end. An
  // index of 0 counts as none. The 0 in `Math.max` covers an empty list.
  const last = Math.max(0, ...terms.map((term) => term.index || 0)) + 1;
  terms.sort((a, b) => (a.index || last) - (b.index || last));
}

/** Trades places with the last term: the apps have always shown the list so. */
function swapOthersToEnd(terms: CategoryTerm[]): CategoryTerm[] {
  const others = terms.findIndex((term) => term.name === 'Others');
  if (others >= 0) [terms[others], terms[terms.length - 1]] = [terms[terms.length - 1], terms[others]];
  return terms;
}
