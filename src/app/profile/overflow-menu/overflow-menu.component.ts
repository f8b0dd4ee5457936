/*
 * Shows the given text keys as translated buttons, and dismisses its own popover with the key and
 * the text of the tapped one. The opener can so tell the choice by its key, whatever the language.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { ownPopover } from '@src/app/components/popups/own-popover';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';

/** A short menu in a popover, which closes with the item that was tapped and its text. */
@Component({
  selector: 'app-overflow-menu',
  imports: [TranslatePipe],
  template: `
    @for (item of list(); track item) {
      @let text = item | translate;
      <button type="button" (click)="open(text, item)">{{ text }}</button>
    }
  `,
  styleUrl: './overflow-menu.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OverflowMenuComponent {
  readonly overlay = ownPopover<{ content: string; selectedItem: TextKey }>();

  /**
   * The template tracks the items by the key itself, so no key should occur twice.
   */
  readonly list = input<readonly TextKey[]>([]);

  open(content: string, selectedItem: TextKey): Promise<void> {
    return this.overlay.dismiss({ content, selectedItem });
  }
}
