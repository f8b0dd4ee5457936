import { EventBus } from '../core/event-bus';
import { getCurrentStageId, lessonStageId } from '../core/state';
import { AppLables, AppMessages } from '../core/texts';
import { onPlayFailed } from '../host/app-window';
import { pelmaservice } from '../host/canvas-interface';
import { isInApp, nativeBridge } from '../host/page';
import { TelemetryService } from '../telemetry/telemetry-service';
import { flushErrors, logErrorEvent } from './errors';
import { plainText, showToaster, type ToastOptions } from './toast';

/** Ends the telemetry and has the app close the player. */
export function exitApp(stageId: string = getCurrentStageId()): void {
  try {
    flushErrors();
    // Only the launcher knows how much was really seen.
    EventBus.dispatch('renderer:telemetry:end');
    TelemetryService.exit(stageId);
  } catch (error) {
    console.error('End telemetry error:', (error as Error).message);
  }
  if (isInApp) pelmaservice.endPelmaCanvas();
}

/** Gives up and says why. The app shows the message, since this page is about to go. */
export function exitWithMessage(message: string): void {
  EventBus.dispatch('renderer:splash:hide');
  // In a browser nothing follows: the message is all that the page has to show.
  showToaster('error', message, { timeOut: 200_000 });
  nativeBridge()?.showToast(plainText(message));
  onPlayFailed();
  exitApp();
}

/** Has the app ask whether the user wants to leave. */
export function contentExitCall(): void {
  if (isInApp) pelmaservice.showExitConfirmPopup();
}

/** The button beside a message that keeps the user from the content. */
export const exitButton = (): ToastOptions['action'] =>
  isInApp ? { label: AppLables.exit, run: leaveByButton } : undefined;

/** A tap on an Exit button. */
export function leaveByButton(): void {
  EventBus.dispatch('renderer:endpage:hide');
  TelemetryService.interact('TOUCH', 'pc_pelma', 'TOUCH', { stageId: lessonStageId() || ' ' });
  exitApp();
}

export function contentNotAvailable(error: unknown): void {
  console.error('contentNotAvailable : ', error);
  logErrorEvent(error, { type: 'content', action: 'play', severity: 'fatal' });
  exitWithMessage(AppMessages.NO_CONTENT_FOUND);
}
