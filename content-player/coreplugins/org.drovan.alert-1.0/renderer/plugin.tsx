/*
 * Keeps the current alert in a signal that the view, mounted once at the start, follows: undefined
 * draws nothing, and a new alert replaces the one shown.
 */
import { signal } from '@preact/signals';
import { EventBus } from '../../../core/event-bus';
import type { AlertData } from '../../../core/events';
import { onPlayFailed } from '../../../host/app-window';
import { isInApp } from '../../../host/page';
import { exitApp } from '../../../player/exit';
import { Plugin } from '../../../player/plugin';
import { addStyles, mountView } from '../../../player/view';
import { AlertPopup } from './alert-popup';
import css from './alert.css?inline';

/** Says that a content can't be played. Closing it leaves the player. */
export default class Alert extends Plugin {
  override initialize(): void {
    const alert = signal<AlertData | undefined>(undefined);
    // The popup's button and the hide event share this, so inside the app either one leaves the
    // player.
    const hidePopup = () => {
      alert.value = undefined;
      if (isInApp) exitApp();
    };
    EventBus.on('renderer:alert:show', (_, data) => {
      // An alert without data becomes an empty object, since undefined would keep the popup
      // closed.
      alert.value = data ?? {};
      onPlayFailed();
    });
    EventBus.on('renderer:alert:hide', hidePopup);

    const icons = { open: this.resource('assets/up.png'), closed: this.resource('assets/down.png') };
    const View = () => (alert.value ? <AlertPopup alert={alert.value} icons={icons} onExit={hidePopup} /> : null);
    addStyles(css);
    mountView(<View />);
  }
}
