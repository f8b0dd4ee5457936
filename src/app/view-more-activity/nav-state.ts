import type { StoredSearchRequest } from '@sdk';
import type { ViewMore } from '@src/app/constants';

export interface ViewMoreNavState {
  /** Which list it is. */
  pageName: (typeof ViewMore)[keyof typeof ViewMore];
  /** The name of a section of courses; the other lists have their own titles. */
  headerTitle: string;
  /** Whose courses are listed. */
  userId?: string;
  /** The search of a section. */
  requestParams?: StoredSearchRequest;
  /** Whose recently viewed contents are listed. */
  uid?: string;
  audience?: string[];
}
