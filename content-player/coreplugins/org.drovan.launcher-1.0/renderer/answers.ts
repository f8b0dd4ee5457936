import { EventBus } from '../../../core/event-bus';
import { announceScore } from '../../../host/app-window';
import { contentService } from '../../../host/content-service';

/** Keeps the answers of a play for the end page, and announces them when the content was finished. */
export function keepAnswers(): void {
  let hasAnswers = false;
  EventBus.on('telemetryEvent', ({ target }) => {
    const event = typeof target === 'string' ? JSON.parse(target) : target;
    contentService.cacheTelemetryEvents(event);
    hasAnswers ||= event.eid === 'ASSESS';
  });
  EventBus.on('renderer:content:end', () => {
    if (hasAnswers) announceScore();
    hasAnswers = false;
  });
  for (const type of ['renderer:content:replay', 'renderer:content:reset', 'renderer:launcher:clean'] as const) {
    EventBus.on(type, () => {
      contentService.clearTelemetryEvents();
      hasAnswers = false;
    });
  }
}
