/*
 * Loads the rows of courses for the tab and keeps them in signals, next to the loading state, the
 * reason for a failed or empty load and the user's filter. A load runs from
 * `getPopularAndLatestCourses` through `assemble`, which builds and sends the request, to `show`,
 * which fills the rows; what goes wrong ends in `report`. When loads overlap, only the newest may
 * change the rows. `searchOf` relies on what loading has left behind: the filter, the
 * organisations and the identifier of the SSO section.
 */
import { HttpErrorResponse } from '@angular/common/http';
import { computed, inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { type ContentData, type PageAssemble, PageName, type PageSection, type StoredSearchRequest } from '@sdk';
import { readPage } from '@sdk/page/read-page';
import { logFailure } from '@sdk/util/log-failure';
import { parseRecord } from '@sdk/util/parse-record';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { AppConfig } from '@src/config/app-config';
import { FRAMEWORK_SERVICE, PAGE_ASSEMBLE_SERVICE } from '@src/config/sdk-tokens';
import { CvutilService } from '@src/services/cvutil.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { updateFilterInSearchQuery } from '@src/util/filter-util';
import { newestOnly } from '@src/util/newest-only';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { subOrgIds } from '@src/util/sub-org-ids';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import type { FilterMap } from '../page-filter/facets';

/**
 * A row as the tab shows it: `name` is already the title in the user's language, and `contents` is
 * a list even where the platform has sent none.
 */
export interface CourseSection extends Pick<PageSection, 'id' | 'name' | 'searchQuery'> {
  contents: readonly ContentData[];
}

/** Why the last load has brought no course: the key of the text that says so. */
type Trouble = 'NO_CONTENTS_FOUND' | 'ERROR_NO_INTERNET_MESSAGE' | 'ERROR_FETCHING_DATA';

/** The rows of courses that the platform puts together for the tab, narrowed by the user's filter. */
@Injectable()
export class CourseSections {
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly pages = inject(PAGE_ASSEMBLE_SERVICE);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly partner = inject(CvutilService);
  private readonly translate = inject(TranslateService);
  private readonly telemetry = screenTelemetry(PageId.COURSES, Environment.HOME);
  private readonly isShown = whileShown();
  /**
   * Each call begins a new turn and answers a function that tells whether a later turn has begun.
   */
  private readonly nextLoad = newestOnly();

  readonly popularAndLatestCourses = signal<readonly CourseSection[]>([]);
  /**
   * True from the start, so that the time before the first load counts as loading and not as an
   * empty page.
   */
  readonly pageApiLoader = signal(true);
  readonly trouble = signal<Trouble | undefined>(undefined);
  readonly appliedFilter = signal<FilterMap | undefined>(undefined);
  /**
   * Empty lists don't count: `{ medium: [] }` is no filter, `{ medium: ['English'] }` is one.
   */
  readonly isFilterApplied = computed(() => Object.values(this.appliedFilter() ?? {}).some(({ length }) => length));

  private ssoSectionId?: string;
  /** The organisations whose courses the rows show. */
  private createdFor: string[] = [];

  /** Never fails: the user is told, and the rows stay as they are. */
  async getPopularAndLatestCourses(): Promise<void> {
    // Taken before the first wait, so that loads still under way are outdated from here on.
    const isOutdated = this.nextLoad();
    this.pageApiLoader.set(true);
    this.trouble.set(undefined);
    try {
      const page = await this.assemble();
      // The newer load takes care of the loader and the trouble, so an outdated one leaves without
      // touching them.
      if (isOutdated()) return;
      this.show(page);
    } catch (error) {
      if (isOutdated()) return;
      logFailure('The sections of courses were not read', error);
      // Angular gives status 0 when no answer has come at all. A 500 has a status, and so is told
      // as a failed fetch and not as a lost connection.
      const isLineDown = error instanceof HttpErrorResponse && !error.status;
      this.report(isLineDown ? 'ERROR_NO_INTERNET_MESSAGE' : 'ERROR_FETCHING_DATA');
    }
    this.pageApiLoader.set(false);
  }

  /** Without a filter, all courses are shown again. */
  applyFilter(filter?: FilterMap): Promise<void> {
    // Set before the load, because `assemble` reads the filter from the signal.
    this.appliedFilter.set(filter);
    return this.getPopularAndLatestCourses();
  }

  /** The search that finds the whole of a section. */
  searchOf({ id, searchQuery }: CourseSection): StoredSearchRequest {
    // The organisations go in together with the filter, so that the full list is narrowed in the
    // same way as the row.
    const applied = { ...this.appliedFilter(), createdFor: this.createdFor };
    const search = updateFilterInSearchQuery(searchQuery, applied, this.isFilterApplied());
    if (id !== this.ssoSectionId) return search;
    // Only the SSO section is limited to batches of the active channel. New objects are built, so
    // that `search` itself stays unchanged.
    const filters = { ...search.request.filters, 'batches.createdFor': [this.frameworks.activeChannelId] };
    return { ...search, request: { ...search.request, filters } };
  }

  private async assemble(): Promise<PageAssemble> {
    // Read for each request, as the partner names them some time after a sign-in.
    const createdFor = (this.createdFor = (await subOrgIds().catch(() => null)) ?? []);
    // With no organisation, `createdFor.length` is 0 and spreading it adds nothing, so the key is
    // left out. Later entries win over keys of the same name in the filter.
    const filters = {
      ...this.appliedFilter(),
      ...(createdFor.length && { createdFor }),
      compatibilityLevel: { min: 1, max: 4 },
    };
    const usual = { name: PageName.COURSE, filters };
    // A link may have given the tab to an organisation. While its page isn't known, the usual one will do.
    const request = await firstValueFrom(this.pages.withPageAssembleChannel(usual)).catch(() => usual);
    const page = await this.partner.apiMiddleWare<PageAssemble>({
      url: AppConfig.environment + AppConfig.apiConstants.pageAssemble,
      method: 'POST',
      body: { request },
    });
    return readPage(page);
  }

  private show({ sections, ssoSectionId }: PageAssemble): void {
    const rows = sections.map((section) => ({
      ...section,
      name: this.titleOf(section),
      contents: section.contents ?? [],
    }));
    this.popularAndLatestCourses.set(rows);
    // Kept for `searchOf`, which may be called long after the load.
    this.ssoSectionId = ssoSectionId;
    const networkAvailable = this.network.networkInfo().isNetworkAvailable ? 'Y' : 'N';
    const values = { pageSectionCount: rows.length, networkAvailable };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.EXTRA_INFO, { values });
    // `every` is also true for no rows at all, so a page without sections is told in the same way
    // as one whose sections are all empty.
    if (rows.every(({ contents }) => !contents.length)) this.report('NO_CONTENTS_FOUND');
  }

  private titleOf({ name, display }: PageSection): string {
    // `display` is JSON text with a title for each language. Where it can't be read, lacks the
    // language or has an empty title, the plain `name` is used.
    const titles = parseRecord<{ name?: Partial<Record<string, string>> }>(display)?.name;
    return titles?.[this.translate.getCurrentLang() ?? ''] || name;
  }

  private report(trouble: Trouble): void {
    this.trouble.set(trouble);
    // The signal is set in any case, for the page to show; the toast is held back when the user
    // has moved on to another screen.
    if (this.isShown()) this.toasts.showToast(trouble);
  }
}
