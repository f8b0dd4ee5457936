/*
 * Turns a lesson's metadata into rows for the template. Whether the details are unfolded is the
 * parent's to keep: it passes `showMoreFlag` in and hears of taps through `toggled`, and tapped
 * links leave through `linkTapped`.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { ContentData } from '@sdk';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { appNameSignal } from '@src/util/app-name-signal';
import { addIcons } from 'ionicons';
import { chevronUp } from 'ionicons/icons';
import { type DetailRow, detailRows, joined } from './detail-rows';

addIcons({ chevronUp });

/** A description of no more letters than this isn't a reason to offer more. */
const SHORT = 10;

/** A lesson's description and board, with its details folded below them. */
@Component({
  selector: 'app-content-about',
  imports: [IonIcon, TranslatePipe],
  templateUrl: './content-about.component.html',
  styleUrl: './content-about.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContentAboutComponent {
  readonly contentData = input.required<ContentData>();
  readonly showMoreFlag = input(false);
  readonly toggled = output();
  readonly linkTapped = output<string>();

  private readonly appName = appNameSignal();

  /**
   * Ten letters of description aren't enough and eleven are; a class or a subject is enough
   * without any description.
   */
  protected readonly hasMore = computed(() => {
    const { description, gradeLevel, subject } = this.contentData();
    return (description?.length ?? 0) > SHORT || !!gradeLevel || !!subject;
  });

  /**
   * The board stays in view while the rest is folded, so it is added here and not in `detailRows`.
   * No board, no row.
   */
  protected readonly rows = computed<DetailRow[]>(() => {
    const board = joined(this.contentData().board);
    return [
      ...(board ? [{ title: 'BOARD', value: board } as const] : []),
      ...(this.showMoreFlag() ? detailRows(this.contentData(), this.appName()) : []),
    ];
  });
}
