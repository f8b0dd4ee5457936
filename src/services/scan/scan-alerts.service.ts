import { inject, Injectable } from '@angular/core';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import type { TextKey } from '@src/texts';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { Events } from '../events.service';
import { PopoverService } from '../popover.service';
import { TextService } from '../text.service';
import { scanEnvironment } from './scan-telemetry';

interface ScannerAlert {
  messageKey: TextKey;
  /** The text was no code of ours, as against a code that has no content yet. */
  invalidContent?: boolean;
  /** "hide" leaves one way to go on. */
  cancelKey?: 'hide';
}

/** What the user is told of a scanned code that leads nowhere. */
@Injectable({ providedIn: 'root' })
export class ScanAlertsService {
  private readonly events = inject(Events);
  private readonly popovers = inject(PopoverService);
  private readonly telemetry = screenTelemetry(PageId.HOME, Environment.HOME);
  private readonly texts = inject(TextService);

  /** Tells that the code has no content yet. `source` is the page that scanned it. */
  async showContentComingSoonAlert(source?: PageId): Promise<void> {
    const where = { pageId: source, env: scanEnvironment(source) };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.QR_CODE_COMINGSOON, where);
    if (source !== PageId.PERMISSION) {
      return this.afterOnBoardQRErrorAlert('ERROR_CONTENT_NOT_FOUND', 'CONTENT_IS_BEING_ADDED');
    }
    const tryAgain = () => this.events.publish('event:showScanner', { pageName: source });
    await this.showScannerAlert({ messageKey: 'CONTENT_IS_BEING_ADDED', cancelKey: 'hide' }, { tryAgain });
  }

  /** The first start's alert, which fills the screen. It closes before either of the `actions` is taken. */
  async showScannerAlert(alert: ScannerAlert, actions: { tryAgain(): void; cancel?(): void }): Promise<void> {
    const component = import('@src/app/qrscanner-alert/qrscanner-alert.page').then((page) => page.QRScannerAlert);
    const closing = (action?: () => void) => () => void shown.then(({ dismiss }) => dismiss()).then(action);
    const callback = { tryAgain: closing(actions.tryAgain), cancel: closing(actions.cancel) };
    const shown = this.popovers.showPopover(
      component,
      { tryAgainKey: 'TRY_DIFF_QR', ...alert, callback },
      { cssClass: 'qr-alert-invalid' },
    );
    await shown;
  }

  /** Settles when the alert is shown: there is nothing to answer. */
  async afterOnBoardQRErrorAlert(heading: TextKey, message: TextKey): Promise<void> {
    const component = import('@src/app/components/popups/qv-generic-popover/qv-generic-popover.component').then(
      ({ QvGenericPopoverComponent }) => QvGenericPopoverComponent,
    );
    const inputs = {
      qvPopoverHeading: this.texts.translateMessage(heading),
      qvPopoverMainTitle: this.texts.translateMessage(message),
      actionsButtons: [{ btntext: this.texts.translateMessage('OKAY'), btnClass: 'qv-btn qv-btn-sm  qv-btn-tertiary' }],
    };
    await this.popovers.showPopover(component, inputs, { cssClass: 'qv-popover warning' });
  }
}
