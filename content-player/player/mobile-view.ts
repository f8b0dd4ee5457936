/*
 * Reacts to the page being seen or hidden, to the app's pause and to the back button, then tries
 * to start a play from the intent's configuration. Visibility changes drive both the renderer and
 * the telemetry, and the renderer is looked up at event time, since it may not exist yet when the
 * listeners are added. A failed start is logged as fatal and ends in an exit with the error's
 * message.
 */
import type { Launch } from '../core/config';
import { EventBus } from '../core/event-bus';
import { GlobalContext } from '../core/global-context';
import { getCurrentStageId, globalConfig, Renderer } from '../core/state';
import { onAppPause } from '../host/app-window';
import { contentService } from '../host/content-service';
import { isInApp, nativeBridge } from '../host/page';
import { onSeen } from '../host/seen';
import { TelemetryService } from '../telemetry/telemetry-service';
import { setGlobalConfig, startGame } from './bootstrap';
import { logErrorEvent } from './errors';
import { contentExitCall, exitWithMessage } from './exit';

/** Binds the player to the phone. */
export function initMobileView(): void {
  onSeen((isSeen) => {
    if (isSeen) Renderer.value?.resume();
    else Renderer.value?.pause();
    TelemetryService.interrupt(isSeen ? 'RESUME' : 'BACKGROUND', getCurrentStageId());
  });
  onAppPause(() => Renderer.value?.theme?._currentScene?._data['org.drovan.video']?.videoPlayer?.pause());
  // The app has one back button, in its own window, and asks the frame itself.
  if (!isInApp) document.addEventListener('backbutton', onBackButton);

  startFromIntent().catch((error: Error) => {
    console.error('Error Globalcontext.init:', error);
    logErrorEvent(error, { type: 'system', severity: 'fatal', action: 'play' });
    exitWithMessage(error.message);
  });
}

function onBackButton(): void {
  // A listener for this event takes the press over entirely: no interaction is logged here and the
  // content stays open unless that listener closes it.
  if (EventBus.hasEventListener('renderer:device:back')) return EventBus.dispatch('renderer:device:back');
  // Without a renderer `running` is undefined, not false, so the press counts as EXIT_CONTENT.
  const type = Renderer.value?.running === false ? 'EXIT_APP' : 'EXIT_CONTENT';
  TelemetryService.interact('TOUCH', 'DEVICE_BACK_BTN', 'EXIT', { type, stageId: getCurrentStageId() });
  contentExitCall();
}

/** A player that another app has started finds its configuration in the intent. */
async function startFromIntent(): Promise<void> {
  const bridge = nativeBridge();
  // Without a bridge that reads intents this resolves quietly and starts nothing, so no error
  // message appears.
  if (!bridge?.readIntentExtra) return;
  const extra = await bridge.readIntentExtra('playerConfig');
  if (!extra) console.warn('intent value not set for: playerConfig');
  setGlobalConfig(JSON.parse(extra || '{}') as Launch);
  const config = globalConfig.value;
  await bridge.initializeSdk?.(String(config['appQualifier']));
  for (const name of config.telemetryEventsConfigFields) GlobalContext.setParam(name, config.config[name]);
  if (config.origin !== 'Pelma') throw new Error(`Invalid Origin ${config.origin}`, { cause: 'INVALID_ORIGIN' });
  const user = await contentService.getCurrentUser();
  if (!user?.uid) throw new Error('INVALID_USER');
  GlobalContext.user = GlobalContext._params['user'] = user;
  // Metadata given in the configuration saves the lookup by `contentId`.
  await startGame(config.metadata ?? (await contentService.getContent(config.contentId ?? '')));
}
