import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Content } from '@sdk';
import { CSAPipe } from '@src/pipes/csa.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { addIcons } from 'ionicons';
import { cloudDownloadOutline, shareSocialOutline, star, trashOutline } from 'ionicons/icons';
import { ContentIconComponent } from '../collection-child/content-icon.component';
import { PbHorizontalComponent } from '../pb-horizontal/pb-horizontal.component';

addIcons({ cloudDownloadOutline, shareSocialOutline, star, trashOutline });

/** The head of a textbook's page: what the book is, and what can be done with it. It only draws, and reports taps. */
@Component({
  selector: 'app-detail-card',
  imports: [ContentIconComponent, CSAPipe, IonIcon, PbHorizontalComponent, TranslatePipe],
  templateUrl: './detail-card.component.html',
  styleUrl: './detail-card.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DetailCardComponent {
  /** Absent while it is on its way. */
  readonly contentDetail = input<Content>();
  readonly showDownloadBtn = input(false);
  /** A collection inside another one has no download of its own. */
  readonly isDepthChild = input(false);
  readonly isDownloadStarted = input(false);
  readonly queuedIdentifiers = input<readonly string[]>([]);
  readonly currentCount = input(0);

  readonly downloadAllContent = output();
  /** The tap on "remove". */
  readonly showOverflowMenuEvent = output();
  readonly shareEvent = output();

  protected readonly progress = computed(() =>
    Math.round((100 * this.currentCount()) / (this.queuedIdentifiers().length || 1)),
  );
}
