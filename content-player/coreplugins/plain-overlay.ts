import { EventBus } from '../core/event-bus';

/** Shows the overlay with its menu alone, for content that has no pages to turn; not once `signal` has aborted. */
export function showPlainOverlay(signal: AbortSignal): void {
  setTimeout(() => {
    if (signal.aborted) return;
    EventBus.dispatch('renderer:overlay:show');
    EventBus.dispatch('renderer:stagereload:hide');
    EventBus.dispatch('renderer:next:hide');
    EventBus.dispatch('renderer:previous:hide');
  }, 100);
}
