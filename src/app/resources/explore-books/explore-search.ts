import { readFacets } from '@sdk/content/read-record';
import { AudienceFilter, ContentType, ExploreConstants, MimeType, Search } from '@src/app/constants';
import { INTERACTION, type MimeTypePill, VIDEOS } from '@src/app/components/kind-pills/kind-pills.component';
import type { CardContent } from '@src/app/components/text-book-card/text-book-card.component';
import type { MiddlewarePayload } from '@src/services/cvutil.service';
import { AppConfig } from '@src/config/app-config';

/** What the user narrows the search by. */
export interface ExploreSearchForm {
  grade?: readonly string[];
  subject: readonly string[];
  board: readonly string[];
  medium?: readonly string[];
  mimeType: readonly string[];
}

/** Of a search for all that there is. */
export const EVERYTHING: ExploreSearchForm = { subject: [], board: [], mimeType: [] };

/** A content as the partner's search answers it. */
export interface ExploreHit extends CardContent {
  identifier: string;
  contentId?: string;
  mimeType: string;
}

/** Both lists are read before they are used. */
export interface ExploreAnswer {
  content?: unknown;
  facets?: unknown;
}

type Named = { name: string };
/** The names by which a search can be narrowed. */
export interface SortChoices {
  boardList: Named[];
  mediumList: Named[];
  gradeList?: Named[];
}

/** In the order of their names, where "Class 10" comes after "Class 2": the server begins with the most frequent. */
export function choicesIn({ facets }: ExploreAnswer): SortChoices | undefined {
  const found = readFacets<Named>(facets);
  if (!found.length) return undefined;
  const { compare } = new Intl.Collator('en', { numeric: true });
  const valuesOf = (facet: string) =>
    found.find(({ name }) => name === facet)?.values.toSorted((a, b) => compare(a.name, b.name)) ?? [];
  return { boardList: valuesOf('board'), mediumList: valuesOf('medium'), gradeList: valuesOf('gradeLevel') };
}

/** The kinds of content to choose from; the first one stands for all. */
export const MIME_TYPES: readonly MimeTypePill[] = [
  { name: 'ALL', value: [] },
  { name: 'COLLECTION', value: [MimeType.COLLECTION], icon: 'book' },
  VIDEOS,
  { name: 'DOCS', value: ['application/pdf', 'application/epub'], icon: 'doc' },
  INTERACTION,
];

/** Who is searching, and from where. */
interface Searcher {
  audience: readonly string[];
  languageCode: string;
  /** The organisations whose content the user may see; all of them when there are none. */
  createdFor?: readonly string[];
}

export type ExploreSearchCriteria = ReturnType<typeof searchCriteria>;

export function searchCriteria(form: ExploreSearchForm, query: string, { createdFor, ...searcher }: Searcher) {
  const contentTypes = ContentType.FOR_LIBRARY_TAB;
  return {
    ...form,
    query,
    searchType: 'search',
    contentTypes,
    facets: Search.FACETS,
    ...searcher,
    mode: 'soft',
    fields: ExploreConstants.REQUIRED_FIELDS,
    filters: { contentType: contentTypes, ...(createdFor?.length && { createdFor }), mimeType: form.mimeType },
  };
}

export const searchRequest = (criteria: ExploreSearchCriteria): MiddlewarePayload => ({
  url: AppConfig.environment + AppConfig.apiConstants.searchContent,
  method: 'POST',
  body: { request: criteria },
});

/** The audience for which content has to be made to be found by a user. */
export function audienceOf(isLoggedIn: boolean, guestType?: string): readonly string[] {
  if (isLoggedIn) return AudienceFilter.LOGGED_IN_USER;
  if (guestType === 'student') return AudienceFilter.GUEST_STUDENT;
  return guestType === 'teacher' || guestType === 'other' ? AudienceFilter.GUEST_TEACHER : [];
}
