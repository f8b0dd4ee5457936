import { EventBus } from '../../../core/event-bus';
import { announceScore } from '../../../host/app-window';
import { contentService } from '../../../host/content-service';

/** The app is still storing the last answer when a lesson ends, and drops what isn't sent two seconds after END. */
const SUBMIT_DELAY = 500;

/** Keeps the answers of a play for the end page, and has the app send them when the content was finished. */
export function keepAnswers(): void {
  let hasUnsent = false;
  let due: ReturnType<typeof setTimeout> | undefined;
  const submitIfDue = () => {
    if (due === undefined) return;
    clearTimeout(due);
    due = undefined;
    announceScore();
  };

  EventBus.on('telemetryEvent', ({ target }) => {
    const event = typeof target === 'string' ? JSON.parse(target) : target;
    contentService.cacheTelemetryEvents(event);
    hasUnsent ||= event.eid === 'ASSESS';
  });
  EventBus.on('renderer:content:end', () => {
    if (hasUnsent) due ??= setTimeout(submitIfDue, SUBMIT_DELAY);
    hasUnsent = false;
  });
  // Who leaves the end page quickly must not lose the answers.
  EventBus.on('renderer:endpage:hide', submitIfDue);
  window.addEventListener('pagehide', submitIfDue);
  for (const type of ['renderer:content:replay', 'renderer:content:reset', 'renderer:launcher:clean'] as const) {
    EventBus.on(type, () => {
      submitIfDue();
      contentService.clearTelemetryEvents();
      hasUnsent = false;
    });
  }
}
