/*
 * Gathers the player's functions, services and state into one object for callers outside the
 * module graph. Most members only dispatch an event or read a signal at the moment of the call, so
 * the object holds hardly any state itself. The lesson functions are spread in first, which means
 * that a member below with the same name replaces one of them.
 */
import { EventBus, type EventType, type Listener } from '../core/event-bus';
import { currentUser, globalConfig, isStreamingContent, muted, userList } from '../core/state';
import { contentService } from '../host/content-service';
import { TelemetryService } from '../telemetry/telemetry-service';
import { logErrorEvent } from './errors';
import { lessonApi } from './lesson-api';
import { pluginManager, resolvePluginResource } from './plugins/plugin-manager';
import { isRendererRunning, renderContent } from './render-content';
import { pageElement, removeHtmlElements } from './view';

/**
 * Makes a function that dispatches this one event and drops whatever arguments its caller passes.
 */
const sends = (type: EventType) => () => EventBus.dispatch(type);

/** The one object through which the app and plugins from outside reach the player. */
export const DrovanRendererAPI = {
  ...lessonApi,
  baseURL: '',

  addEventListener: EventBus.addEventListener.bind(EventBus),
  dispatchEvent: (type: EventType, target?: never, data?: never) => EventBus.dispatch(type, target, data),
  hasEventListener: EventBus.hasEventListener.bind(EventBus),
  // With `all` set, every listener of the type goes, and callback and scope are not looked at.
  removeEventListener<Type extends EventType>(type: Type, callback?: Listener<Type>, scope?: unknown, all = false) {
    if (all) delete EventBus.listeners[type];
    else EventBus.removeEventListener(type, callback, scope);
  },
  getEvents: () => EventBus.getEvents(),

  getGlobalConfig: () => globalConfig.value,
  getService: () => contentService,
  isStreamingContent,
  isRendererRunning,
  renderContent,
  // The content's end is announced before the end page is asked for, so listeners of the first
  // event run ahead of those of the second.
  showEndPage(): void {
    EventBus.dispatch('renderer:content:end');
    EventBus.dispatch('renderer:endpage:show');
  },
  hideEndPage: sends('renderer:endpage:hide'),
  showNextNavigation: sends('renderer:next:show'),
  hideNextNavigation: sends('renderer:next:hide'),
  showPreviousNavigation: sends('renderer:previous:show'),
  hidePreviousNavigation: sends('renderer:previous:hide'),
  getTelemetryService: () => TelemetryService,
  getTelemetryData: () => TelemetryService._data,
  logErrorEvent,

  getPluginObjs: (id: string) => pluginManager.pluginObjs[id],
  resolvePluginResource,
  getCanvas: () => pageElement('gameCanvas'),
  getGameArea: () => pageElement('gameArea'),
  removeHtmlElements,

  muteAudio: sends('renderer:overlay:mute'),
  unMuteAudio: sends('renderer:overlay:unmute'),
  isAudioMuted: () => muted.value,

  // The request goes out before the signal is read, so a listener that sets the user during the
  // dispatch is already heard. Without a user the answer is an empty object, not null.
  getCurrentUser() {
    EventBus.dispatch('event:getcurrentuser');
    return currentUser.value ?? {};
  },
  getAllUserProfile() {
    EventBus.dispatch('event:getAllUserProfile');
    return userList.value;
  },
  showUser: (flag: boolean) => EventBus.dispatch('event:showuser', flag),
  enableUserSwitcher: (flag: boolean) => EventBus.dispatch('event:enableUserSwitcher', flag),
  openUserSwitcher: sends('event:openuserswitcher'),
  closeUserSwitcher: sends('event:closeuserswitcher'),
};
