/*
 * Shows how far a download has come, with a button to cancel it. At 99 the text ends in '99 %'
 * above the bar and the button; from 100 on only the loading text remains, so there is nothing
 * left to cancel.
 */
import { ChangeDetectionStrategy, Component, input, type Signal } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { PbHorizontalComponent } from '../pb-horizontal/pb-horizontal.component';
import { ownPopover } from '../popups/own-popover';

/** Covers the screen while a course that is to be resumed comes to the device. Closing it cancels that. */
@Component({
  selector: 'app-resume-overlay',
  imports: [PbHorizontalComponent, TranslatePipe],
  template: `
    @let percent = downloadPercentage()();
    <p>{{ 'LOADING_CONTENT' | translate }} {{ percent < 100 ? percent + ' %' : '' }}</p>
    @if (percent < 100) {
      <app-pb-horizontal [progress]="percent" />
      <button type="button" class="qv-btn qv-btn-sm qv-btn-outline-info" (click)="overlay.dismiss()">
        {{ 'CANCEL' | translate }}
      </button>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: 1fr;
      gap: 16px;
      align-content: center;
      padding: 32px;
      text-align: center;
    }
    button {
      justify-self: center;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ResumeOverlayComponent {
  readonly overlay = ownPopover();
  /**
   * The input holds a signal, which the template reads with a second call. The opener passes it
   * once, and the percentage then moves without the input being set again.
   */
  readonly downloadPercentage = input.required<Signal<number>>();
}
