/*
 * Joins the configuration, the bus and the popup to one switcher. The configuration gives the
 * shared settings their first values, and events may change them later.
 */
import { EventBus } from '../../../core/event-bus';
import { enableUserSwitcher, globalConfig, showUser } from '../../../core/state';
import { Plugin } from '../../../player/plugin';
import { addStyles, mountView } from '../../../player/view';
import { UserSwitcher } from '../../user-switcher/user-switcher';
import { UserSwitchPopup } from './user-switch-popup';
import css from './user-switch-popup.css?inline';

/** The app's user switcher. It opens whenever it is asked to: its callers check whether switching is allowed. */
export default class PlayerUserSwitcher extends Plugin {
  readonly _type = 'userswitcher';

  override initialize(): void {
    const { overlay, appContext } = globalConfig.value;
    const switcher = new UserSwitcher('pc_qv_userswitch');
    showUser.value = overlay.showUser;
    enableUserSwitcher.value = overlay.enableUserSwitcher;
    // An event without a target leaves the flag undefined, so `open` takes its default, false.
    EventBus.on('event:openUserSwitchingModal', ({ target }) => switcher.open(target?.logPEEvent));
    EventBus.on('event:showUser', ({ target }) => (showUser.value = target));
    // The same request in another spelling; the names of events are told apart by case.
    EventBus.on('event:showuser', ({ target }) => (showUser.value = target));
    EventBus.on('event:enableUserSwitcher', ({ target }) => (enableUserSwitcher.value = target));
    addStyles(css);
    mountView(<UserSwitchPopup switcher={switcher} icon={(name) => this.resource(`renderer/assets/${name}`)} />);
    // Nothing waits for the list: `loadUsers` catches its own failures, and the popup is already
    // mounted.
    void switcher.loadUsers(appContext);
  }
}
