import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';

/** A kind of content, and the types that belong to it. */
export interface MimeTypePill {
  name: TextKey;
  value: readonly string[];
  icon?: 'book' | 'play' | 'doc' | 'touch';
}

/** The kinds that every row has. */
export const VIDEOS: MimeTypePill = {
  name: 'VIDEOS',
  value: ['video/mp4', 'video/x-youtube', 'video/webm'],
  icon: 'play',
};
export const INTERACTION: MimeTypePill = {
  name: 'INTERACTION',
  value: [
    'application/vnd.drovan.vkml-archive',
    'application/vnd.drovan.h5p-archive',
    'application/vnd.drovan.html-archive',
  ],
  icon: 'touch',
};

/** A row of kinds of content, of which one is chosen. */
@Component({
  selector: 'app-kind-pills',
  imports: [TranslatePipe],
  host: { class: 'qv-slider-pills-container' },
  template: `
    <div class="qv-pills-container" role="group" [attr.aria-label]="'KIND_OF_CONTENT' | translate">
      @for (pill of pills(); track pill.name) {
        @let isSelected = pill === selected();
        <button
          type="button"
          class="pill"
          [class.active]="isSelected"
          [attr.aria-pressed]="isSelected"
          (click)="picked.emit(pill)"
        >
          @if (pill.icon; as icon) {
            <img src="assets/imgs/{{ icon }}{{ isSelected ? '-active' : '' }}.svg" alt="" />
          }
          {{ pill.name | translate }}
        </button>
      }
    </div>
  `,
  styleUrl: './kind-pills.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class KindPillsComponent {
  readonly pills = input.required<readonly MimeTypePill[]>();
  readonly selected = input<MimeTypePill>();
  /** Also for a tap on the one that is chosen already. */
  readonly picked = output<MimeTypePill>();
}
