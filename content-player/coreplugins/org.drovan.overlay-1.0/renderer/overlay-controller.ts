/*
 * Holds the state of the overlay in signals and turns taps into bus events and telemetry. Calling
 * init subscribes to the bus, whose events set the signals, and the components that read those
 * signals redraw. The public methods run the other way: the components call them on a tap, and
 * they change signals, dispatch events and record the touch. The back button is tied to the popup
 * and menu signals, so whatever closes either of them also releases it.
 */
import { effect, signal } from '@preact/signals';
import { EventBus } from '../../../core/event-bus';
import type { Scene, StateWord } from '../../../core/events';
import * as state from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { TelemetryService } from '../../../telemetry/telemetry-service';

/** Which controls the overlay shows, and what a tap on each does. */
export class OverlayController {
  readonly overlayVisible = signal(false);
  readonly menuOpened = signal(false);
  readonly stageData = signal<Scene | undefined>(undefined);
  readonly isNoteShown = signal(false);
  /**
   * With "off" there is no button, and with "disable" it is shown but cannot be tapped. Any other
   * value, even undefined, shows it enabled.
   */
  readonly submit = signal<StateWord | undefined>('off');
  readonly showReload = signal(true);
  /**
   * Starts from the configuration. Later events override it, and cleaning up for a new content
   * does not reset it.
   */
  readonly showContentClose = signal(!!state.globalConfig.value.overlay.showContentClose);
  readonly popup = signal<'goodJob' | 'tryAgain' | undefined>(undefined);

  init(): void {
    // Reads the configuration on every call, so a request to show the overlay has no effect where
    // it is switched off.
    const show = () => (this.overlayVisible.value = !!state.globalConfig.value.overlay.showOverlay);
    EventBus.on('renderer:overlay:show', show);
    EventBus.on('renderer:content:start', show);
    EventBus.on('sceneEnter', ({ target }) => {
      show();
      this.stageData.value = target;
    });
    EventBus.on('renderer:overlay:hide', () => {
      this.overlayVisible.value = this.menuOpened.value = false;
      this.popup.value = undefined;
    });
    EventBus.on('renderer:launcher:clean', () => {
      this.stageData.value = this.popup.value = undefined;
      this.submit.value = 'off';
      this.showReload.value = true;
    });

    EventBus.on('overlaySubmit', ({ target }) => (this.submit.value = target));
    EventBus.on('overlayGoodJob', ({ target }) => this.setPopup('goodJob', target));
    EventBus.on('overlayTryAgain', ({ target }) => this.setPopup('tryAgain', target));
    EventBus.on('renderer:stagereload:show', () => (this.showReload.value = true));
    EventBus.on('renderer:stagereload:hide', () => (this.showReload.value = false));
    EventBus.on('renderer:contentclose:show', () => (this.showContentClose.value = true));
    EventBus.on('renderer:contentclose:hide', () => (this.showContentClose.value = false));
    EventBus.on('renderer:overlay:mute', () => (AppLables.mute = 'off'));
    EventBus.on('renderer:overlay:unmute', () => (AppLables.mute = 'on'));

    // The back button is taken for exactly as long as there is something to close.
    effect(() => {
      // The function that EventBus.on returns serves as the cleanup of the effect, so the former
      // handler goes before another is set. The popup is tested first: with both open, back closes
      // the popup, the effect runs again, and the next back closes the menu.
      if (this.popup.value) return EventBus.on('renderer:device:back', () => this.hidePopup());
      return this.menuOpened.value ? EventBus.on('renderer:device:back', () => this.hideMenu()) : undefined;
    });
  }

  openMenu(): void {
    // A reopened menu begins with its entries, even if the note was showing when it was closed.
    this.isNoteShown.value = false;
    this.menuOpened.value = true;
    this.touched('pc_menuopen');
  }

  hideMenu(): void {
    this.menuOpened.value = false;
    this.touched('pc_menuclose');
  }

  replayContent(): void {
    this.hideMenu();
    // Replay is not dispatched directly but travels with the close request as its callback, so
    // that the current play can be closed first.
    const callback = () => EventBus.dispatch('renderer:content:replay');
    EventBus.dispatch('renderer:content:close', undefined, { interactId: 'pe_replay', callback });
  }

  openUserSwitchingModal(): void {
    this.touched('pc_open_userswitch', state.getCurrentStageId());
    EventBus.dispatch('event:openUserSwitchingModal');
    this.hideMenu();
  }

  toggleMute(): void {
    EventBus.dispatch(state.muted.value ? 'renderer:overlay:unmute' : 'renderer:overlay:mute');
    // Read again after the dispatch, which must have changed it by then. With sound on, the first
    // read sends the mute event and the second, now true, records "pc_mute".
    this.touched(state.muted.value ? 'pc_mute' : 'pc_unmute', state.lessonStageId());
  }

  showNote(isShown: boolean): void {
    this.isNoteShown.value = isShown;
    this.touched(isShown ? 'pc_showInst' : 'pc_closeInst', state.lessonStageId());
  }

  defaultSubmit(): void {
    EventBus.dispatch('actionDefaultSubmit');
    EventBus.dispatch('submitClick');
  }

  closeContent(): void {
    EventBus.dispatch('renderer:content:end');
    EventBus.dispatch('actionContentClose');
    this.touched('content_close');
  }

  hidePopup(id = 'pc_popupclose'): void {
    // Passing undefined makes the default of touched apply, which is the id of the current stage.
    this.touched(id, state.pageId.value === 'endpage' ? 'endpage' : undefined);
    // The time of the stage is counted anew from the moment the popup closes.
    state.PLAYER_STAGE_START_TIME.value = state.nowInSeconds();
    this.popup.value = undefined;
  }

  moveToNextStage(): void {
    this.hidePopup();
    EventBus.dispatch('actionNavigateSkip', 'next');
    EventBus.dispatch('skipClick');
  }

  retryAssessment(): void {
    // Its own id replaces the usual one, so a retry is recorded as one touch and not also as a
    // closed popup.
    this.hidePopup('pc_retry');
    EventBus.dispatch('retryClick');
  }

  /**
   * "on" replaces whichever popup is open. Anything else closes only the popup of that name: "off"
   * for goodJob leaves an open tryAgain in place.
   */
  private setPopup(name: 'goodJob' | 'tryAgain', word?: StateWord): void {
    if (word === 'on') this.popup.value = name;
    else if (this.popup.value === name) this.popup.value = undefined;
  }

  /**
   * The stage is undefined until a scene has been entered, and again after a cleanup.
   */
  private touched(id: string, stageId = this.stageData.value?._id): void {
    TelemetryService.interact('TOUCH', id, 'TOUCH', { stageId });
  }
}
