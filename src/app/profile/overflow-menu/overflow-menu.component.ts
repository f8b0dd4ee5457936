import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ownPopover } from '@src/app/components/popups/own-popover';

/** A short menu in a popover, which closes with the item that was tapped and its text. */
@Component({
  selector: 'app-overflow-menu',
  imports: [TranslatePipe],
  template: `
    @for (item of list(); track item) {
      @let text = item | translate;
      <button type="button" class="ellipsis" (click)="open(text, item)">{{ text }}</button>
    }
  `,
  styleUrl: './overflow-menu.component.scss',
})
export class OverflowMenuComponent {
  private readonly overlay = ownPopover();

  /** Translation keys. */
  readonly list = input<readonly string[]>([]);

  open(content: string, selectedItem: string): Promise<void> {
    return this.overlay.dismiss({ content, selectedItem });
  }
}
