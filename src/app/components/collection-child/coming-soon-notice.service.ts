/*
 * Shows a popover for a unit whose lessons are still to come. The text comes from the message
 * service when it has one for the unit, and otherwise from a translated sentence that names the
 * unit. The page is watched while the message is fetched, and nothing is shown once the user has
 * left it.
 */
import { inject, Injectable } from '@angular/core';
import type { Content } from '@sdk';
import { ComingSoonMessageService } from '@src/services/coming-soon-message.service';
import { NavigationService } from '@src/services/navigation.service';
import { PopoverService } from '@src/services/popover.service';
import { TextService } from '@src/services/text.service';
import { serverText } from '@src/texts';
import { oneAtATime } from '@src/util/one-at-a-time';
import { QvGenericPopoverComponent } from '../popups/qv-generic-popover/qv-generic-popover.component';

/** Tells that a unit has no lessons yet. */
@Injectable({ providedIn: 'root' })
export class ComingSoonNoticeService {
  private readonly texts = inject(TextService);
  private readonly messages = inject(ComingSoonMessageService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);

  /** Settles when the notice is shown. */
  readonly show = oneAtATime(async (unit: Content) => {
    // Has to come before the request, so that leaving the page during the wait is noticed.
    const hasLeft = this.navigation.watchPage();
    // A failed request is swallowed here, so the notice still appears, with the general sentence.
    const message = await this.messages.getComingSoonMessage(unit).catch(() => '');
    if (hasLeft()) return;
    const inputs = {
      qvPopoverHeading: this.texts.translateMessage('CONTENT_COMMING_SOON'),
      qvPopoverMainTitle: message
        ? this.texts.translateMessage(serverText(message))
        : this.texts.translateMessage('CONTENT_IS_BEEING_ADDED', { content_name: unit.contentData.name }),
      actionsButtons: [{ btntext: this.texts.translateMessage('OKAY'), btnClass: 'popover-color' }],
    };
    await this.popovers.showPopover(QvGenericPopoverComponent, inputs, { cssClass: 'qv-popover warning' });
  });
}
