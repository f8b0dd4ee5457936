/*
 * Lends course screens the SDK's progress calculation and opens the credits popover, keeping no
 * state between calls.
 */
import { inject, Injectable } from '@angular/core';
import type { CorrelationData, Rollup } from '@sdk';
import { completionPercentage } from '@sdk/course/completion-percentage';
import { type Credited, ViewCreditsComponent } from '@src/app/components/popups/view-credits/view-credits.component';
import type { PageId } from '@src/app/constants';
import { PopoverService } from './popover.service';

/** Small helpers of the course screens. Their downloads are ordered through `ImportRequestService`. */
@Injectable({ providedIn: 'root' })
export class CourseUtilService {
  private readonly popovers = inject(PopoverService);

  /**
   * Holds the function itself, not a result, so arguments and answer are exactly those of
   * `completionPercentage`.
   */
  readonly getCourseProgress = completionPercentage;

  /** Settles when the credits are shown. */
  async showCredits(
    content: Credited,
    pageId: PageId,
    rollUp?: Rollup,
    correlation?: CorrelationData[],
  ): Promise<void> {
    // The parameter names become the keys handed to the popover, so renaming one changes what
    // `ViewCreditsComponent` is given.
    const inputs = { content, pageId, rollUp, correlation };
    await this.popovers.showPopover(ViewCreditsComponent, inputs, { cssClass: 'qv-popover view-credits' });
  }
}
