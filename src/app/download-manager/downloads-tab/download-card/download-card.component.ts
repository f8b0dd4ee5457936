/*
 * Draws one downloaded content as a card and passes the user's taps on as outputs. It keeps no
 * selection of its own: the parent sets isSelected and decides what follows from a tick, an
 * opening or a deletion.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { Content } from '@sdk';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { getContentImg } from '@src/util/content-image';
import { SubjectAndClassesComponent } from '../../subject-and-classes.component';

/** One download in the list. A view of its own, so that a tick checks one card and not a thousand. */
@Component({
  selector: 'app-download-card',
  imports: [FileSizePipe, SubjectAndClassesComponent, TranslatePipe],
  templateUrl: './download-card.component.html',
  styleUrl: './download-card.component.scss',
  host: {
    class: 'qv-card',
    role: 'group',
    '[attr.aria-label]': 'content().contentData.name',
    '[class.selected]': 'isSelected()',
  },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DownloadCardComponent {
  /**
   * A template reaches only the members of its class, so the imported function is held in a field.
   */
  protected readonly getContentImg = getContentImg;

  readonly content = input.required<Content>();
  readonly isSelected = input(false);

  readonly ticked = output();
  readonly opened = output();
  readonly deleteClicked = output();
}
