import { inject, Injectable, signal } from '@angular/core';
import type { Content } from '@sdk';
import { QvGenericPopoverComponent } from '@src/app/components/popups/qv-generic-popover/qv-generic-popover.component';
import { PopoverService } from '../popover.service';
import { TextService } from '../text.service';

/** The platform doesn't offer it any more. A book that is on the device keeps the status that it came with. */
export const isWithdrawn = ({ contentData }: Content): boolean => contentData.status === 'Retired';

/** Tells that a lesson or a book was withdrawn. */
@Injectable({ providedIn: 'root' })
export class WithdrawnNoticeService {
  private readonly popovers = inject(PopoverService);
  private readonly texts = inject(TextService);
  /** The identifiers of those of which the user was told. */
  private readonly told = signal<ReadonlySet<string>>(new Set());

  hasTold(identifier: string): boolean {
    return this.told().has(identifier);
  }

  /** Settles when the user has closed it. */
  async show(identifier: string): Promise<void> {
    this.told.update((told) => new Set([...told, identifier]));
    const inputs = {
      qvPopoverHeading: this.texts.translateMessage('CONTENT_NOT_AVAILABLE'),
      qvPopoverMainTitle: this.texts.translateMessage('CONTENT_RETIRED_BY_AUTHOR'),
      icon: { md: 'md-warning', ios: 'ios-warning' },
    };
    await this.popovers.openPopover(QvGenericPopoverComponent, inputs, { cssClass: 'qv-popover warning' });
  }
}
