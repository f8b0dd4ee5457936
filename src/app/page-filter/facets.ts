import { inject, Injectable, type Signal, signal, type WritableSignal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { type CategoryTerm, type Framework, FrameworkCategoryCode } from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { FRAMEWORK_SERVICE, FRAMEWORK_UTIL_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { FormAndFrameworkUtilService, type FormField } from '@src/services/form-and-framework-util.service';
import { TextService } from '@src/services/text.service';
import { readFramework, readTerms } from '@src/util/framework-categories';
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

/** What a filter sheet lists. */
export interface FacetList {
  facets: readonly PageFilterFacet[];
  /** Facets may be missing that another attempt would bring. */
  isFrameworkUnread: boolean;
}

const CONTENT_TYPE = 'contentType';

/** Fills the facets of a filter form with what there is to choose from. */
@Injectable({ providedIn: 'root' })
export class FacetReader {
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly frameworkUtil = inject(FRAMEWORK_UTIL_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly texts = inject(TextService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly translate = inject(TranslateService);

  /** Never fails: a facet whose options can't be read is left out. */
  async read(fields: readonly FormField[], applied: FilterMap, isForCourses: boolean): Promise<FacetList> {
    const isOfFramework = (field: FormField) =>
      field.code !== CONTENT_TYPE && (!isForCourses || !!field['frameworkCategory']);
    const asksFramework = fields.some(isOfFramework);
    const framework = asksFramework ? await this.readFramework(isForCourses) : undefined;
    const optionsOf = async (field: FormField): Promise<PageFilterFacet['options']> => {
      if (field.code === CONTENT_TYPE) return signal(this.configured(field));
      if (!isOfFramework(field)) return this.organisations();
      const terms = framework ? await this.terms(field.code, framework.identifier) : [];
      return signal(terms.length ? terms : this.configured(field));
    };

    const facets: PageFilterFacet[] = [];
    for (const field of fields) {
      const options = await optionsOf(field);
      if (isOfFramework(field) && !options().length) continue;
      const { code } = field;
      const orgName = field['orgName'] as string | undefined;
      const selected = signal(applied[code]?.length ? applied[code] : undefined);
      facets.push({ code, name: this.labelOf(field), orgName, options, selected });
    }
    return { facets, isFrameworkUnread: asksFramework && !framework };
  }

  /** Nothing when it can't be read. It is tried once: on a dead line, each of its categories would be waited for. */
  private async readFramework(isForCourses: boolean): Promise<Framework | undefined> {
    try {
      const frameworkId = await (isForCourses ? this.forms.getCourseFrameworkId() : this.frameworkOfUser());
      return await readFramework(this.frameworks, { frameworkId });
    } catch (error) {
      logFailure('The framework of a filter was not read', error);
      return undefined;
    }
  }

  private async frameworkOfUser(): Promise<string | undefined> {
    const [own] = this.appGlobal.getCurrentUser()?.syllabus ?? [];
    return own || (await firstValueFrom(this.frameworkUtil.getActiveChannel())).defaultFramework;
  }

  private async terms(currentCategoryCode: string, frameworkId: string): Promise<FilterOption[]> {
    try {
      // Untranslated, since contents are tagged with these names.
      const request = { frameworkId, currentCategoryCode, language: '', keepsActiveFramework: true };
      const terms = await readTerms(this.frameworkUtil, request);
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
    return this.texts.getTranslatedValue(translations, name);
  }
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
