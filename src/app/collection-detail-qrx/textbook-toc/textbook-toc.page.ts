/*
 * Lists the units of a book and hands the chosen one to the screen below. The tree comes in
 * through the navigation state; the choice goes out through `TextbookTocService`, because going
 * back carries no state. Entering clears an older choice, choosing sets a new one and then goes
 * back, and leaving in another way hands over nothing.
 */
import { ChangeDetectionStrategy, Component, ElementRef, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Content } from '@sdk';
import { CollectionChildComponent } from '@src/app/components/collection-child/collection-child.component';
import { ComingSoonNoticeService } from '@src/app/components/collection-child/coming-soon-notice.service';
import { Environment, EventTopics, ImpressionSubtype, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { NavigationService } from '@src/services/navigation.service';
import { isUnit } from '@src/util/content-tree';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { alertCircleOutline } from 'ionicons/icons';
import type { TextbookTocNavState } from '../nav-state';
import { TextbookTocService } from '../textbook-toc-service';

addIcons({ alertCircleOutline });

/** All units of a book, to jump to one of them on the screen below. */
@Component({
  selector: 'textbook-toc',
  imports: [CollectionChildComponent, IonContent, IonIcon, TranslatePipe],
  templateUrl: './textbook-toc.page.html',
  styleUrl: './textbook-toc.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TextBookTocPage {
  private readonly comingSoon = inject(ComingSoonNoticeService);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly selection = inject(TextbookTocService);
  private readonly telemetry = screenTelemetry(PageId.TEXTBOOK_TOC, Environment.HOME);
  protected readonly cards = inject(CardPictureService);
  private readonly state = this.navigation.state<TextbookTocNavState>();

  protected readonly isUnit = isUnit;
  protected readonly childrenData = this.state.childrenData;
  /**
   * The title only decides whether a unit is marked; which one is decided by the index, so units
   * with the same title aren't confused. The index may be text: "0" becomes 0 and gives the first
   * node. A missing index becomes NaN, finds nothing and marks nothing.
   */
  protected readonly currentUnitId = this.state.stckyUnitTitle
    ? this.state.latestParentNodes?.[Number(this.state.stckyindex)]?.identifier
    : undefined;

  constructor() {
    whileShown((visit) => this.enter(visit));
    onBack((isNavBack) => {
      this.telemetry.back(isNavBack);
      return this.navigation.back();
    });
  }

  /**
   * Ionic calls this after the transition, when the list has its size and can scroll. The marked
   * unit is found by its `aria-current` attribute, so the scrolling depends on that attribute
   * being rendered. Without a marked unit nothing moves.
   */
  ionViewDidEnter(): void {
    this.page.querySelector('[aria-current]')?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  }

  /**
   * The choice has to be stored before going back, so that it is there when the screen below looks
   * for it. For a unit chosen here, root and content are the same identifier: the unit is both
   * opened and scrolled to.
   */
  protected readonly setContentId = oneAtATime(async (node: Content) => {
    const { identifier } = node;
    const values = { unitClicked: identifier, parentId: this.state.parentId };
    this.telemetry.touched(InteractSubtype.UNIT_CLICKED, { values });
    this.selection.setTextbookIds({ rootUnitId: identifier, contentId: identifier, unit: node });
    await this.navigation.back();
  });

  protected async showCommingSoonPopup(unit: Content): Promise<void> {
    // The impression is recorded only after `show` has resolved, so a notice that fails to open
    // isn't counted as seen.
    await this.comingSoon.show(unit);
    this.telemetry.viewed({ subtype: ImpressionSubtype.COMINGSOON_POPUP });
  }

  private enter(visit: Visit): void {
    // The tree doesn't outlast a reload.
    if (!this.childrenData) return void this.navigation.back();
    this.header.showHeaderWithBackButton();
    // Clears what an earlier visit has left, so that going back without a choice doesn't move the
    // screen below. It comes after the check of the tree: a page that turns back at once leaves
    // the choice untouched.
    this.selection.resetTextbookIds();
    visit.onTopic(EventTopics.DEEPLINK_COLLECTION_PAGE_OPEN, ({ content }) =>
      this.navigation.open(RouterLinks.COLLECTION_DETAIL_QRX, { content }, { replace: true }),
    );
  }
}
