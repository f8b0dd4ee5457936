/*
 * Turns what happens on the search page into telemetry, taking the source and the scan from the
 * navigation state of the page it is created for. The page passes in the correlation data, which
 * changes as the user searches and taps. A keyword search is logged and counted, while a filtered
 * one is counted alone.
 */
import { inject, Injectable } from '@angular/core';
import { type CorrelationData, LogLevel, TelemetryObject } from '@sdk';
import { Environment, featureIdMap, ImpressionType, InteractSubtype, PageId } from '@src/app/constants';
import { NavigationService } from '@src/services/navigation.service';
import { scanEnd } from '@src/services/scan/scan-telemetry';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import type { SearchNavState } from './nav-state';
import type { Found } from './searches';

/** The events of the search page. */
@Injectable()
export class SearchTelemetry {
  private readonly generator = inject(TelemetryGeneratorService);
  private readonly screen = screenTelemetry(PageId.SEARCH, Environment.HOME);
  private readonly recordScanEnd = scanEnd();
  /**
   * Has to stand above `source`, which reads it as the fields are initialised.
   */
  private readonly state = inject(NavigationService).state<SearchNavState>();
  private readonly source = this.state.source;

  opened(correlation: CorrelationData[]): void {
    // No content has been chosen yet when the page opens, so the object names none.
    const object = new TelemetryObject('', '', '');
    this.screen.viewed({ type: ImpressionType.SEARCH, pageId: this.source, object, correlation });
    this.generator.generateExtraInfoTelemetry({ from: this.source }, PageId.SEARCH);
  }

  /**
   * For a search by keywords: one log event with the criteria, then the same count that a filtered
   * search reports.
   */
  searched(found: Found): void {
    const params = [{ SearchResults: found.contents.length, SearchCriteria: found.request }];
    // The log is filed under the page that asked; a search opened without a source goes under the
    // search page itself.
    const message = this.source ?? PageId.SEARCH;
    this.generator.generateLogEvent(LogLevel.INFO, message, Environment.HOME, ImpressionType.SEARCH, params);
    this.counted(found);
  }

  /**
   * `contents.length` is the number of results handed to the page, and zero is reported too.
   */
  counted({ contents, request }: Found): void {
    const values = { from: this.source, searchCount: contents.length, searchCriteria: request };
    this.generator.generateExtraInfoTelemetry(values, PageId.SEARCH);
  }

  historyTapped(selectedSearchHistory: string): void {
    // Copies the shared feature ids, so that a later change to this event's list cannot reach the
    // constant.
    this.screen.touched(InteractSubtype.SEARCH_HISTORY_CLICKED, {
      values: { selectedSearchHistory },
      correlation: [...featureIdMap.searchHistory.SEARCH_HISTORY_QUERY_FROM_HISTORY],
    });
  }

  filterTapped(): void {
    this.screen.touched(InteractSubtype.FILTER_BUTTON_CLICKED, { pageId: this.source });
  }

  /** Records nothing for a page that no scan has opened. */
  scanEnded(correlation: CorrelationData[]): void {
    // The end of a scan is recorded with the state that opened the page, which also carries the
    // scan's origin. A page without a code passes an empty one.
    this.recordScanEnd(this.state, this.state.zorvCode ?? '', correlation);
  }

  /**
   * `isNavBack` tells the button in the page from the back button of the device; the tests expect
   * a different subtype for each.
   */
  back(isNavBack: boolean, correlation: CorrelationData[]): void {
    this.screen.back(isNavBack, { correlation });
  }
}
