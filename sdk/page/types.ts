import type { Observable } from 'rxjs';
import type { ContentData } from '../content/types';
import type { CachedItemRequestSourceFrom } from '../store/types';

export enum PageName {
  RESOURCE = 'Resource',
  COURSE = 'Course',
  ANONYMOUS_COURSE = 'AnonymousCourse',
  ZORV_CODE = 'ZORV Code Consumption',
}

/** Sent to the server whole, with any further member. */
export interface PageAssembleCriteria {
  name: PageName | string;
  source?: string;
  mode?: string;
  /** `zorvcodes` holds the scanned code of a `ZORV_CODE` page. */
  filters?: Record<string, unknown>;
  /** Settings by the id of their section. */
  sections?: Record<string, unknown>;
  organisationId?: string;
  /** Default: the cache first. */
  from?: CachedItemRequestSourceFrom;
  [field: string]: unknown;
}

export interface PageSection {
  /** Texts by language code, or a JSON text of them. */
  display: unknown;
  count: number;
  index: number;
  sectionDataType: string;
  resmsgId: string;
  /** The section's own search, as JSON text. */
  searchQuery: string;
  name: string;
  id: string;
  apiId: string;
  group: number;
  contents?: ContentData[];
  /** Of a `ZORV_CODE` page: the collections that hold its contents; `childNodes` names those contents alone. */
  collections?: ContentData[];
}

export interface PageAssemble {
  name: string;
  id: string;
  sections: PageSection[];
  /** The section for the user's own organisation on a course page. */
  ssoSectionId?: string;
}

/** Puts together pages of sections of contents. */
export interface PageAssembleService {
  /** A page of a scanned code lists the contents of the device too, and fails with "NO_DATA" when there are none at all. */
  getPageAssemble(criteria: PageAssembleCriteria): Observable<PageAssemble>;
  /** Makes the course page that of another channel. */
  setPageAssembleChannel(request: { channelId: string }): void;
  /** The criteria of a course page with that channel and its page, for a caller who asks another server for it. */
  withPageAssembleChannel(criteria: PageAssembleCriteria): Observable<PageAssembleCriteria>;
}
