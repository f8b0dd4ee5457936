import { EventBus } from '../core/event-bus';
import { getCurrentStageId, isStreamingContent, muted } from '../core/state';
import { AppLables, tellError } from '../core/texts';
import { onPlayFailed } from '../host/app-window';
import { isOnline } from '../host/page';
import { TelemetryService } from '../telemetry/telemetry-service';
import { logErrorEvent } from './errors';
import { contentExitCall, exitButton } from './exit';
import { loadViewModules } from './plugins/repositories';
import { hideToast, showToaster } from './toast';

/** What the page itself answers, whichever plugins are loaded. */
export function addPageEvents(): void {
  EventBus.on('renderer:content:close', (_, { interactId, callback } = {}) => {
    if (interactId) {
      const eid = TelemetryService.instance?.telemetryStartActive() ? 'OE_INTERACT' : 'PE_INTERACT';
      TelemetryService.interact('TOUCH', interactId, 'TOUCH', { stageId: getCurrentStageId() }, eid);
    }
    EventBus.dispatch('renderer:telemetry:end');
    callback?.();
  });

  EventBus.on('renderer:toast:show', (_, { type, message, custom, errorInfo }) => {
    const action = errorInfo && exitButton();
    const lacksLine = errorInfo && isStreamingContent() && !isOnline();
    const text = lacksLine ? AppLables.noInternet : errorInfo ? tellError(message) : message;
    showToaster(type, text, { ...custom, action });
    if (!errorInfo) return;
    logErrorEvent(errorInfo.errorStack, errorInfo.data);
    onPlayFailed();
    // The content won't start; its menu is the way to try again.
    EventBus.dispatch('renderer:splash:hide');
    EventBus.dispatch('renderer:overlay:show');
  });
  EventBus.on('renderer:launcher:clean', hideToast);
  EventBus.on('renderer:content:replay', hideToast);

  EventBus.on('renderer:overlay:mute', () => (muted.value = true));
  EventBus.on('renderer:overlay:unmute', () => (muted.value = false));

  EventBus.on('renderer:add:template', ({ target }) => loadViewModules(target.templatePath).catch(console.error));
  EventBus.on('plugin:error', (_, { err, action, plugin, version, objectid }) => {
    console.error(`The plugin ${plugin} failed`, err);
    const details = { action, objectType: plugin, objectId: objectid, plugin: { id: plugin, ver: version } };
    logErrorEvent(err, { type: 'plugin', ...details });
  });

  window.addEventListener('pagehide', ({ persisted }) => {
    TelemetryService.interrupt('OTHER', getCurrentStageId());
    EventBus.dispatch('renderer:content:close');
    // The page is about to be hidden too, which must not read as the app going to the background.
    if (!persisted) TelemetryService.exit();
  });
  window.addEventListener('keydown', ({ key, defaultPrevented }) => {
    if (key !== 'Escape' || defaultPrevented) return;
    // It is the back button, and the app doesn't hear the keys that are pressed in its frame.
    if (EventBus.hasEventListener('renderer:device:back')) EventBus.dispatch('renderer:device:back');
    else contentExitCall();
  });
}
