/*
 * Lays out the controls over the content, the menu, and the popup that judges an answer. It keeps
 * no state: the controller's signals decide what is drawn, and most taps call the controller.
 * Reload is the exception, as it goes straight to the bus.
 */
import { EventBus } from '../../../core/event-bus';
import { globalConfig } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { focusOnShow, iconUrl } from '../../../player/view';
import { NavigationButton } from '../../navigation/navigation-button';
import { Menu } from './menu';
import type { OverlayController } from './overlay-controller';

export function Overlay({ controller, closeIcon }: { controller: OverlayController; closeIcon: string }) {
  const submit = controller.submit.value;
  const canSubmit = submit !== 'disable';
  // The controls are inert while the menu or a popup is open, so they take neither taps nor focus.
  // The menu and the popup stand outside that element and stay usable. Reload needs both the
  // configuration and its signal, whereas the close button follows its signal alone.
  return (
    <>
      <div class="pc-controls" inert={controller.menuOpened.value || !!controller.popup.value}>
        <NavigationButton direction="previous" />
        <NavigationButton direction="next" />
        {submit !== 'off' && (
          <button class="pc-submit" disabled={!canSubmit} onClick={() => controller.defaultSubmit()}>
            <img src={iconUrl(canSubmit ? 'submit_enable.png' : 'submit_disable.png')} alt="" />
            {AppLables.submit}
          </button>
        )}
        {globalConfig.value.overlay.showReload && controller.showReload.value && (
          <button class="pc-reload" aria-label={AppLables.reload} onClick={() => EventBus.dispatch('actionReload')}>
            <img src={iconUrl('icn_replayaudio.png')} alt="" />
          </button>
        )}
        {controller.showContentClose.value && (
          <button class="pc-close" aria-label={AppLables.close} onClick={() => controller.closeContent()}>
            <img src={closeIcon} alt="" />
          </button>
        )}
      </div>
      <Menu controller={controller} />
      {controller.popup.value && <FeedbackPopup controller={controller} />}
    </>
  );
}

function FeedbackPopup({ controller }: { controller: OverlayController }) {
  // The popup is created only while one is set, so anything other than "goodJob" here means
  // "tryAgain".
  const isRight = controller.popup.value === 'goodJob';
  // Only a tap on the backdrop itself closes the popup. Clicks inside the card bubble up to it
  // too, and without the comparison a tap on "Next" would record a second closing.
  return (
    <div class="pc-backdrop" onClick={(event) => event.target === event.currentTarget && controller.hidePopup()}>
      <div
        class="pc-card pc-feedback"
        role="dialog"
        aria-label={isRight ? AppLables.goodJob : AppLables.tryAgain}
        tabIndex={-1}
        ref={focusOnShow}
      >
        <img src={iconUrl(isRight ? 'banner3.png' : 'banner_retry.png')} alt="" />
        <img class="pc-feedback-mark" src={iconUrl(isRight ? 'check.png' : 'retry.png')} alt="" />
        <div class="pc-actions">
          <button class={isRight ? 'pc-button' : 'pc-button pc-outline'} onClick={() => controller.moveToNextStage()}>
            {AppLables.next}
          </button>
          {!isRight && (
            <button class="pc-button" onClick={() => controller.retryAssessment()}>
              {AppLables.tryAgain}
            </button>
          )}
        </div>
      </div>
    </div>
  );
}
