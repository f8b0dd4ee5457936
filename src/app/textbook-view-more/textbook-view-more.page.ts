/*
 * Shows the textbooks that the navigation state brings along as a list of cards, and opens the
 * tapped one if it can be reached. The books themselves aren't fetched here. The content service
 * is asked just for the textbooks on the phone, and the identifiers found are laid over the list
 * as isAvailableLocally. That reading starts from the whileShown callback, from the
 * 'savedResources:update' topic and from finished imports; the signal it fills makes the computed
 * list follow.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TextBookCardComponent } from '@src/app/components/text-book-card/text-book-card.component';
import { ContentType, Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import type { Textbook } from '@src/app/resources/textbook-shelves';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { AppHeaderService } from '@src/services/app-header.service';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import { newestOnly } from '@src/util/newest-only';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { tappedObject } from '@src/util/tapped-object';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { albums } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import type { TextbookViewMoreNavState } from './nav-state';

addIcons({ albums });

/** All textbooks of one subject, of which the library's home shows three. */
@Component({
  selector: 'app-textbook-view-more',
  imports: [IonContent, IonIcon, TextBookCardComponent],
  template: `
    <ion-content>
      <div class="qv-textbook-container">
        <div class="qv-textbook-title-container">
          <ion-icon class="textbook-icon" name="albums" aria-hidden="true" />
          <h1 class="textbook-title">{{ navParams.subjectName }}</h1>
        </div>
        @for (item of textbooks(); track item.identifier) {
          <button type="button" (click)="navigateToDetailPage(item, $index)">
            <app-text-book-card layoutName="textbook" [content]="item" />
          </button>
        }
      </div>
    </ion-content>
  `,
  styles: `
    h1 {
      margin: 0;
    }
    button {
      display: block;
      width: 100%;
      padding: 0;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TextbookViewMorePage {
  private readonly header = inject(AppHeaderService);
  private readonly toasts = inject(ToastService);
  private readonly navigation = inject(NavigationService);
  private readonly pictures = inject(CardPictureService);
  private readonly telemetry = screenTelemetry(PageId.LIBRARY, Environment.HOME);
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly watch = inject(DownloadWatchService);
  protected readonly navParams = this.navigation.state<TextbookViewMoreNavState>();

  /** What is on the phone; until that is read, the list knows how it was when it was made. */
  private readonly onPhone = signal<ReadonlySet<string> | undefined>(undefined);
  /**
   * The books are copied, not changed, as the objects belong to the navigation state. With books a
   * and b and the set {b}, a gets false and b true, whatever they said before. An empty set is
   * truthy as well and marks every book as absent; just undefined leaves the list as it came.
   */
  protected readonly textbooks = computed(() => {
    const onPhone = this.onPhone();
    const textbooks = this.navParams.content ?? [];
    return onPhone
      ? textbooks.map((each) => ({ ...each, isAvailableLocally: onPhone.has(each.identifier) }))
      : textbooks;
  });
  private readonly nextRead = newestOnly();

  constructor() {
    whileShown((visit) => {
      this.header.showHeaderWithBackButton();
      visit.onTopic('savedResources:update', () => this.readPhone());
      visit.add(this.watch.imported$.subscribe(() => this.readPhone()));
      void this.readPhone();
    });
  }

  /**
   * Without content there is nothing to list and no other source for it, so the page goes back. An
   * empty array passes this test and leaves the title alone on the screen.
   */
  ionViewDidEnter(): void {
    if (!this.navParams.content) void this.navigation.back(1, RouterLinks.RESOURCES);
  }

  /**
   * The touch is reported before the check of reach, so a tap that ends in the offline warning is
   * counted too. The position counts from zero: the third book reports 2.
   */
  protected navigateToDetailPage(content: Textbook, positionClicked: number): void {
    const values = { sectionName: content.subject, positionClicked };
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, { object: tappedObject(content), values });
    if (this.pictures.isInReach(content)) void this.navigation.open(RouterLinks.COLLECTION_DETAIL_QRX, { content });
    else this.toasts.showToast('OFFLINE_WARNING_QRXUI_1', { cssClass: 'toastHeader', position: 'top' });
  }

  /**
   * Callers don't wait for this, so a failure has to end here. The set of the last successful
   * reading then stays in use.
   */
  private async readPhone(): Promise<void> {
    // Taken before the request starts, so that overlapping readings are ranked by their start and
    // not by their answer. A slow early answer could otherwise replace a newer one.
    const isOutdated = this.nextRead();
    try {
      const found = await firstValueFrom(this.contents.getContents({ contentTypes: [ContentType.TEXTBOOK] }));
      if (!isOutdated()) this.onPhone.set(new Set(found.map(({ identifier }) => identifier)));
    } catch (error) {
      console.error('The books on the phone were not read', error);
    }
  }
}
