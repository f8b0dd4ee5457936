/*
 * Shows the users as cards while the switcher is open. A tap on a card only picks the user; the
 * switch itself waits for the button in the footer, which also starts the content again.
 * Everything that changes is held by the switcher and the shared list, so the popup has no state
 * of its own.
 */
import type { PlayerUser } from '@platform/player/types';
import { userList } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { Modal } from '../../modal';
import { Initial } from '../../user-switcher/initial';
import type { UserSwitcher } from '../../user-switcher/user-switcher';

export function UserSwitchPopup({ switcher, icon }: { switcher: UserSwitcher; icon(name: string): string }) {
  if (!switcher.isOpen.value) return null;
  return (
    <Modal class="user-switch" label={AppLables.users} onClose={() => switcher.close()}>
      <header>
        <h1>{AppLables.users}</h1>
        <button onClick={() => switcher.close()}>
          <img src={icon('Grey_close.png')} alt={AppLables.close} />
        </button>
      </header>
      <div class="user-cards">
        {userList.value.map((user) => {
          // Before a tap this is the current user, although `selectedUser` is still empty; the
          // button therefore offers a replay.
          const isMarked = user.uid === switcher.markedUid.value;
          return (
            <button key={user.uid} aria-pressed={isMarked} onClick={() => switcher.selectUser(user)}>
              <Initial name={user.handle} />
              <span class="user-words">
                <strong>{user.handle}</strong> <small>{gradesOf(user)}</small>
              </span>
              {isMarked && <img src={icon('checkmark.png')} alt="" />}
            </button>
          );
        })}
      </div>
      <footer>
        <button class="pc-button" onClick={() => switcher.replayContent()}>
          {switcher.selectedUser.value ? AppLables.play : AppLables.replay}
        </button>
      </footer>
    </Modal>
  );
}

/** The app's own profiles have the names of their grades in `gradeValue`. */
function gradesOf({ grade, gradeValueMap, gradeValue }: PlayerUser): string {
  // Without grades nothing is shown, even if there are names for them.
  if (!grade?.length) return '';
  // An empty `gradeValueMap` still wins over `gradeValue`; the raw grades are then joined instead,
  // so `['Class 1', 'Class 2']` becomes "Class 1, Class 2".
  const names = Object.values(gradeValueMap ?? gradeValue ?? {});
  return (names.length ? names : grade).join(', ');
}
