/*
 * Draws a dark cover with a round hole over the scanner's tab and reports how it is closed. Two
 * seconds after its creation the icon's place is measured and set as a gradient. A tap on the
 * button or elsewhere goes through close, which tells the parent and records the tap. The parent
 * has to remove the cover, as it doesn't hide itself.
 */
import { ChangeDetectionStrategy, Component, DOCUMENT, inject, input, output, signal } from '@angular/core';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { screenTelemetry } from '@src/util/screen-telemetry';

/** After this time the tab bar stands in its place. */
const TAB_BAR_DELAY = 2000;

/** A dark screen with a hole over the scanner's tab, which tells what the scanner is for. */
@Component({
  selector: 'app-walkthrough',
  imports: [TranslatePipe],
  template: `
    <div class="bg" [style.background-image]="spotlight()"></div>
    <div class="text">
      <p>{{ 'TAP_SCAN' | translate: { '%s': appName() } }}</p>
      <p>{{ 'COACH_SCREEN' | translate }}</p>
      <button type="button" class="qv-btn qv-btn-normal qv-btn-outline-white" (click)="onConfirmationClicked($event)">
        {{ 'GOT_IT' | translate }}
      </button>
    </div>
  `,
  styleUrl: './walkthrough.component.scss',
  host: {
    id: 'backdrop',
    '(click)': 'qrWalkthroughBackdropClicked($event)',
  },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WalkthroughComponent {
  private readonly document = inject(DOCUMENT);
  private readonly telemetry = screenTelemetry(PageId.LIBRARY, Environment.ONBOARDING);

  readonly appName = input.required<string>();
  readonly closed = output();

  protected readonly spotlight = signal('');

  constructor() {
    setTimeout(() => this.placeSpotlight(), TAB_BAR_DELAY);
  }

  protected qrWalkthroughBackdropClicked(event: Event): void {
    event.preventDefault();
    this.close(event, InteractSubtype.WALKTHROUGH_BACKDROP_CLICKED);
  }

  protected onConfirmationClicked(event: Event): void {
    this.close(event, InteractSubtype.WALKTHROUGH_CONFIRMATION_CLICKED);
  }

  private close(event: Event, subtype: InteractSubtype): void {
    // The button lies inside the host, which listens for clicks too; without this a tap on it
    // would bubble up and close the cover a second time, as a backdrop tap.
    event.stopPropagation();
    this.closed.emit();
    this.telemetry.touched(subtype);
  }

  private placeSpotlight(): void {
    const icon = this.document.getElementById('qrScannerIcon')?.getBoundingClientRect();
    if (!icon) return;
    // Only the horizontal middle is measured: left 100 and width 40 give 120px. Both colour stops
    // lie at 30px, which makes the hole's edge sharp.
    const centre = `${icon.left + icon.width / 2}px 56px`;
    this.spotlight.set(`radial-gradient(circle at ${centre}, transparent 30px, rgb(0 0 0 / 90%) 30px)`);
  }
}
