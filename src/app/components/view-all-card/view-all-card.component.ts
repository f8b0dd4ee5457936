/*
 * Shows a content's name, subjects and classes beside its picture, or beside an offline picture
 * when the content can't be had. Everything is computed from the one `content` input;
 * `CardPictureService` decides on both the picture and the reach, so this card holds no network
 * logic.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import type { Content } from '@sdk';
import { CSAPipe } from '@src/pipes/csa.pipe';
import { CardPictureService } from '@src/services/content/card-picture.service';

/** A content of a "view all" list. The list listens for taps. */
@Component({
  selector: 'app-view-all-card',
  imports: [CSAPipe],
  template: `
    <div class="qv-card" [class.offline]="isOffline()">
      <div class="img-container">
        @if (isOffline()) {
          <img src="assets/imgs/ic_offline_white_sm.png" alt="no-network" />
        } @else {
          <img [src]="image()" alt="content-logo" aria-hidden="true" loading="lazy" />
        }
      </div>
      <div class="qv-card-details">
        <div class="title">{{ data().name }}</div>
        <div class="grade_ellipsis info">
          <bdi>{{ data().subject | csa }}</bdi>
          @if (data().gradeLevel && data().subject) {
            <span class="separator-dot"></span>
          }
          <bdi>{{ data().gradeLevel }}</bdi>
        </div>
      </div>
    </div>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ViewAllCardComponent {
  /**
   * Needed whole, not just its `contentData`: the service takes the entire content to find the
   * picture and to judge its reach.
   */
  readonly content = input.required<Content>();
  /** Where the card stands. Lists may tell it; the card looks the same everywhere. */
  readonly type = input<string>();
  readonly sectionName = input<string>();
  readonly userId = input<string>();

  private readonly pictures = inject(CardPictureService);
  protected readonly data = computed(() => this.content().contentData);
  protected readonly image = computed(() => this.pictures.ofContent(this.content()));
  /**
   * Sets the class and picks the picture in the template, so the two can't disagree. While it is
   * true, `image` isn't read.
   */
  protected readonly isOffline = computed(() => !this.pictures.isInReach(this.content()));
}
