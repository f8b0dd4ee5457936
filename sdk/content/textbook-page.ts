import type { CachedItemStore } from '../store/types';
import { ArrayUtil } from '../util/array-util';
import { groupBy } from '../util/group-by';
import { digest } from '../util/hash';
import { logFailure } from '../util/log-failure';
import type { ContentList } from './content-list';
import { ContentMapper } from './content-mapper';
import type { ContentSearch } from './content-search';
import type { ContentData } from './records';
import type {
  ContentsGroupedByPageSection,
  ContentSearchCriteria,
  ContentSearchResult,
  ContentSortCriteria,
} from './search-types';
import { SortOrder } from './values';

const CACHE_KEY = 'group_by_page';

/** The textbooks of a board, medium and grade by subject, those on the device first. */
export class TextbookPage {
  constructor(
    private readonly contents: ContentList,
    private readonly search: ContentSearch,
    private readonly cachedItems: CachedItemStore,
  ) {}

  async load(criteria: ContentSearchCriteria): Promise<ContentsGroupedByPageSection> {
    const [local, online] = await Promise.all([this.readLocalTextbooks(criteria), this.readServerTextbooks(criteria)]);
    const known = new Set(local.map(({ identifier }) => identifier));
    const textbooks = [...local, ...(online ?? []).filter(({ identifier }) => !known.has(identifier))];
    // The last criterion orders first, as each one sorts what the ones before it have sorted.
    if (local.length) criteria.sortCriteria?.forEach((criterion) => sortBy(textbooks, criterion));

    const bySubject = textbooks.flatMap((textbook) => subjectsOf(textbook).map((subject) => ({ subject, textbook })));
    const sections = [...groupBy(bySubject, ({ subject }) => subject)].map(([subject, members]) => ({
      contents: members.map(({ textbook }) => textbook),
      name: subject.charAt(0).toUpperCase() + subject.slice(1),
      display: { name: { en: subject } },
    }));
    if (criteria.sortCriteria?.length) sortBy(sections, criteria.sortCriteria[0]);
    return { name: 'Resource', sections, ...(!online && { isIncomplete: true }) };
  }

  private async readLocalTextbooks({ board, medium, grade }: ContentSearchCriteria): Promise<ContentData[]> {
    const contents = await this.contents.getContents({ contentTypes: ['TextBook'], board, medium, grade });
    return contents.map(ContentMapper.toListEntry);
  }

  private async readServerTextbooks(criteria: ContentSearchCriteria): Promise<ContentData[] | undefined> {
    try {
      const result = await this.cachedItems.getCached<ContentSearchResult>({
        id: getIdForDb(criteria),
        itemKey: CACHE_KEY,
        fromServer: () => this.search.searchContent(criteria),
        isEmpty: ({ contentDataList }) => !contentDataList?.length,
      });
      return result.contentDataList ?? [];
    } catch (error) {
      logFailure('Only the textbooks on this device are listed', error, 'warn');
      return undefined;
    }
  }
}

/** Tells the cached lists apart. The channel is there for a user who has chosen no board. */
function getIdForDb(criteria: ContentSearchCriteria): string {
  const { framework = '', board = '', medium = '', grade = '', channel } = criteria;
  return digest(JSON.stringify({ framework, board, medium, grade, channel }));
}

/** Metadata comes from anybody's packages, and may hold anything. */
const asText = (value: unknown) => (value && typeof value !== 'object' ? String(value) : '');

/** A book without one stands under "". */
function subjectsOf({ subject }: ContentData): string[] {
  const subjects = [subject].flat().map((each) => asText(each).toLowerCase().trim());
  return subjects.length ? ArrayUtil.deDupe(subjects) : [''];
}

/** Sorts in place. Without the attribute an element counts as one with an empty text. */
function sortBy<T extends object>(list: T[], { sortAttribute, sortOrder }: ContentSortCriteria): void {
  const textOf = (element: T) => [(element as Record<string, unknown>)[sortAttribute]].flat().map(asText).join();
  const direction = sortOrder === SortOrder.ASC ? 1 : -1;
  list.sort((a, b) => direction * textOf(a).localeCompare(textOf(b)));
}
