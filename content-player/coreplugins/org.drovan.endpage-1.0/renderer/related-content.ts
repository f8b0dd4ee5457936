/*
 * Fetches what could follow the content that has ended, and opens the entry that is tapped. `load`
 * fills the entries and keeps the answer's extras, which `play` hands on through
 * `GlobalContext.game`, so it has to run first. Both requests turn a failure into an empty result
 * instead of rejecting.
 */
import type { PlayerHierarchy } from '@platform/player/types';
import { signal } from '@preact/signals';
import { EventBus } from '../../../core/event-bus';
import { GlobalContext } from '../../../core/global-context';
import { pageId } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { onContentNotFound } from '../../../host/app-window';
import { contentService } from '../../../host/content-service';
import { renderContent } from '../../../player/render-content';
import { showToaster } from '../../../player/toast';
import { TelemetryService } from '../../../telemetry/telemetry-service';

export interface RelatedEntry {
  identifier: string;
  name?: string;
  appIcon?: string;
  basePath?: string;
  contentData?: { appIcon?: string };
  hierarchyInfo?: PlayerHierarchy;
}

interface RelatedAnswer {
  contentExtras?: string | object;
  /** Related contents, or the next one of the collection. */
  nextContent?: { contents: RelatedEntry | RelatedEntry[] } | RelatedEntry;
}

/** The column of what could be played next. */
export class RelatedContent {
  readonly isLoading = signal(false);
  readonly entries = signal<RelatedEntry[]>([]);
  private contentExtras: RelatedAnswer['contentExtras'];
  private isOpening = false;

  async load(identifier: string): Promise<void> {
    this.isLoading.value = true;
    // A failed request counts as an empty answer, so loading still ends, with no entries.
    const answer = await contentService
      .getRelatedContent<RelatedAnswer>(undefined, identifier, GlobalContext.user.uid)
      .catch((): RelatedAnswer => ({}));
    this.contentExtras = answer.contentExtras;
    this.entries.value = entriesOf(answer);
    this.isLoading.value = false;
  }

  /** Plays an entry in place when it is on the device; any other is the app's to show and to download. */
  async play({ identifier, hierarchyInfo }: RelatedEntry): Promise<void> {
    // Further taps are dropped while an entry is being looked up, before they reach telemetry.
    if (this.isOpening) return;
    const data = { stageId: pageId.value, subtype: '', values: [] };
    const tap = hierarchyInfo ? 'pc_nextcontent' : 'pc_relatedcontent';
    TelemetryService.interact('TOUCH', tap, 'TOUCH', data, 'PE_INTERACT');

    this.isOpening = true;
    // A replay, for instance, can hide the page during the lookup. The entry must not open after
    // that.
    const left = new AbortController();
    const stopListening = EventBus.on('renderer:endpage:hide', () => left.abort());
    const metadata = await contentService.findContent(identifier).catch(() => undefined);
    // Runs after a failed lookup too, so no listener is left behind and the next tap is accepted.
    stopListening();
    this.isOpening = false;
    if (left.signal.aborted) return;

    if (metadata) {
      // Set before rendering, because the next ending reads these extras when it asks for the
      // score.
      GlobalContext.game.contentExtras = this.contentExtras;
      renderContent(metadata);
    } else if (!onContentNotFound(identifier, hierarchyInfo)) showToaster('warning', AppLables.contentNotAvailable);
  }
}

function entriesOf({ nextContent }: RelatedAnswer): RelatedEntry[] {
  if (!nextContent) return [];
  // `flat` makes a list of a single entry as well; of five entries the first two stay.
  if ('contents' in nextContent) return [nextContent.contents].flat().slice(0, 2);
  // The picture's path is relative here: `/books/a` and `cover.png` become `/books/a/cover.png`.
  return [{ ...nextContent, appIcon: `${nextContent.basePath}/${nextContent.contentData?.appIcon}` }];
}
