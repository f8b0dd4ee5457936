import { inject, Injectable } from '@angular/core';
import type { Content } from '@sdk';
import { ComingSoonMessageService } from '@src/services/coming-soon-message.service';
import { CommonUtilService } from '@src/services/common-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { PopoverService } from '@src/services/popover.service';
import { serverText } from '@src/texts';
import { oneAtATime } from '@src/util/one-at-a-time';
import { QvGenericPopoverComponent } from '../popups/qv-generic-popover/qv-generic-popover.component';

/** Tells that a unit has no lessons yet. */
@Injectable({ providedIn: 'root' })
export class ComingSoonNoticeService {
  private readonly commonUtil = inject(CommonUtilService);
  private readonly messages = inject(ComingSoonMessageService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);

  /** Settles when the notice is shown. */
  readonly show = oneAtATime(async (unit: Content) => {
    const page = this.navigation.url;
    const message = await this.messages.getComingSoonMessage(unit).catch(() => '');
    if (this.navigation.url !== page) return;
    const inputs = {
      qvPopoverHeading: this.commonUtil.translateMessage('CONTENT_COMMING_SOON'),
      qvPopoverMainTitle: message
        ? this.commonUtil.translateMessage(serverText(message))
        : this.commonUtil.translateMessage('CONTENT_IS_BEEING_ADDED', { content_name: unit.contentData.name }),
      actionsButtons: [{ btntext: this.commonUtil.translateMessage('OKAY'), btnClass: 'popover-color' }],
    };
    await this.popovers.showPopover(QvGenericPopoverComponent, inputs, { cssClass: 'qv-popover warning' });
  });
}
