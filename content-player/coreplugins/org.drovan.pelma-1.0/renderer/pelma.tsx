import { AppLables } from '../../../core/texts';
import { isInApp } from '../../../host/page';
import { leaveByButton } from '../../../player/exit';
import { iconUrl } from '../../../player/view';

/** Leaves the player. Without an app there is nowhere to go. */
export function Pelma() {
  return (
    <button class={isInApp ? 'pelma-home' : 'pelma-home icon-opacity'} disabled={!isInApp} onClick={leaveByButton}>
      <img src={iconUrl('icn_home.png')} alt="" />
      <span>{AppLables.exit}</span>
    </button>
  );
}
