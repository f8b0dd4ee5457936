import type { PlayerContent, RelevantContent } from '@platform/player/types';
import { computed, signal } from '@preact/signals';
import { flattenMetadata, type ContentMetadata } from '../../core/config';
import { EventBus } from '../../core/event-bus';
import { content, globalConfig, pageId } from '../../core/state';
import { AppLables } from '../../core/texts';
import { onContentNotFound } from '../../host/app-window';
import { contentService } from '../../host/content-service';
import { isbrowserpreview } from '../../host/page';
import { renderContent } from '../../player/render-content';
import { showToaster } from '../../player/toast';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { scoreOf, type Score } from './results';
import { timeSpent } from './time-spent';

export type Direction = 'previous' | 'next';

const END_SCREEN = 'ContentApp-EndScreen';
const TAPS = { previous: 'pc_previousContent', next: 'pc_nextcontentContent' };

/** What the two newer end pages show and do. All of it is found anew for each content that ends. */
export class EndPageController {
  readonly showEndPage = signal(false);
  readonly playerMetadata = signal(content.value);
  readonly score = signal<Score | undefined>(undefined);
  readonly totalTimeSpent = signal('');
  /** The app's answers, by the content that they are about: a late one can't land beside another content. */
  private readonly relevantContent = signal(new Map<string, RelevantContent>());
  /** The page is filled twice for each end, and the app is asked once. */
  private askedAbout?: string;

  readonly neighbours = computed((): Record<Direction, PlayerContent | undefined> => {
    const { prev, next } = this.relevantContent.value.get(this.playerMetadata.value.identifier) ?? {};
    return { previous: prev?.content, next: next?.content };
  });

  /** `openedByApp`: the MIME types that never play in place. */
  constructor(
    private readonly plugin: { id: string; ver: string },
    private readonly openedByApp: string[] = [],
  ) {}

  /** Follows the player until the function that it returns is called. */
  listen(): () => void {
    const removers = [
      EventBus.on('renderer:content:end', () => this.fill()),
      EventBus.on('renderer:endpage:show', () => {
        this.showEndPage.value = true;
        pageId.value = 'quorvel-player-Endpage';
        this.fill();
        if (document.fullscreenElement) document.exitFullscreen().catch(console.warn);
      }),
      EventBus.on('renderer:endpage:hide', () => {
        this.showEndPage.value = false;
        contentService.clearTelemetryEvents();
      }),
    ];
    return () => removers.forEach((remove) => remove());
  }

  contentLaunch(direction: Direction): void {
    const data = { stageId: END_SCREEN, plugin: this.plugin };
    TelemetryService.interact('TOUCH', TAPS[direction], 'TOUCH', data, 'PE_INTERACT');
    const target = this.neighbours.value[direction];
    if (!target) return;
    const metadata = flattenMetadata(target);
    if (metadata.isAvailableLocally && !this.openedByApp.includes(metadata.mimeType) && !isFromCourse()) {
      renderContent(metadata);
    } else if (!onContentNotFound(metadata.identifier, metadata.hierarchyInfo)) {
      showToaster('warning', AppLables.contentNotAvailable);
    }
  }

  replay(): void {
    EventBus.dispatch('renderer:endpage:hide');
    EventBus.dispatch('renderer:content:replay');
  }

  log(id: string): void {
    TelemetryService.interact('TOUCH', id, 'TOUCH', { stageId: END_SCREEN, subtype: 'ContentID' });
  }

  private fill(): void {
    const metadata = (this.playerMetadata.value = content.value);
    this.log(metadata.identifier);
    EventBus.dispatch('renderer:splash:hide');
    this.totalTimeSpent.value = timeSpent();
    this.score.value = scoreOf(Object.values(contentService.getTelemetryEvents().assess ?? {}));
    if (!isbrowserpreview) void this.findNeighbours(metadata);
  }

  private async findNeighbours({ identifier, hierarchyInfo }: ContentMetadata): Promise<void> {
    if (this.askedAbout === identifier || this.relevantContent.value.has(identifier)) return;
    this.askedAbout = identifier;
    try {
      const request = JSON.stringify({ contentIdentifier: identifier, hierarchyInfo, next: true, prev: true });
      const answer = await contentService.getRelevantContent(request);
      this.relevantContent.value = new Map(this.relevantContent.value).set(identifier, answer);
    } catch (error) {
      console.warn('Error has occurred', error);
    }
    this.askedAbout = undefined;
  }
}

/** In a course each content needs an attempt of its own, or its answers aren't graded; only the app can begin one. */
function isFromCourse(): boolean {
  const { cdata = [] } = globalConfig.value.context;
  return (
    cdata.some(({ type }) => type === 'AttemptId' || type === 'CourseBatch') ||
    content.value.hierarchyInfo?.[0]?.contentType?.toLowerCase() === 'course'
  );
}
