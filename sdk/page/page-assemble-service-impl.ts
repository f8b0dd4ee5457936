/*
 * Sends each request for a page to one of three handlers by its name, and keeps the channel whose
 * course page is wanted. That channel is written to the preferences here and read back by the
 * course handler, so it affects course pages asked for later.
 */
import { defer, type Observable } from 'rxjs';
import { PageAssemblerKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { CachedItemRequestSourceFrom } from '../store/types';
import type { CoursePageHandler } from './course-page-handler';
import type { DefaultPageHandler } from './default-page-handler';
import { type PageAssemble, type PageAssembleCriteria, type PageAssembleService, PageName } from './types';
import type { ZorvPageHandler } from './zorv-page-handler';

export class PageAssembleServiceImpl implements PageAssembleService {
  constructor(
    private readonly pages: DefaultPageHandler,
    private readonly coursePages: CoursePageHandler,
    private readonly zorvPages: ZorvPageHandler,
    private readonly preferences: SharedPreferences,
  ) {}

  getPageAssemble(criteria: PageAssembleCriteria): Observable<PageAssemble> {
    // The server is told the source too, as it gets the criteria whole.
    const from = criteria.from ?? CachedItemRequestSourceFrom.CACHE;
    // `from` follows the spread, so an undefined one in the criteria is overwritten too. No
    // handler is chosen or called before subscription.
    return defer(() => this.handlerOf(criteria).handle({ ...criteria, from }));
  }

  setPageAssembleChannel({ channelId }: { channelId: string }): void {
    // The caller gets no word of the outcome; a failure is logged.
    this.preferences.putString(PageAssemblerKeys.KEY_ORGANISATION_ID, channelId).subscribe({
      error: (error) => console.error('The channel of the course page was not kept', error),
    });
  }

  withPageAssembleChannel(criteria: PageAssembleCriteria): Observable<PageAssembleCriteria> {
    return defer(() => this.coursePages.withChannel(criteria));
  }

  /**
   * 'AnonymousCourse' has no handler of its own: it goes to the default one, like any other name.
   */
  private handlerOf({ name }: PageAssembleCriteria) {
    if (name === PageName.COURSE) return this.coursePages;
    return name === PageName.ZORV_CODE ? this.zorvPages : this.pages;
  }
}
