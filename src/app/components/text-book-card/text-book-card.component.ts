import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { CSAPipe } from '@src/pipes/csa.pipe';
import { NetworkService } from '@src/services/network.service';
import { getContentImg } from '@src/util/content-image';

/** What a card shows of a content. */
export interface CardContent {
  name?: string;
  courseName?: string;
  courseLogoUrl?: string;
  appIcon?: string;
  subject?: string | string[];
  gradeLevel?: string | string[];
  board?: string | string[];
  isAvailableLocally?: boolean;
}

/** A textbook or lesson as a row of a list. The list listens for taps. */
@Component({
  selector: 'app-text-book-card',
  imports: [CSAPipe],
  templateUrl: './text-book-card.component.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TextBookCardComponent {
  readonly content = input<CardContent>();
  readonly layoutName = input<'textbook' | 'search' | 'explore'>();

  private readonly network = inject(NetworkService);
  protected readonly image = computed(() => getContentImg(this.content() ?? {}));
  /** Neither on the phone nor to be had now. Other lists than those of textbooks show what the server has anyway. */
  protected readonly isOffline = computed(
    () =>
      this.layoutName() === 'textbook' &&
      !this.content()?.isAvailableLocally &&
      !this.network.networkInfo().isNetworkAvailable,
  );
}
