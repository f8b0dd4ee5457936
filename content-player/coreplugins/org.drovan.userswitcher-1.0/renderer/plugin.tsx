/*
 * Sets up one switcher and its popup, and lets events on the bus open it, show or hide the user
 * and turn switching on or off. The overlay settings are read once at the start and decide how
 * much of this takes place.
 */
import { EventBus } from '../../../core/event-bus';
import { enableUserSwitcher, globalConfig, showUser } from '../../../core/state';
import { Plugin } from '../../../player/plugin';
import { showToaster } from '../../../player/toast';
import { addStyles, mountView } from '../../../player/view';
import { UserSwitcher } from '../../user-switcher/user-switcher';
import { ChildOrGroupPopup } from './child-or-group-popup';
import css from './child-or-group-popup.css?inline';

/** The older user switcher: it knows groups too, and can hand a content over without starting it again. */
export default class OlderUserSwitcher extends Plugin {
  readonly _type = 'userswitcher';

  override initialize(): void {
    const { overlay } = globalConfig.value;
    // Anything but true ends here, without listeners or a popup.
    if (overlay.showUser !== true) return;
    const switcher = new UserSwitcher('pc_userswitch');
    showUser.value = true;
    enableUserSwitcher.value = overlay.enableUserSwitcher;
    EventBus.on('event:openUserSwitchingModal', ({ target }) => {
      if (enableUserSwitcher.value) switcher.open(target?.logPEEvent);
      else showToaster('info', 'User switch is disabled');
    });
    EventBus.on('event:showUser', ({ target }) => (showUser.value = target));
    // Differs from the event above by one letter's case, and also writes the value back into the
    // overlay settings.
    EventBus.on('event:showuser', ({ target }) => (showUser.value = overlay.showUser = target));
    EventBus.on('event:enableUserSwitcher', ({ target }) => {
      // The setting has the last word: an event can turn switching on only where the configuration
      // allows it.
      if (overlay.enableUserSwitcher) enableUserSwitcher.value = target;
      else console.warn('User switcher is disabled in appconfig');
    });
    addStyles(css);
    mountView(<ChildOrGroupPopup switcher={switcher} />);
    void switcher.loadUsers();
  }
}
