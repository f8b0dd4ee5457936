import type { Observable } from 'rxjs';
import { SdkError } from '../errors';
import type { CachedItemRequestSourceFrom } from '../store/types';

export enum FrameworkCategoryCode {
  BOARD = 'board',
  MEDIUM = 'medium',
  GRADE_LEVEL = 'gradeLevel',
  SUBJECT = 'subject',
  TOPIC = 'topic',
  PURPOSE = 'purpose',
}

export class FrameworkCategoryCodesGroup {
  static readonly DEFAULT_FRAMEWORK_CATEGORIES = [
    FrameworkCategoryCode.BOARD,
    FrameworkCategoryCode.MEDIUM,
    FrameworkCategoryCode.GRADE_LEVEL,
    FrameworkCategoryCode.SUBJECT,
  ];
  static readonly COURSE_FRAMEWORK_CATEGORIES = [
    FrameworkCategoryCode.TOPIC,
    FrameworkCategoryCode.PURPOSE,
    FrameworkCategoryCode.MEDIUM,
    FrameworkCategoryCode.GRADE_LEVEL,
    FrameworkCategoryCode.SUBJECT,
  ];
}

/** A tenant of the platform. The server sends more fields than are named in these records. */
export interface Channel {
  identifier: string;
  name?: string;
  /** Sorted by name. */
  frameworks?: Framework[];
  /** The framework to use when the channel lists none. */
  defaultFramework?: string;
}

export interface Framework {
  identifier: string;
  name: string;
  code?: string;
  /** JSON text: the names by language code. */
  translations?: string;
  categories?: FrameworkCategory[];
  index?: number;
}

export interface FrameworkCategory {
  identifier?: string;
  code: string;
  name: string;
  translations?: string;
  terms?: CategoryTerm[];
}

export interface CategoryTerm {
  identifier: string;
  code: string;
  name: string;
  translations?: string;
  /** Display position. */
  index?: number;
  /** The terms of the next category that go with this one. */
  associations?: TermAssociation[];
  /** The narrower terms of a topic. Their names are never translated. */
  children?: Pick<CategoryTerm, 'name' | 'translations'>[];
}

export interface TermAssociation {
  identifier: string;
  category: string;
  code?: string;
  name?: string;
}

/** `from` is the cache where it isn't given, in every request here. */
export interface ChannelDetailsRequest {
  channelId: string;
  from?: CachedItemRequestSourceFrom;
}
export interface FrameworkDetailsRequest {
  /** Absent: the default channel's default framework. */
  frameworkId?: string;
  /** Ask for all that will be needed: the cache keeps what the first request brought. */
  requiredCategories: string[];
  from?: CachedItemRequestSourceFrom;
}
export interface GetSuggestedFrameworksRequest {
  language: string;
  requiredCategories: string[];
  from?: CachedItemRequestSourceFrom;
  ignoreActiveChannel?: boolean;
}
export interface GetFrameworkCategoryTermsRequest {
  currentCategoryCode: string;
  prevCategoryCode?: string;
  /** Codes chosen in the previous category. */
  selectedTermsCodes?: string[];
  language: string;
  requiredCategories: string[];
  frameworkId?: string;
  from?: CachedItemRequestSourceFrom;
  /** For a filter. Otherwise the framework becomes the active one, which later searches name. */
  keepsActiveFramework?: boolean;
}
export interface OrganizationSearchCriteria {
  filters: Record<string, unknown>;
  fields?: string[];
}
export interface Organization {
  identifier?: string;
  hashTagId?: string;
  orgName?: string;
  slug?: string;
  [field: string]: unknown;
}

export interface FrameworkService {
  /** The active channel's id as last set, without a look at the preferences. */
  readonly activeChannelId?: string;
  /** Makes the configured channel the active one on a first start. */
  preInit(): Promise<void>;
  /** Fails with `NoActiveChannelFoundError`. */
  getActiveChannelId(): Observable<string>;
  setActiveChannelId(channelId: string): Observable<undefined>;
  getDefaultChannelId(): Observable<string>;
  getDefaultChannelDetails(request?: Pick<ChannelDetailsRequest, 'from'>): Observable<Channel>;
  getChannelDetails(request: ChannelDetailsRequest): Observable<Channel>;
  getFrameworkDetails(request: FrameworkDetailsRequest): Observable<Framework>;
  searchOrganization(criteria: OrganizationSearchCriteria): Observable<{ content: Organization[]; count?: number }>;
}

export interface FrameworkUtilService {
  getActiveChannel(request?: Pick<ChannelDetailsRequest, 'from'>): Observable<Channel>;
  /**
   * The frameworks that the current user can choose from: a guest's are those of the default channel. Fails with
   * `NoFrameworkFoundError` when there are none.
   */
  getActiveChannelSuggestedFrameworkList(request: GetSuggestedFrameworksRequest): Observable<Framework[]>;
  /** One category's terms in display order, narrowed by what was chosen in the category before. */
  getFrameworkCategoryTerms(request: GetFrameworkCategoryTermsRequest): Observable<CategoryTerm[]>;
}

export class NoActiveChannelFoundError extends SdkError {
  constructor(message: string) {
    super(message, 'NO_ACTIVE_CHANNEL_FOUND_ERROR');
  }
}

export class NoFrameworkFoundError extends SdkError {
  constructor(message: string) {
    super(message, 'NO_FRAMEWORK_FOUND_ERROR');
  }
}
