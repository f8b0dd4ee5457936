import { ChangeDetectionStrategy, Component } from '@angular/core';

/** The picture and the first lines of a card that is still loading. */
@Component({
  selector: 'qv-card-skeleton',
  template: `
    <div class="qv--card__main-area">
      <div class="qv--card__img"><div class="img-container loading-animation"></div></div>
      <div class="qv--card__info">
        <div class="qv--card--title loading-animation qv--card--highlighter"></div>
        <div class="qv--card__meta1">
          <div class="data_1 ellipsis loading-animation qv--card--highlighter" style="width: 60%"></div>
        </div>
      </div>
    </div>
  `,
  styleUrl: './card.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CardSkeletonComponent {}
