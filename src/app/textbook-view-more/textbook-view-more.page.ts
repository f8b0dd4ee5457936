import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TextBookCardComponent } from '@src/app/components/text-book-card/text-book-card.component';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import type { Textbook } from '@src/app/resources/textbook-shelves';
import { AppHeaderService } from '@src/services/app-header.service';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { tappedObject } from '@src/util/tapped-object';
import { addIcons } from 'ionicons';
import { albums } from 'ionicons/icons';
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
          <h2 class="textbook-title">{{ navParams.subjectName }}</h2>
        </div>
        @for (item of navParams.content; track item.identifier) {
          <button type="button" (click)="navigateToDetailPage(item, $index)">
            <app-text-book-card layoutName="textbook" [content]="item" />
          </button>
        }
      </div>
    </ion-content>
  `,
  styles: `
    h2 {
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
  protected readonly navParams = this.navigation.state<TextbookViewMoreNavState>();

  ionViewWillEnter(): void {
    this.header.showHeaderWithBackButton();
  }

  ionViewDidEnter(): void {
    if (!this.navParams.content) void this.navigation.back(1, RouterLinks.RESOURCES);
  }

  protected navigateToDetailPage(content: Textbook, positionClicked: number): void {
    const values = { sectionName: content.subject, positionClicked };
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, { object: tappedObject(content), values });
    if (this.pictures.isInReach(content)) void this.navigation.open(RouterLinks.COLLECTION_DETAIL_QRX, { content });
    else this.toasts.showToast('OFFLINE_WARNING_QRXUI_1', { cssClass: 'toastHeader', position: 'top' });
  }
}
