import {
  afterNextRender,
  afterRenderEffect,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  signal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Content } from '@sdk';
import { ContentIconComponent } from '@src/app/components/collection-child/content-icon.component';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { isCourse } from '@src/util/details-route';
import { firstStartTelemetry } from '@src/util/first-start-telemetry';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { shortName } from '@src/util/short-name';
import { tappedObject } from '@src/util/tapped-object';
import { whileShown } from '@src/util/while-shown';
import { CardGroupDirective, InGroupsPipe } from '@widgets/layouts/card-groups';
import { addIcons } from 'ionicons';
import { arrowBack, chevronDown } from 'ionicons/icons';
import { TextbookTocService } from '../collection-detail-qrx/textbook-toc-service';
import { ResultPlaceholdersComponent } from '../search/result-placeholders.component';
import { ScannedExit } from './scanned-exit';
import { actionsOf, isStreamed, type ItemAction, type ScannedItem } from './scanned-items';
import { ScannedPlay } from './scanned-play';
import { ScannedUnit } from './scanned-unit';

addIcons({ arrowBack, chevronDown });

/** A card whose upper edge is above this line, in pixels from the top of the screen, is the one being read. */
const READING_LINE = 200;
/** A whole book is drawn in portions of so many cards, with the user's taps answered in between. */
const PORTION = 40;

/** The lessons of the unit of a textbook that a code points at. */
@Component({
  selector: 'app-qrcoderesult',
  imports: [
    CardGroupDirective,
    ContentIconComponent,
    FileSizePipe,
    InGroupsPipe,
    IonContent,
    IonIcon,
    ResultPlaceholdersComponent,
    TranslatePipe,
  ],
  providers: [ScannedExit, ScannedPlay, ScannedUnit],
  templateUrl: './qrcoderesult.page.html',
  styleUrl: './qrcoderesult.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QrcoderesultPage {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly exit = inject(ScannedExit);
  private readonly injector = inject(Injector);
  private readonly navigation = inject(NavigationService);
  private readonly page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly play = inject(ScannedPlay);
  private readonly selection = inject(TextbookTocService);
  private readonly telemetry = firstStartTelemetry(PageId.ZORV_CODE_SCAN_RESULT);
  protected readonly unit = inject(ScannedUnit);
  private readonly corRelation = this.unit.navData.corRelation;

  protected readonly actionsOf = actionsOf;
  protected readonly shortName = shortName;
  /** A single lesson isn't listed: it opens. */
  protected readonly listed = computed(() => {
    const results = this.unit.results() ?? [];
    return results.length > 1 ? results : [];
  });
  private readonly drawnCount = signal(PORTION);
  protected readonly drawn = computed(() => this.listed().slice(0, this.drawnCount()));
  protected readonly canSkip = computed(
    () => !this.appGlobal.isUserLoggedIn() && !this.appGlobal.isProfileSettingsCompleted(),
  );
  /** The card at the top, once the list has moved. */
  private readonly stckyindex = signal<number | undefined>(undefined);
  private readonly current = computed(() => this.listed().at(this.stckyindex() ?? Infinity));
  protected readonly stckyParent = computed(() => this.current()?.path.at(-1)?.contentData.name);
  protected readonly isScrolled = signal(false);

  private hasLeft = false;

  constructor() {
    const header = inject(AppHeaderService);
    whileShown(() => {
      this.hasLeft = false;
      header.hideHeader();
      if (!this.unit.identifier) void this.leave(() => this.navigation.back());
    });
    onBack((isNavBack) => this.handleBackButton(isNavBack));
    this.unit.read$.pipe(takeUntilDestroyed()).subscribe((read) => {
      const [first, second] = this.unit.results() ?? [];
      if (read === 'not on the device') void this.leave(() => this.exit.leaveWithAlert());
      else if (first && !second) void this.leave(() => this.openOnly(first.content));
      // The server's outline isn't the last word: the book is on its way.
      else if (!first && read === 'device') void this.leave(() => this.exit.leaveEmpty());
    });
    afterRenderEffect((onCleanup) => {
      if (this.drawnCount() >= this.listed().length) return;
      const next = setTimeout(() => this.drawnCount.update((count) => count + PORTION));
      onCleanup(() => clearTimeout(next));
    });
    inject(DestroyRef).onDestroy(() => this.selection.resetTextbookIds());
  }

  ionViewDidEnter(): void {
    // The reports know this event by the tab below it, in the place of an environment.
    const tab = this.appGlobal.getPageIdForTelemetry() as string as Environment;
    this.telemetry.viewed({ env: this.appGlobal.isProfileSettingsCompleted() ? tab : Environment.ONBOARDING });
    this.scrollToChosenChapter();
    void this.play.afterPlay();
  }

  protected handleBackButton(isNavBack: boolean): Promise<void> {
    return this.leave(() => this.exit.handleBackButton(isNavBack));
  }

  protected skipSteps(): Promise<void> {
    return this.leave(() => this.exit.skipSteps());
  }

  protected onScroll({ detail }: CustomEvent<{ scrollTop: number }>): void {
    this.isScrolled.set(detail.scrollTop > 0);
    // By halves: measuring a card has the browser lay out its whole group, and a book may have a thousand of them.
    const cards = this.cards();
    let [above, below] = [0, cards.length];
    while (below - above > 1) {
      const middle = (above + below) >> 1;
      if (cards[middle].getBoundingClientRect().top < READING_LINE) above = middle;
      else below = middle;
    }
    this.stckyindex.set(above);
  }

  protected readonly openTextbookToc = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.DROPDOWN_CLICKED, { env: Environment.HOME, values: {} });
    const state = {
      childrenData: this.unit.childrenData(),
      parentId: this.unit.identifier,
      stckyUnitTitle: this.current()?.content.contentData.name,
      stckyindex: this.stckyindex(),
      latestParentNodes: this.listed().map(({ path }) => path[path.length - 1]),
    };
    const route = `${RouterLinks.COLLECTION_DETAIL_QRX}/${RouterLinks.TEXTBOOK_TOC}` as const;
    await this.navigation.open(route, state, { inMemory: ['childrenData', 'latestParentNodes'] });
  });

  /** Opens the book at this lesson. */
  protected readonly openBook = oneAtATime(async ({ content, path: [book, chapter] }: ScannedItem) => {
    const state = { content: { ...book, children: undefined }, corRelation: this.corRelation };
    if (isCourse(book)) return this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, state);
    if (chapter) this.selection.setTextbookIds({ rootUnitId: chapter.identifier, contentId: content.identifier });
    return this.navigation.open(RouterLinks.COLLECTION_DETAIL_QRX, state);
  });

  protected playOnline(content: Content): Promise<void> {
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, { object: tappedObject(content) });
    return this.act(content, isStreamed(content) ? 'stream' : 'PLAY');
  }

  protected readonly act = oneAtATime((content: Content, action: ItemAction) =>
    action === 'stream' ? this.play.playContent(content) : this.navigateToDetailsPage(content, action),
  );

  private navigateToDetailsPage(content: Content, action: ItemAction): Promise<boolean> {
    const { corRelation } = this;
    if (isCourse(content)) return this.navigation.open(RouterLinks.ENROLLED_COURSE_DETAILS, { content, corRelation });
    const { PLAY_FROM_DEVICE, DOWNLOAD_PLAY_CLICKED } = InteractSubtype;
    this.telemetry.touched(content.isAvailableLocally ? PLAY_FROM_DEVICE : DOWNLOAD_PLAY_CLICKED);
    const state = { content, depth: '1', isChildContent: true, downloadAndPlay: true, corRelation };
    return this.navigation.open(RouterLinks.CONTENT_DETAILS, { ...state, updatesFirst: action === 'UPDATE' });
  }

  private openOnly(content: Content): Promise<boolean> {
    const { isSingleContent, corRelation, source, shouldGenerateEndTelemetry } = this.unit.navData;
    const state = { content, isSingleContent, resultsSize: 1, corRelation, source, shouldGenerateEndTelemetry };
    return this.navigation.open(RouterLinks.CONTENT_DETAILS, state, { replace: true });
  }

  /** Only the first reason to leave counts: a second one would take the next page away too. */
  private async leave(go: () => Promise<unknown>): Promise<void> {
    if (this.hasLeft) return;
    this.hasLeft = true;
    const isElsewhere = this.navigation.watchPage();
    await go();
    // Without a connection the next screen may not load, and the user is still here.
    if (!isElsewhere()) this.hasLeft = false;
  }

  /** It may be a lesson that stands above all chapters. What lies outside the scanned unit has no card here. */
  private scrollToChosenChapter(): void {
    const chosen = this.selection.textbookIds().unit?.identifier;
    const index = this.listed().findIndex(({ content, path }) =>
      [...path, content].some(({ identifier }) => identifier === chosen),
    );
    if (index < 0) return;
    this.selection.resetTextbookIds();
    this.drawnCount.update((count) => Math.max(count, index + PORTION));
    // Not smoothly: the groups on the way would change their guessed heights, and the list would stop short.
    afterNextRender(() => this.cards()[index]?.scrollIntoView(), { injector: this.injector });
  }

  private cards(): NodeListOf<HTMLElement> {
    return this.page.querySelectorAll('article');
  }
}
