/*
 * Copies classes of the lesson code, and `qspatch`, onto `window`, where scripts that import
 * nothing can reach them. The names are set when `defineLessonGlobals` runs, not on import, so a
 * script that uses them has to run after that call.
 */
import { AnimationManager, AnimationPlugin } from './actions/animation-manager';
import { Command } from './actions/command';
import { CommandManager } from './actions/command-manager';
import { EventManager } from './actions/event-manager';
import { TimerManager } from './actions/timer-manager';
import { ControllerManager } from './controllers';
import { HTMLPlugin, Plugin } from './elements/element';
import { IEvaluator } from './evaluators/evaluators';
import { AssetManager } from './media/asset-manager';
import { AudioManager } from './media/audio-manager';
import { RecorderManager } from './media/recorder-manager';
import { OverlayManager } from './overlay-manager';
import { PluginManager } from './plugin-manager';
import { qspatch } from './question-set';

/** Puts the lessons' public names on the window. This `Plugin` can do all that the page's own can, and takes its place. */
export function defineLessonGlobals(): void {
  // Each global takes the name of its import, so renaming one here breaks scripts that use the old
  // name. A value already on the window is overwritten.
  Object.assign(window, {
    AnimationManager,
    AnimationPlugin,
    AssetManager,
    AudioManager,
    Command,
    CommandManager,
    ControllerManager,
    EventManager,
    HTMLPlugin,
    IEvaluator,
    OverlayManager,
    Plugin,
    PluginManager,
    qspatch,
    RecorderManager,
    TimerManager,
  });
}
