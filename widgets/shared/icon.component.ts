import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { spriteAddress } from '../constants';

/** A symbol of the sprite. Its size is a class, such as `icon-svg--xs`. */
@Component({
  selector: 'qv-icon',
  template: '<svg class="icon icon-svg--primary"><use [attr.href]="address()" /></svg>',
  host: { class: 'icon-svg', 'aria-hidden': 'true' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class IconComponent {
  readonly symbol = input.required<string>();

  protected readonly address = computed(() => spriteAddress(this.symbol()));
}
