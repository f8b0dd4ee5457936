/*
 * Checks which terms a category offers after an earlier choice and in what order, and how the
 * mapper prepares a framework beforehand. Small builders make the frameworks: a term's code and
 * identifier are derived from its name, so associations can be written as plain names.
 * Expectations mostly compare names, because order and selection are what matter.
 */
import { describe, expect, it, test } from 'vitest';
import { selectCategoryTerms } from './category-terms';
import { FrameworkMapper } from './framework-mapper';
import type { CategoryTerm, Framework } from './types';

/**
 * `term('North')` has the code "north", used for selecting, and the identifier "id-North", used by
 * associations. `more` comes last and can override either.
 */
const term = (name: string, more: Partial<CategoryTerm> = {}): CategoryTerm => ({
  identifier: `id-${name}`,
  code: name.toLowerCase(),
  name,
  ...more,
});
const goesWith = (category: string, ...names: string[]) => ({
  associations: names.map((name) => ({ identifier: `id-${name}`, category })),
});
const framework = (...categories: [code: string, terms?: CategoryTerm[]][]): Framework => ({
  identifier: 'state',
  name: 'State',
  categories: categories.map(([code, terms]) => ({ code, name: code, terms })),
});
const names = (terms: CategoryTerm[]) => terms.map(({ name }) => name);

describe('the terms of a category', () => {
  // "Forgotten" is an association without a term, "Free" has no associations, "Nameless" has no
  // name to show, and "empty" has no list of terms. The media are unsorted on purpose.
  const school = framework(
    [
      'board',
      [
        term('North', goesWith('medium', 'Hindi', 'English')),
        term('South', goesWith('medium', 'Tamil', 'English', 'Forgotten')),
        term('Free'),
      ],
    ],
    [
      'medium',
      [term('Tamil'), term('Hindi'), { ...term('Nameless'), name: null as never }, term('English'), term('Urdu')],
    ],
    ['empty'],
  );

  // With both boards chosen, the associations lead to Hindi, English, Tamil and English again; the
  // second English is dropped and the rest sorted. An unknown board matches no term, which gives
  // an empty list and not an error.
  test.each<[string, string, string[] | undefined, string[]]>([
    ['all without a choice before', '', undefined, ['English', 'Hindi', 'Tamil', 'Urdu']],
    ['those of one choice', 'board', ['north'], ['English', 'Hindi']],
    ['those of two choices, each once', 'board', ['south', 'north'], ['English', 'Hindi', 'Tamil']],
    ['all when one choice goes with everything', 'board', ['north', 'free'], ['English', 'Hindi', 'Tamil', 'Urdu']],
    ['none for a choice that does not exist', 'board', ['west'], []],
    ['none after a category without terms', 'empty', ['north'], []],
  ])('are %s', (_, prevCategoryCode, selectedTermsCodes, expected) => {
    const request = { currentCategoryCode: 'medium', prevCategoryCode, selectedTermsCodes };
    expect(names(selectCategoryTerms(school, request))).toEqual(expected);
  });

  // In the second case the empty selection is accepted, so it is the lookup of the category "x"
  // that throws. The third has no selection at all, which is an error of its own.
  test.each([
    ['a category that the framework lacks', { currentCategoryCode: 'subject' }],
    [
      'a previous category that it lacks',
      { currentCategoryCode: 'medium', prevCategoryCode: 'x', selectedTermsCodes: [] },
    ],
    ['a previous category without a choice', { currentCategoryCode: 'medium', prevCategoryCode: 'board' }],
  ])('cannot be had for %s', (_, request) => expect(() => selectCategoryTerms(school, request)).toThrow());

  it('puts classes in the order of their index, those without one last', () => {
    // The highest index is 3, so "Other" sorts as 4. Its name isn't exactly "Others", so no places
    // are traded afterwards.
    const classes = [
      term('Class 3', { index: 3 }),
      term('Other'),
      term('Class 1', { index: 1 }),
      term('Class 2', { index: 2 }),
    ];
    const shown = selectCategoryTerms(framework(['gradeLevel', classes]), { currentCategoryCode: 'gradeLevel' });
    expect(names(shown)).toEqual(['Class 1', 'Class 2', 'Class 3', 'Other']);
  });

  it('lets "Others" and the last term trade places', () => {
    // Sorting gives Assamese, English, Others, Tamil, Urdu. "Others" then trades with Urdu, which
    // leaves Urdu before Tamil.
    const media = ['Urdu', 'Others', 'Assamese', 'Tamil', 'English'].map((name) => term(name));
    const shown = selectCategoryTerms(framework(['medium', media]), { currentCategoryCode: 'medium' });
    expect(names(shown)).toEqual(['Assamese', 'English', 'Urdu', 'Tamil', 'Others']);
  });
});

describe('FrameworkMapper', () => {
  it('keeps only the associations with the next category, and all of the last one', () => {
    // The same associations are put on a first and a last category, to show that only the position
    // decides what is kept.
    const both = {
      associations: [...goesWith('medium', 'Hindi').associations, ...goesWith('gradeLevel', 'One').associations],
    };
    const { categories } = FrameworkMapper.prepareFrameworkCategoryAssociations(
      framework(['board', [term('North', both), term('Free')]], ['medium'], ['gradeLevel', [term('One', both)]]),
    );
    // The category after "board" is "medium", so the association with "One" goes. "Free" had no
    // associations and gets no empty list either.
    expect(categories![0].terms).toEqual([term('North', goesWith('medium', 'Hindi')), term('Free')]);
    expect(categories![2].terms).toEqual([term('One', both)]);
  });

  it('translates what has a translation', () => {
    // "Bad" has translations that aren't valid JSON; it must keep its name and not make the whole
    // framework fail.
    const source = framework([
      'board',
      [term('North', { translations: '{"hi":"उत्तर"}' }), term('Bad', { translations: '{' })],
    ]);
    source.translations = '{"hi":"राज्य","ur":""}';
    const inHindi = FrameworkMapper.prepareFrameworkTranslations(source, 'hi');
    expect([inHindi.name, ...names(inHindi.categories![0].terms!)]).toEqual(['राज्य', 'उत्तर', 'Bad']);
    expect(FrameworkMapper.prepareFrameworkTranslations(source, 'ur').name).toBe('State');
  });
});
