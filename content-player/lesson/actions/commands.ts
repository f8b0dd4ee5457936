/*
 * Maps command names to what they do and turns the map into classes for CommandManager.
 * `registerCommands` makes one subclass of `Command` per entry; an action that names it gets a new
 * instance, whose `init` calls `invoke`. There a text entry becomes a call of that operation on
 * the target, while a function entry gets the action and the command, which it can ask for the
 * target. What is thrown on the way is caught by `CommandManager.handle`; work that fails later,
 * as in `external`, reports itself.
 */
import { COLLECTION_MIMETYPE } from '../../core/config';
import { EventBus } from '../../core/event-bus';
import { GlobalContext } from '../../core/global-context';
import { globalConfig } from '../../core/state';
import { openInBrowser } from '../../host/app-window';
import { exitApp } from '../../player/exit';
import { packageName, packageNameKastrel, startApp } from '../../player/page-functions';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { ControllerManager } from '../controllers';
import { flagOf, textOf } from '../document/attributes';
import { Plugin } from '../elements/element';
import { AssetManager } from '../media/asset-manager';
import { AudioManager } from '../media/audio-manager';
import { RecorderManager } from '../media/recorder-manager';
import type { Action } from './action';
import { AnimationManager } from './animation-manager';
import { Command } from './command';
import { CommandManager } from './command-manager';
import { EventManager } from './event-manager';

type Run = (action: Action, command: Command) => void;

/**
 * Their children wait until `action.cb` is called from outside; for ANIMATE that is when the last
 * animation ends. Other commands complete as soon as `invoke` has returned and the siblings are
 * started, so one that takes time belongs in this list.
 */
const ASYNCHRONOUS = ['ANIMATE', 'PLAY', 'TOGGLEPLAY'];

/** Time for END to reach the app before the player closes. */
const EXIT_DELAY = 500;

/** All that CUSTOM may name. The rest of an element, such as `init` or `destroy`, is not for documents to call. */
// prettier-ignore
const CUSTOM_OPERATIONS = [
  'show', 'hide', 'toggleShow', 'addShadow', 'removeShadow', 'toggleShadow', 'blur', 'unblur', 'refresh', 'clear',
  'play', 'pause', 'stop', 'togglePlay', 'stopAll', 'replay', 'muteAll', 'unmuteAll',
  'transitionTo', 'evaluate', 'reload', 'restart', 'setParamValue', 'setPluginParamValue',
];

/** An `asset` that names no element is a sound of the manifest, also when a thing that makes none has the same name. */
const onTargetOrSound =
  (operation: 'play' | 'pause' | 'stop' | 'togglePlay'): Run =>
  (action, command) => {
    const target = command.getPluginObject();
    const isMute = !target || target[operation] === Plugin.prototype[operation];
    // An image `ding` that inherits `play` from `Plugin` counts as mute, so a sound `ding` of the
    // manifest plays instead. An element with a `play` of its own is called without asking for the
    // sound, and a mute one without a sound still gets the call.
    if (target && !(isMute && AssetManager.needSound(textOf(action.asset)))) command.callTarget(operation);
    else AudioManager[operation](action);
  };

/** What each command does. A text names the operation of its target. */
const COMMANDS: Record<string, string | Run> = {
  ANIMATE: (action, command) => AnimationManager.handle(action, command.getPluginObject()),
  BLUR: 'blur',
  CUSTOM: custom,
  DEFAULTNEXT: defaultNext,
  ERASE: 'clear',
  EVAL: 'evaluate',
  EVENT: ({ asset, value, source }) => EventManager.dispatchEvent(textOf(asset), textOf(value), source),
  EXTERNAL: external,
  HIDE: 'hide',
  HIDEHTMLELEMENTS: () => CommandManager.displayAllHtmlElements(false),
  PAUSE: onTargetOrSound('pause'),
  PLAY: onTargetOrSound('play'),
  PROCESSRECORD: (action) => RecorderManager.processRecording(action),
  REFRESH: 'refresh',
  RELOAD: 'reload',
  RESET: reset,
  RESTART: 'restart',
  SET: set,
  SHOW: 'show',
  SHOWHTMLELEMENTS: () => CommandManager.displayAllHtmlElements(true),
  STARTPELMA: leavePlayer,
  STARTRECORD: (action) => RecorderManager.startRecording(action),
  // With `sound` set, the target is not looked up at all.
  STOP: (action, command) =>
    flagOf(action['sound']) ? AudioManager.stopAll(action) : onTargetOrSound('stop')(action, command),
  STOPRECORD: (action) => RecorderManager.stopRecording(action),
  TOGGLEPLAY: onTargetOrSound('togglePlay'),
  TOGGLESHADOW: 'toggleShadow',
  TOGGLESHOW: 'toggleShow',
  TRANSITIONTO: 'transitionTo',
  UNBLUR: 'unblur',
  WINDOWEVENT: windowEvent,
};

export function registerCommands(): void {
  for (const [name, run] of Object.entries(COMMANDS)) {
    class NamedCommand extends Command {
      /**
       * These fields are set during construction, so `init` finds them when it calls `invoke` and
       * decides whether to complete the command.
       */
      override _name = name;
      override _methodName = typeof run === 'string' ? run : '';
      override _isAsync = ASYNCHRONOUS.includes(name);

      override invoke(action: Action): void {
        if (typeof run === 'string') super.invoke(action);
        else run(action, this);
      }
    }
    CommandManager.registerCommand(name, NamedCommand);
  }
}

function custom(action: Action, command: Command): void {
  const operation = textOf(action['invoke']);
  // Without an operation or a target nothing happens, whereas `callTarget` would throw.
  if (!operation || !command.getPluginObject()) return;
  // The match is exact: `show` passes, `Show` throws.
  if (!CUSTOM_OPERATIONS.includes(operation)) throw new Error(`A lesson cannot call "${operation}".`);
  command.callTarget(operation);
}

function defaultNext(action: Action): void {
  console.info('Theme : action', action);
  EventBus.dispatch('actionNavigateNext', action);
}

function external(action: Action): void {
  const href = textOf(action['href']).trim();
  // The browser's activation lapses soon after a tap, so a link behind a long delay is refused.
  // Starting an app is not tied to a tap.
  if (href && !navigator.userActivation.isActive) throw new Error('Only a tap leads out of a lesson.');
  const leaving = href ? openInBrowser(href) : startApp(textOf(action['app']) || undefined);
  // The promise fails after `handle` has left its `try`, so the error has to be caught here.
  leaving.catch((error: unknown) => CommandManager.reportFailure(error, action));
}

function reset({ cType, controller: id }: Action): void {
  // A `cType` of `item` and a `controller` of `quiz` ask for `item.quiz`.
  const controller = ControllerManager.getControllerInstance(`${textOf(cType)}.${textOf(id)}`);
  if (controller) controller.reset();
  else console.warn('No controller find with id:', id);
}

/**
 * An element of type `set` gets `setParamValue`, another one `setPluginParamValue`. Without a
 * target SET does nothing and reports nothing.
 */
function set(_action: Action, command: Command): void {
  const target = command.getPluginObject();
  if (target) command.callTarget(target._type === 'set' ? 'setParamValue' : 'setPluginParamValue');
}

function leavePlayer(): void {
  const id = TelemetryService.getGameId();
  // Under these two ids the player exits at once, without dispatching END.
  if (id === packageName || id === packageNameKastrel) return exitApp();
  // Only the launcher knows how much was really seen.
  EventBus.dispatch('renderer:telemetry:end');
  setTimeout(() => exitApp(), EXIT_DELAY);
}

function windowEvent(): void {
  const { previousContentId = '', previousContentMimeType, currentContentId = '' } = GlobalContext;
  // The previous type wins: if it is set and the previous id is `a`, the page goes to
  // `#/content/list/a`, whatever the current type is. Without it, the current type decides between
  // list, content and a warning.
  const mimeType = previousContentMimeType || GlobalContext.currentContentMimeType || '';
  // An entry in the browser's history would swallow the app's next "back".
  const go = (fragment: string) => location.replace(new URL(fragment, location.href));
  if (previousContentMimeType || mimeType === COLLECTION_MIMETYPE) go(`#/content/list/${previousContentId}`);
  else if (globalConfig.value.mimetypes.includes(mimeType)) go(`#/show/content/${currentContentId}`);
  else console.warn('Invalid mimeType to handle WINDOWEVENT:', mimeType);
}
