/*
 * Draws the dialog in which a child or a group is picked, from the shared user list and the state
 * of the switcher it is given. It holds no state itself: taps call the switcher, and the
 * switcher's values decide whether it is open and who is marked.
 */
import type { PlayerUser } from '@platform/player/types';
import { userList } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { iconUrl } from '../../../player/view';
import { Modal } from '../../modal';
import { Avatar } from '../../user-switcher/avatar';
import type { UserSwitcher } from '../../user-switcher/user-switcher';

export function ChildOrGroupPopup({ switcher }: { switcher: UserSwitcher }) {
  if (!switcher.isOpen.value) return null;
  // Both lists use this card. A tap hands over the whole user, while the pressed state comes from
  // comparing uids with the marked one.
  const card = (user: PlayerUser) => (
    <button
      key={user.uid}
      aria-pressed={user.uid === switcher.markedUid.value}
      onClick={() => switcher.selectUser(user)}
    >
      <Avatar user={user} />
      <span dir="auto">{user.handle}</span>
    </button>
  );
  // A user without the flag counts as a child, so each one lands in exactly one of the two lists.
  // Only the groups have a text for when there are none.
  const children = userList.value.filter((user) => !user.isGroupUser);
  const groups = userList.value.filter((user) => user.isGroupUser);
  return (
    <Modal class="child-or-group" label={AppLables.userSwitcherTitle} onClose={() => switcher.close()}>
      <header>
        <h1>{AppLables.userSwitcherTitle}</h1>
        <button aria-label="Close" onClick={() => switcher.close()}>
          ×
        </button>
      </header>
      <section>
        <h2>{AppLables.child}</h2>
        <div id="userSlider">{children.map(card)}</div>
      </section>
      <section>
        <h2>{AppLables.group}</h2>
        <div id="groupSlider">{groups.length ? groups.map(card) : <p>{AppLables.groupFallback}</p>}</div>
      </section>
      <footer>
        <button class="pc-button pc-outline" onClick={() => switcher.replayContent()}>
          <img src={iconUrl('replay_icon.png')} alt="" />
          {AppLables.replay}
        </button>
        <button class="pc-button" onClick={() => switcher.continueContent()}>
          {AppLables.continue}
        </button>
      </footer>
    </Modal>
  );
}
