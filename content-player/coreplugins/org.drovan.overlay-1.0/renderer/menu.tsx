/*
 * Draws the menu button, the menu with its entries, and the teacher's note. What is shown derives
 * from the signals of the controller and the shared state, so a change of a signal redraws it.
 * Taps go back to the controller, which alters those signals and records the touch.
 */
import type { ComponentChildren } from 'preact';
import { content, currentUser, globalConfig, muted, showUser } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { focusOnShow, iconUrl } from '../../../player/view';
import { navigationLayout } from '../../navigation/navigation-button';
import { Pelma } from '../../org.drovan.pelma-1.0/renderer/pelma';
import type { OverlayController } from './overlay-controller';

interface Props {
  controller: OverlayController;
}

/**
 * The button and the backdrop stay in the page and are only hidden, while the entries and the note
 * are created afresh each time they are shown, which lets them take the focus again. The note
 * needs an open menu, a stage with instructions and the request to show it, so it vanishes when
 * any of these ends.
 */
export function Menu({ controller }: Props) {
  const isOpen = controller.menuOpened.value;
  const isInBar = navigationLayout.value === 'top';
  // Used only outside the bar; inside it the icon is the same with or without users.
  const ownIcon = showUser.value ? 'menu_icon.png' : 'menu_icon_old.png';
  const note = controller.stageData.value?.params?.instructions;
  return (
    <>
      <button
        class={isInBar ? 'pc-menu-button pc-in-bar' : 'pc-menu-button'}
        aria-label={AppLables.menu}
        hidden={isOpen}
        onClick={() => controller.openMenu()}
      >
        <img src={iconUrl(isInBar ? 'menu.png' : ownIcon)} alt="" />
      </button>
      <div class="pc-backdrop" hidden={!isOpen} onClick={() => controller.hideMenu()} />
      <div class={isOpen ? 'pc-menu pc-menu-open' : 'pc-menu'}>{isOpen && <Entries controller={controller} />}</div>
      {isOpen && note && controller.isNoteShown.value && (
        <div class="pc-card pc-note" role="dialog" aria-label={AppLables.instructions} tabIndex={-1} ref={focusOnShow}>
          <img src={iconUrl('icn_teacherinfo.png')} alt="" />
          <p dir="auto">{note}</p>
          <button aria-label={AppLables.close} onClick={() => controller.showNote(false)}>
            <img src={iconUrl('icn_done.png')} alt="" />
          </button>
        </div>
      )}
    </>
  );
}

/**
 * The sound entry names the present state, not what a tap will do: while muted it shows the muted
 * icon and the "sound off" label. The user entry appears only where users are shown.
 */
function Entries({ controller }: Props) {
  // May be absent from the configuration. The note entry is then offered, and only a menu section
  // that does not enable it removes it. Without instructions for the stage it is offered but
  // disabled.
  const { menu } = globalConfig.value.overlay;
  return (
    <nav aria-label={AppLables.menu} tabIndex={-1} ref={focusOnShow}>
      <h1 dir="auto">{content.value.name}</h1>
      <Entry icon="icn_replay.png" onClick={() => controller.replayContent()}>
        {AppLables.replay}
      </Entry>
      {showUser.value && (
        <Entry icon="avatar_anonymous.png" onClick={() => controller.openUserSwitchingModal()}>
          {currentUser.value?.handle} <small>{AppLables.change}</small>
        </Entry>
      )}
      <Entry icon={muted.value ? 'audio_mute_icon.png' : 'audio_icon.png'} onClick={() => controller.toggleMute()}>
        {muted.value ? AppLables.soundOff : AppLables.soundOn}
      </Entry>
      {(!menu || menu.showTeachersInstruction) && (
        <Entry
          icon="icn_teacher.png"
          disabled={!controller.stageData.value?.params?.instructions}
          onClick={() => controller.showNote(true)}
        >
          {AppLables.instructions}
        </Entry>
      )}
      <Pelma />
    </nav>
  );
}

/**
 * The image has an empty alternative text, so the button is named by its children alone.
 */
function Entry(props: { icon: string; disabled?: boolean; onClick(): void; children: ComponentChildren }) {
  return (
    <button disabled={props.disabled} onClick={props.onClick}>
      <img src={iconUrl(props.icon)} alt="" />
      <span>{props.children}</span>
    </button>
  );
}
