import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { type ContentData, type ContentSearchResult, SearchType, type StoredSearchRequest } from '@sdk';
import { Environment, ImpressionType, LogLevel, PageId } from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { firstValueFrom } from 'rxjs';

const SEARCH_LIMIT = 10;

/** The courses of a section, fetched ten at a time. */
@Injectable()
export class CourseWindows {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly translate = inject(TranslateService);
  private readonly telemetry = inject(TelemetryGeneratorService);

  /** Absent until the first answer. */
  readonly searchList = signal<readonly ContentData[] | undefined>(undefined);
  readonly loadMoreBtn = signal(false);
  /** How many the platform has answered. Some may have come twice, as the list has grown in between. */
  private answered = 0;

  /** Adds the next ten. After a failure the next call asks for the same ones. */
  async search({ request }: StoredSearchRequest): Promise<void> {
    const shown = this.searchList() ?? [];
    const criteria = { searchType: SearchType.FILTER, languageCode: this.translate.getCurrentLang() ?? undefined };
    const window = { ...request, searchType: SearchType.FILTER, offset: this.answered, limit: SEARCH_LIMIT };
    const answer = await firstValueFrom(this.contents.searchContent(criteria, { request: window }));
    const found = answer.contentDataList ?? [];
    this.answered += found.length;
    const known = new Set(shown.map(({ identifier }) => identifier));
    this.searchList.set([...shown, ...found.filter(({ identifier }) => !known.has(identifier))]);
    this.loadMoreBtn.set(found.length >= SEARCH_LIMIT);
    this.report(answer);
  }

  private report({ contentDataList, request }: ContentSearchResult): void {
    const { HOME } = Environment;
    this.telemetry.generateImpressionTelemetry(ImpressionType.SEARCH, '', PageId.VIEW_MORE, HOME);
    if (!contentDataList) return;
    const params = [{ SearchResults: contentDataList.length, SearchCriteria: request }];
    this.telemetry.generateLogEvent(LogLevel.INFO, PageId.VIEW_MORE, HOME, ImpressionType.SEARCH, params);
  }
}
