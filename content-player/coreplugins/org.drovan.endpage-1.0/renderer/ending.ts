import { signal, type Signal } from '@preact/signals';
import type { ContentMetadata } from '../../../core/config';
import { EventBus } from '../../../core/event-bus';
import { GlobalContext } from '../../../core/global-context';
import { pageId } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { contentService } from '../../../host/content-service';
import { isInApp } from '../../../host/page';
import { TelemetryService } from '../../../telemetry/telemetry-service';
import { timeSpent } from '../../end-page/time-spent';
import { RelatedContent } from './related-content';

/** One showing of the page. An answer that comes late lands here, and so never on the page of another content. */
export class Ending {
  readonly totalTimeSpent = timeSpent();
  /** "3/5"; empty while no score is known. */
  readonly totalScore = signal('');
  readonly showCreditPopup = signal(false);
  /** The stars with which the feedback popup is open; it opens by itself, with none. */
  readonly feedbackStars = signal<number | undefined>(0);
  readonly related = new RelatedContent();

  /** `selectedRating`: the last one submitted, which outlasts a replay. */
  constructor(
    readonly metadata: ContentMetadata,
    readonly selectedRating: Signal<number>,
  ) {}

  /** The rows of the credits, as label and names. */
  get credits(): [label: string, names: string][] {
    const { imageCredits, voiceCredits, soundCredits } = this.metadata;
    const rows = [
      [AppLables.image, imageCredits],
      [AppLables.voice, voiceCredits],
      [AppLables.audio, soundCredits],
    ] as const;
    return rows.filter(([, names]) => names).map(([label, names]) => [label, [names].flat().join(', ')]);
  }

  begin(): void {
    log(this.metadata.identifier, 'ContentApp-EndScreen');
    EventBus.dispatch('renderer:splash:hide');
    if (!isInApp) return;
    void this.related.load(this.metadata.identifier);
    void this.loadScore();
  }

  showCredits(): void {
    this.showCreditPopup.value = true;
    log('pc_credit', 'ContentApp-CreditsScreen');
  }

  submitFeedback(rating: number, comments: string): void {
    this.selectedRating.value = rating;
    this.feedbackStars.value = undefined;
    const context = { type: 'Content', id: this.metadata.identifier, stageid: pageId.value };
    TelemetryService.sendFeedback({ type: 'RATING', rating, context, comments });
  }

  replayContent(): void {
    const callback = () => {
      EventBus.dispatch('renderer:endpage:hide');
      EventBus.dispatch('renderer:content:replay');
    };
    EventBus.dispatch('renderer:content:close', undefined, { interactId: 'pe_replay', callback });
  }

  private async loadScore(): Promise<void> {
    const { user, game } = GlobalContext;
    const answer = await contentService
      .getLearnerAssessment<{ total_correct: number; total_questions: number }>(
        user.uid ?? '',
        this.metadata.identifier,
        game.contentExtras,
      )
      // Not every app knows scores; the page is whole without one.
      .catch(() => undefined);
    if (answer?.total_questions) this.totalScore.value = `${answer.total_correct}/${answer.total_questions}`;
  }
}

function log(id: string, stageId: string): void {
  TelemetryService.interact('TOUCH', id, 'TOUCH', { stageId, subtype: '' }, 'PE_INTERACT');
}
