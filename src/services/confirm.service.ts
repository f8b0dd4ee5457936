import { inject, Injectable } from '@angular/core';
import { QvGenericPopoverComponent } from '@src/app/components/popups/qv-generic-popover/qv-generic-popover.component';
import type { TextKey } from '@src/texts';
import { PopoverService } from './popover.service';
import { TextService } from './text.service';

export interface Question {
  heading: TextKey;
  text: TextKey;
  /** Fills the placeholder of either. */
  about?: string | number;
  yes?: TextKey;
}

/** Asks before a step that the user can't simply take back. */
@Injectable({ providedIn: 'root' })
export class ConfirmService {
  private readonly texts = inject(TextService);
  private readonly popovers = inject(PopoverService);

  /** True only for the button that agrees: every other way to close the popup is a no. */
  async confirm({ heading, text, about, yes = 'YES' }: Question): Promise<boolean> {
    const inputs = {
      qvPopoverHeading: this.texts.translateMessage(heading, about),
      qvPopoverMainTitle: this.texts.translateMessage(text, about),
      actionsButtons: [
        { btntext: this.texts.translateMessage('CANCEL'), btnClass: 'qv-btn qv-btn-sm qv-btn-outline-info' },
        { btntext: this.texts.translateMessage(yes), btnClass: 'popover-color' },
      ],
    };
    const answer = await this.popovers.openPopover(QvGenericPopoverComponent, inputs, { cssClass: 'qv-popover info' });
    return answer?.isLeftButtonClicked === false;
  }
}
