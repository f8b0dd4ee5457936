import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/** Stands in for a text or a picture that is still on its way. */
@Component({
  selector: 'app-skeleton-item',
  host: {
    'aria-hidden': 'true',
    '[style.width]': "width() || '100%'",
    '[style.height]': "height() || '16px'",
    '[style.border-radius]': 'radius()',
  },
  template: '',
  styleUrl: './skeleton-item.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SkeletonItemComponent {
  readonly width = input('');
  readonly height = input('');
  readonly radius = input('');
}
