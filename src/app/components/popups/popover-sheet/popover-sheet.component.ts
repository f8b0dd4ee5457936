import { AsyncPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { addIcons } from 'ionicons';
import { close, sad, warning } from 'ionicons/icons';
import { asDialog } from '../as-dialog';
import type { PopoverActionButton, PopoverIcon } from '../popover-types';

addIcons({ close, 'md-sad': sad, 'md-warning': warning });

/** What most popovers share: a title bar with a close button, an icon above their own content, and a row of buttons. */
@Component({
  selector: 'app-popover-sheet',
  imports: [AsyncPipe, IonIcon, TranslatePipe],
  templateUrl: './popover-sheet.component.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PopoverSheetComponent {
  readonly heading = input('');
  readonly showHeader = input(true);
  readonly icon = input<PopoverIcon | null>();
  readonly buttons = input<PopoverActionButton[]>([]);

  /** The close button was tapped. */
  readonly closed = output();
  /** An action button was tapped: its place in the list. */
  readonly tapped = output<number>();

  constructor() {
    asDialog(this.heading);
  }
}
