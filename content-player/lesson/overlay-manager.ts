/*
 * Stands between the event bus and the lesson: it publishes the state of the overlay's controls
 * and answers the taps that come back. Each stage entry runs `init`, which merges the switches of
 * theme and stage, publishes the resulting words and subscribes to navigation. A tap then ends in
 * a `transitionTo` or `eval` command, on the end page or at the way out of the content. The single
 * instance keeps the merged switches, the unsubscribe functions and one reload timer. Once a step
 * is under way the navigation listeners are gone, so `init` must run again before the arrows
 * respond.
 */
import { EventBus } from '../core/event-bus';
import type { StateWord } from '../core/events';
import { GlobalContext } from '../core/global-context';
import { globalConfig, lessonStageId, nowInSeconds, PLAYER_STAGE_START_TIME } from '../core/state';
import { logErrorEvent } from '../player/errors';
import { contentExitCall } from '../player/exit';
import { startTelemetry } from '../player/start-telemetry';
import { showToaster } from '../player/toast';
import { removeHtmlElements } from '../player/view';
import { TelemetryService } from '../telemetry/telemetry-service';
import { CommandManager } from './actions/command-manager';
import { textOf } from './document/attributes';
import type { Plugin } from './elements/element';
import { AssetManager } from './media/asset-manager';
import { AudioManager } from './media/audio-manager';
import { PluginManager } from './plugin-manager';
import { currentStage, currentTheme } from './running';

/**
 * Each name is read as a parameter of the theme and of the stage. `as const` keeps the literals,
 * from which `Switch` is derived, so a new name here widens the type too.
 */
const SWITCHES = [
  'overlayNext',
  'overlayPrevious',
  'overlaySubmit',
  'overlayMenu',
  'overlayReload',
  'overlayGoodJob',
  'overlayTryAgain',
] as const;

type Switch = (typeof SWITCHES)[number];
type Switches = Partial<Record<Switch, StateWord>>;
type Direction = 'next' | 'previous';

/** The ids of a lesson's own buttons. */
const OWN_BUTTONS: Partial<Record<Switch, string[]>> = {
  overlayNext: ['next', 'nextContainer'],
  overlayPrevious: ['previous', 'previousContainer'],
  overlaySubmit: ['validate'],
};

const SHORT_FADE = { type: 'command', effect: 'fadeIn', ease: 'linear', duration: '100' };
const RELOAD_DELAY = 500;

/** Tells the overlay which controls a stage has, and turns taps on them into commands. */
class Overlay {
  /**
   * The theme's words. `setContentConfig` assigns into this object rather than replacing it, so a
   * word stays until it is overwritten or `reset` runs.
   */
  _contentConfig: Switches = {};
  _stageConfig: Switches = {};
  private pendingReload?: ReturnType<typeof setTimeout>;
  /** End the listeners of the arrows and of submit, which are deaf from a step until the next stage has entered. */
  private stopNavigation: (() => void)[] = [];
  /**
   * Reload and replay outlive a change of stage and also the end page, where `clean` ends
   * navigation alone. `destroy` ends them.
   */
  private stopOthers: (() => void)[] = [];

  /** At every entry of a stage. */
  init(): void {
    // A timer left from the previous entry could reload a stage that has just been entered again,
    // and its handle would make `actionReload` ignore new taps.
    this.cancelReload();
    this.setContentConfig();
    this.listenToNavigation();
    // Without this check every stage entry would add another pair of listeners, and one tap on
    // replay would render the lesson several times.
    if (this.stopOthers.length) return;
    this.stopOthers = [
      EventBus.on('actionReload', () => this.actionReload()),
      EventBus.on('actionReplay', () => this.actionReplay()),
    ];
  }

  clean(): void {
    // `splice(0)` empties the list while handing over its content, so a second call finds nothing
    // to stop.
    for (const stop of this.stopNavigation.splice(0)) stop();
  }

  reset(): void {
    this.clean();
    this.cancelReload();
    this._contentConfig = {};
    this._stageConfig = {};
  }

  /** Leaves nothing of the lesson on the bus. */
  destroy(): void {
    this.reset();
    for (const stop of this.stopOthers.splice(0)) stop();
  }

  setContentConfig(): void {
    Object.assign(this._contentConfig, switchesOf(currentTheme()));
    this.setStageConfig();
  }

  setStageConfig(): void {
    // The stage's word wins: a theme with `overlayNext` "off" and a stage with "on" give "on". A
    // word the stage doesn't set is absent from its switches, so the theme's stays.
    this._stageConfig = { ...this._contentConfig, ...switchesOf(currentStage()) };
    this.setStageData();
    this.publishSwitches();
  }

  /** Tells the overlay which stage has entered. */
  setStageData(): void {
    EventBus.dispatch('sceneEnter', currentStage());
  }

  publishSwitches(): void {
    this.handleNext();
    this.handlePrevious();
    this.handleSubmit();
  }

  handleNext(): void {
    // A broken stage gets "on" whatever the lesson says, so that the learner can get past it.
    this.publish('overlayNext', currentStage()?.isBroken ? 'on' : this._stageConfig.overlayNext);
  }

  handlePrevious(): void {
    const stage = currentStage();
    if (!stage) return;
    const word = stage.isBroken ? 'on' : this._stageConfig.overlayPrevious;
    // Only "on" depends on whether there is a way back: it becomes "enable" or "disable". "off"
    // and an unset word pass unchanged.
    this.publish('overlayPrevious', word === 'on' ? enabledIf(this.canGoBack()) : word);
  }

  handleSubmit(): void {
    const stage = currentStage();
    // Dispatches directly instead of through `publish`, which would make the lesson's own
    // "validate" button show on a stage without a question.
    if (!stage?.isItemScene()) return EventBus.dispatch('overlaySubmit', 'off');
    // A word from the lesson beats the player's `showSubmit` setting. "on" then turns into
    // "enable" once the stage is ready to evaluate, and into "disable" before.
    const word = this._stageConfig.overlaySubmit ?? (globalConfig.value.overlay.showSubmit ? 'on' : 'off');
    this.publish('overlaySubmit', word === 'on' ? enabledIf(stage.isReadyToEvaluate()) : word);
  }

  /** Whether a popup tells the learner how the answer was. */
  showFeeback(isValid: boolean): boolean {
    // An unset word counts as shown; nothing but "off" suppresses the popup and its sound.
    const isShown = this._stageConfig[isValid ? 'overlayGoodJob' : 'overlayTryAgain'] !== 'off';
    if (isValid) this.showGoodJobFb(isShown);
    else this.showTryAgainFb(isShown);
    return isShown;
  }

  showGoodJobFb(isShown: boolean): void {
    if (isShown) AudioManager.play({ stageId: lessonStageId(), asset: 'goodjob_sound' });
    EventBus.dispatch('overlayGoodJob', isShown ? 'on' : 'off');
  }

  showTryAgainFb(isShown: boolean): void {
    if (isShown) AudioManager.play({ stageId: lessonStageId(), asset: 'tryagain_sound' });
    EventBus.dispatch('overlayTryAgain', isShown ? 'on' : 'off');
  }

  /** A question is judged first. */
  navigateNext(): void {
    attempt('Current scene having some issue', 'Fails to navigate to next due to', () => {
      const stage = currentStage();
      if (!stage) return;
      this.logNavigationTelInteract('next');
      if (stage.isItemScene()) this.defaultSubmit();
      else this.skipAndNavigateNext();
    });
  }

  skipAndNavigateNext(): void {
    attempt('Current scene having some issue', 'Fails to skip and navigate due to', () => {
      const stage = currentStage();
      if (!stage) return;
      const target = this.getNavigateTo('next');
      // A stage may hold further items of its own. Then the step goes ahead without a named
      // target, and `value` is undefined in the command.
      if (target || stage._stageController?.hasNext()) this.defaultNavigation('next', target);
      else this.moveToEndPage();
    });
  }

  navigatePrevious(): void {
    attempt('Stage having some issue', 'Fails to navigate to previous due to', () => {
      if (!currentStage()) return;
      this.logNavigationTelInteract('previous');
      if (this.canGoBack()) this.defaultNavigation('previous', this.getNavigateTo('previous'));
      else this.leaveFromStart();
    });
  }

  /** Before the first stage there is only the way out; before any other without a way back, nothing. */
  leaveFromStart(): void {
    if (currentTheme()?._data.startStage === lessonStageId()) contentExitCall();
  }

  getNavigateTo(direction: Direction): string | undefined {
    const stage = currentStage();
    return stage && currentTheme()?.neighbourOf(stage._data, direction);
  }

  defaultNavigation(transitionType: Direction, value?: string): void {
    const theme = currentTheme();
    // A skip gets here without passing `logNavigationTelInteract`, so the clock has to be
    // restarted here as well.
    PLAYER_STAGE_START_TIME.value = nowInSeconds();
    const target = { asset: theme?._id, pluginId: theme?._id };
    CommandManager.handle({ ...SHORT_FADE, ...target, command: 'transitionTo', value, transitionType });
    // A step that failed leaves the learner on this stage, who still needs the buttons.
    if (theme?.isStageChanging()) this.clean();
  }

  defaultSubmit(): void {
    const target = { asset: lessonStageId(), pluginId: lessonStageId(), pluginObj: currentStage() };
    const events = { success: 'correct_answer', failure: 'wrong_answer' };
    CommandManager.handle({ type: 'command', command: 'eval', ...target, ...events });
  }

  moveToEndPage(): void {
    const theme = currentTheme();
    // `isFinished` is set below, so a second request changes nothing and the two end events don't
    // go out twice.
    if (!theme || theme.isFinished) return;
    console.info('redirecting to endpage.');
    this.clean();
    this.cancelReload();
    theme.saveStageState();
    theme.halt();
    theme._currentStage = undefined;
    theme.isFinished = true;
    EventBus.dispatch('renderer:telemetry:end');
    EventBus.dispatch('renderer:content:end');
    removeHtmlElements();
  }

  /** Tells how much of the stage ahead had arrived when the learner asked for it. */
  logNavigationTelInteract(direction: Direction): void {
    const stage = currentStage();
    if (!stage) return;
    const target = textOf(stage.params[direction]);
    const id = target || (direction === 'next' ? 'ContentApp-EndScreen' : 'blank');
    // A loader at 0.456 gives "46%". A target without a loader counts as fully arrived, "100%".
    const progress = `${Math.round((AssetManager.strategy?.loaders[target]?.progress ?? 1) * 100)}%`;
    TelemetryService.interact('TOUCH', direction, 'TOUCH', {
      stageId: stage._id,
      extra: { stageProgress: { id, progress } },
    });
    PLAYER_STAGE_START_TIME.value = nowInSeconds();
  }

  actionReload(): void {
    const stage = currentStage();
    // The handle stays set after the timer has fired, so repeated taps are ignored until
    // `cancelReload` clears it, for instance at the next stage entry.
    if (this.pendingReload || !stage || !lessonStageId()) return;
    TelemetryService.interact('TOUCH', 'pc_reload', 'TOUCH', { stageId: stage._id });
    this.pendingReload = setTimeout(() => {
      // The learner may have moved on during the delay; then the stage they left is not reloaded.
      if (stage === currentStage()) stage.reload({ ...SHORT_FADE, command: 'reload', asset: stage._id });
    }, RELOAD_DELAY);
  }

  /** The lesson's own button shows where the overlay's is off. */
  handleVkmlElements(name: Switch, word?: StateWord): void {
    for (const id of OWN_BUTTONS[name] ?? []) this.showOrHideVkmlElement(id, word);
  }

  showOrHideVkmlElement(id: string, word?: StateWord): void {
    // "enable", "disable" and an unset word all hide the lesson's button; "off" alone shows it.
    const button = PluginManager.getPluginObject<Plugin>(id);
    // An option goes by its text, which may well be "next".
    if (button?._self && button._stage && button._type !== 'option') button[word === 'off' ? 'show' : 'hide']();
  }

  async actionReplay(): Promise<void> {
    const theme = currentTheme();
    if (GlobalContext.currentContentId && TelemetryService.getGameVer()) await startTelemetry();
    // Another lesson may have taken over while telemetry was starting. It must not be cleared and
    // rendered again on behalf of the old one.
    if (theme !== currentTheme()) return;
    removeHtmlElements();
    theme?.reRender();
  }

  private listenToNavigation(): void {
    // Ends the earlier set first, since two entries without a step between them would otherwise
    // make one tap navigate twice.
    this.clean();
    this.stopNavigation = [
      EventBus.on('actionNavigateNext', () => this.navigateNext()),
      EventBus.on('actionNavigatePrevious', () => this.navigatePrevious()),
      EventBus.on('actionNavigateSkip', () => this.skipAndNavigateNext()),
      EventBus.on('actionDefaultSubmit', () => this.defaultSubmit()),
    ];
  }

  private cancelReload(): void {
    clearTimeout(this.pendingReload);
    this.pendingReload = undefined;
  }

  private canGoBack(): boolean {
    return !!this.getNavigateTo('previous') || !!currentStage()?._stageController?.hasPrevious();
  }

  private publish(name: Switch, word?: StateWord): void {
    EventBus.dispatch(name, word);
    this.handleVkmlElements(name, word);
  }
}

const enabledIf = (isEnabled: boolean): StateWord => (isEnabled ? 'enable' : 'disable');

/** The switches that the parameters of a theme or a stage set. */
function switchesOf(owner?: Plugin): Switches {
  // Unset words are dropped rather than kept as undefined, which would overwrite the theme's words
  // when the two sets are merged.
  return Object.fromEntries(SWITCHES.map((name) => [name, owner?.getParam(name)]).filter(([, word]) => word));
}

/**
 * Runs a step so that an exception ends here, with a toast, a logged error and a warning, and
 * doesn't reach the bus. It catches what is thrown synchronously; a promise rejected later would
 * pass it by.
 */
function attempt(toast: string, warning: string, step: () => void): void {
  try {
    step();
  } catch (error) {
    showToaster('error', toast);
    logErrorEvent(error, { severity: 'fatal', type: 'content', action: 'transitionTo' });
    console.warn(warning, error);
  }
}

export const OverlayManager = new Overlay();
