import { parseRecord } from '../util/parse-record';
import type { CategoryTerm, Framework, FrameworkCategory } from './types';

interface Translatable {
  name: string;
  translations?: string;
}

export const FrameworkMapper = {
  /** Brings the categories into the order in which the user chooses; the platform has them in any. */
  sortCategories(framework: Framework, codes: readonly string[]): Framework {
    const placeOf = ({ code }: FrameworkCategory) => (codes.includes(code) ? codes.indexOf(code) : codes.length);
    const categories = framework.categories?.toSorted((a, b) => placeOf(a) - placeOf(b));
    return { ...framework, ...(categories && { categories }) };
  },

  /** Leaves each term only its associations with the next category: those are what the next choice is narrowed by. */
  prepareFrameworkCategoryAssociations(framework: Framework): Framework {
    if (!framework.categories) return framework;
    const categories = framework.categories.map((category, i, all) =>
      i + 1 < all.length ? withAssociationsTo(all[i + 1].code, category) : category,
    );
    return { ...framework, categories };
  },

  /** Names everything in the given language, where there is a translation. */
  prepareFrameworkTranslations(framework: Framework, language: string): Framework {
    const categories = framework.categories?.map((category) => ({
      ...translate(category, language),
      ...(category.terms && { terms: category.terms.map((term) => translate(term, language)) }),
    }));
    return { ...translate(framework, language), ...(categories && { categories }) };
  },
};

function withAssociationsTo(nextCode: string, category: FrameworkCategory): FrameworkCategory {
  if (!category.terms) return category;
  const prune = (term: CategoryTerm): CategoryTerm =>
    term.associations
      ? { ...term, associations: term.associations.filter((association) => association.category === nextCode) }
      : term;
  return { ...category, terms: category.terms.map(prune) };
}

function translate<T extends Translatable>(item: T, language: string): T {
  const name = parseRecord<Record<string, string>>(item.translations)?.[language];
  return name ? { ...item, name } : item;
}
