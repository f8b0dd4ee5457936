import { inject, Injectable, type Signal, signal, type WritableSignal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { type CategoryTerm, FrameworkCategoryCode, FrameworkCategoryCodesGroup } from '@sdk';
import { FRAMEWORK_UTIL_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { CommonUtilService } from '@src/services/common-util.service';
import { FormAndFrameworkUtilService, type FormField } from '@src/services/form-and-framework-util.service';
import { firstValueFrom } from 'rxjs';

/** The chosen values by the code of their facet. */
export type FilterMap = Record<string, string[]>;

export interface FilterOption {
  /** What the platform knows it by, in every language. */
  value: string;
  label: string;
  /** Of a group of topics. */
  children?: FilterOption[];
}

export interface PageFilterFacet {
  code: string;
  name: string;
  /** A second label. */
  orgName?: string;
  options: Signal<readonly FilterOption[]>;
  /** In the order of choosing. Absent until something is chosen. */
  selected: WritableSignal<string[] | undefined>;
}

interface Named {
  name?: string;
  translations?: string;
}

const CONTENT_TYPE = 'contentType';

/** Fills the facets of a filter form with what there is to choose from. */
@Injectable({ providedIn: 'root' })
export class FacetReader {
  private readonly frameworks = inject(FRAMEWORK_UTIL_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly commonUtil = inject(CommonUtilService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly translate = inject(TranslateService);

  /** Never fails: a facet whose options can't be read is left out. */
  async read(fields: readonly FormField[], applied: FilterMap, isForCourses: boolean): Promise<PageFilterFacet[]> {
    const facets: PageFilterFacet[] = [];
    let framework: Promise<Source> | undefined;
    for (const field of fields) {
      const { code } = field;
      const orgName = field['orgName'] as string | undefined;
      const add = (options: PageFilterFacet['options']) => {
        const selected = signal(applied[code]?.length ? applied[code] : undefined);
        facets.push({ code, name: this.labelOf(field), orgName, options, selected });
      };
      if (code === CONTENT_TYPE) add(signal(this.configured(field)));
      else if (isForCourses && !field['frameworkCategory']) add(this.organisations());
      else {
        framework ??= this.frameworkFor(isForCourses);
        const terms = await this.terms(code, framework);
        const options = terms.length ? terms : this.configured(field);
        if (options.length) add(signal(options));
      }
    }
    return facets;
  }

  private async frameworkFor(isForCourses: boolean): Promise<Source> {
    const { COURSE_FRAMEWORK_CATEGORIES, DEFAULT_FRAMEWORK_CATEGORIES } = FrameworkCategoryCodesGroup;
    return isForCourses
      ? { frameworkId: await this.forms.getCourseFrameworkId(), requiredCategories: COURSE_FRAMEWORK_CATEGORIES }
      : {
          frameworkId: this.appGlobal.getCurrentUser()?.syllabus?.[0],
          requiredCategories: DEFAULT_FRAMEWORK_CATEGORIES,
        };
  }

  private async terms(currentCategoryCode: string, framework: Promise<Source>): Promise<FilterOption[]> {
    try {
      // Untranslated, since contents are tagged with these names.
      const request = { ...(await framework), currentCategoryCode, language: '', keepsActiveFramework: true };
      const terms = await firstValueFrom(this.frameworks.getFrameworkCategoryTerms(request));
      const options = terms.map((term) => this.optionOf(term));
      const isTranslated = options.some(({ value, label }) => value !== label);
      if (!isTranslated || currentCategoryCode === FrameworkCategoryCode.GRADE_LEVEL) return options;
      return options.sort((a, b) => a.label.localeCompare(b.label, this.translate.getCurrentLang() ?? undefined));
    } catch (error) {
      console.error(`The terms of ${currentCategoryCode} were not read`, error);
      return [];
    }
  }

  private optionOf(term: Pick<CategoryTerm, 'name' | 'translations' | 'children'>): FilterOption {
    const children = term.children?.map((child) => this.optionOf(child));
    return { value: term.name, label: this.labelOf(term), children };
  }

  /** They come when they come: the other facets don't wait for them. */
  private organisations(): Signal<FilterOption[]> {
    const options = signal<FilterOption[]>([]);
    void this.forms.getRootOrganizations().then((organisations = []) => {
      options.set(organisations.map(({ hashTagId = '', orgName = '' }) => ({ value: hashTagId, label: orgName })));
    });
    return options;
  }

  /** What the form itself lists: names, or records with a code. */
  private configured({ values }: FormField): FilterOption[] {
    return ((values ?? []) as (string | FormField)[]).map((each) =>
      typeof each === 'string' ? { value: each, label: each } : { value: each.code, label: this.labelOf(each) },
    );
  }

  private labelOf({ name = '', translations = '' }: Named): string {
    return this.commonUtil.getTranslatedValue(translations, name);
  }
}

interface Source {
  frameworkId?: string;
  requiredCategories: string[];
}

/** A facet that had a choice, and has none any more, is there with an empty list. */
export function filterMapOf(facets: readonly PageFilterFacet[]): FilterMap {
  const entries = facets.flatMap(({ code, options, selected }) => {
    const chosen = selected();
    if (!chosen) return [];
    const inFormOrder = () => options().flatMap(({ value }) => (chosen.includes(value) ? value : []));
    return [[code, code === CONTENT_TYPE ? inFormOrder() : chosen] as const];
  });
  return Object.fromEntries(entries);
}
