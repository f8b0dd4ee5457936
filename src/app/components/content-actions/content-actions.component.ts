/*
 * Draws a menu with one button, reports the tap to telemetry and closes its own popover with the
 * choice. The inputs serve only that telemetry.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { CorrelationData, Rollup } from '@sdk';
import { Environment, InteractSubtype, type PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { type ContentLike, ContentUtil } from '@src/util/content-util';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { ownPopover } from '../popups/own-popover';

/** The menu of a course's page. It only hands the choice back: the page asks, and leaves the batch. */
@Component({
  selector: 'app-content-actions',
  imports: [TranslatePipe],
  template: `<button type="button" (click)="unenroll()">{{ 'UNENROLL_FROM_COURSE' | translate }}</button>`,
  styleUrl: '../../profile/overflow-menu/overflow-menu.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContentActionsComponent {
  /**
   * Passed as a function because a required input can't be read yet while the fields are being set
   * up.
   */
  private readonly telemetry = screenTelemetry(() => this.pageName(), Environment.HOME);
  readonly overlay = ownPopover<{ unenroll: true }>();

  readonly content = input.required<ContentLike>();
  readonly pageName = input.required<PageId>();
  readonly objRollup = input<Rollup>();
  readonly corRelationList = input<CorrelationData[]>();

  constructor() {
    // Closes without a value, so the opener can tell going back from a choice to unenrol.
    this.overlay.onBack(() => this.overlay.dismiss());
  }

  protected unenroll(): Promise<void> {
    // Reported before the popover closes, and so as a tap on the choice, whether or not the user
    // goes through with leaving.
    this.telemetry.touched(InteractSubtype.UNENROL_CLICKED, {
      object: ContentUtil.getTelemetryObject(this.content()),
      rollup: this.objRollup(),
      correlation: this.corRelationList(),
    });
    return this.overlay.dismiss({ unenroll: true });
  }
}
