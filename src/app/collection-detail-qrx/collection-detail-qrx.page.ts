/*
 * Shows one collection as a filterable list of its children, and starts playing, downloading,
 * sharing and deleting from it. The navigation state, read at construction, feeds the identifier,
 * the telemetry, the loader and the download, so these fields depend on their order of
 * declaration. `enter` sets up the header and the topic handlers and lets the loader follow the
 * visit. The loader is given `findPlace` as a callback, which picks the unit to open in its tree.
 * A place chosen on the contents page arrives through the shared `TextbookTocService` and is
 * cleared once it has been used.
 */
import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  signal,
} from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type Content, ContentAccessStatus, MarkerType } from '@sdk';
import {
  CollectionChildComponent,
  positionLabel,
} from '@src/app/components/collection-child/collection-child.component';
import { CreditsComponent } from '@src/app/components/credits/credits.component';
import { DetailCardComponent } from '@src/app/components/detail-card/detail-card.component';
import {
  INTERACTION,
  KindPillsComponent,
  type MimeTypePill,
  VIDEOS,
} from '@src/app/components/kind-pills/kind-pills.component';
import { QvDownloadPopupComponent } from '@src/app/components/popups/qv-download-popup/qv-download-popup.component';
import { QvSharePopupComponent } from '@src/app/components/popups/qv-share-popup/qv-share-popup.component';
import { SkeletonItemComponent } from '@src/app/components/skeleton-item/skeleton-item.component';
import { EventTopics, InteractSubtype, MimeType, PageId, RouterLinks, ShareItemType } from '@src/app/constants';
import { CONTENT_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { MimeTypePipe } from '@src/pipes/mime-type.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { CollectionDownload } from '@src/services/content/collection-download';
import { ContentDeleteHandler } from '@src/services/content/content-delete-handler';
import { ContentPlayerHandler } from '@src/services/content/player/content-player-handler';
import { LandingService } from '@src/services/landing.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { PopoverService } from '@src/services/popover.service';
import { isUnit } from '@src/util/content-tree';
import { ContentUtil, identifierOf, streamingUrlOf } from '@src/util/content-util';
import { detailsRouteOf } from '@src/util/details-route';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { type Visit, whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { playCircleOutline } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { BookLoader } from './book-loader';
import type { CollectionDetailNavState } from './nav-state';
import { TextbookTelemetry } from './textbook-telemetry';
import { TextbookTocService } from './textbook-toc-service';

addIcons({ playCircleOutline });

const MIME_TYPES: readonly MimeTypePill[] = [
  { name: 'ALL', value: ['all'] },
  VIDEOS,
  { name: 'DOCS', value: MimeType.DOCS, icon: 'doc' },
  INTERACTION,
];
/**
 * Taken by position and later compared by identity in `findPlace`, so the pill for everything must
 * stay first and `currentFilter` must hold these very objects, not copies.
 */
const [ALL] = MIME_TYPES;

/**
 * Applies the pipe's rule outside a template. The pipe is built by hand and outside an injection
 * context, so this works only while its constructor and fields inject nothing.
 */
const passes = (node: Content, { value }: MimeTypePill) => new MimeTypePipe().transform(node, value);

/** One textbook or other collection: its contents to read and play, and the download of all of it. */
@Component({
  selector: 'app-collection-detail-qrx',
  imports: [
    CollectionChildComponent,
    CreditsComponent,
    DetailCardComponent,
    IonContent,
    IonIcon,
    KindPillsComponent,
    QvDownloadPopupComponent,
    SkeletonItemComponent,
    TranslatePipe,
  ],
  templateUrl: './collection-detail-qrx.page.html',
  styleUrl: './collection-detail-qrx.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CollectionDetailQrxPage {
  private readonly network = inject(NetworkService);
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly deleteHandler = inject(ContentDeleteHandler);
  private readonly header = inject(AppHeaderService);
  private readonly injector = inject(Injector);
  private readonly landing = inject(LandingService);
  private readonly navigation = inject(NavigationService);
  private readonly page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly player = inject(ContentPlayerHandler);
  private readonly popovers = inject(PopoverService);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly selection = inject(TextbookTocService);
  protected readonly cards = inject(CardPictureService);

  /**
   * The empty default keeps `content` an object when the page is opened without state, so that the
   * identifier and the telemetry have something to read. The real state is spread after it and
   * wins.
   */
  protected readonly state = { content: {}, ...this.navigation.state() } as CollectionDetailNavState;
  private readonly identifier = identifierOf(this.state.content);
  /**
   * Besides running `enter`, this gives a check for use after a wait: by the time a download is
   * cancelled or a deletion is confirmed, the user may be on another screen, and `leave` must not
   * act on that one.
   */
  private readonly isShown = whileShown((visit) => this.enter(visit));
  protected readonly telemetry = new TextbookTelemetry(this.state);
  /**
   * Needs `state` and `telemetry` above it, and must come before `download`, which takes its
   * signals. The callback must not run during construction: `findPlace` reads `this.book` itself
   * and the signals declared further down.
   */
  protected readonly book = new BookLoader(this.state, this.telemetry, () => this.findPlace());
  protected readonly download = new CollectionDownload({
    identifier: this.identifier,
    pageId: PageId.COLLECTION_DETAIL,
    correlation: this.state.corRelation,
    storedNodes: this.book.storedNodes,
    arrival: this.book.arrival,
    reload: () => this.book.setChildContents(),
  });

  protected readonly skeletonRows = Array.from({ length: 14 });
  protected readonly mimeTypes = MIME_TYPES;
  protected readonly currentFilter = signal(ALL);
  /**
   * Recomputed when the tree or the pill changes, and empty until a tree has come. Only the direct
   * children of the book are tested here; a unit that passes is kept with all that it holds.
   */
  protected readonly filteredItems = computed(() =>
    (this.book.childrenData() ?? []).filter((item) => passes(item, this.currentFilter())),
  );
  /** The identifier of the open unit: it stays open when the tree is replaced. */
  protected readonly shownGroup = signal<string | undefined>(undefined);
  /**
   * Tells "nothing was opened yet" from "the user has closed the open unit": `shownGroup` is
   * undefined in both cases, but only in the first may `findPlace` open a unit by itself. Once
   * true, it stays true.
   */
  private hasOpenedUnit = false;

  constructor() {
    onBack((isNavBack) => {
      this.telemetry.ended(isNavBack);
      return this.leave();
    });
    if (!this.identifier) return;
    this.telemetry.started();
    // Not awaited: the page works without this note, so a failure is only logged.
    this.markContent().catch((error) => console.error('The book was not noted as seen', error));
  }

  /**
   * Called by `findPlace` as well, so a filter event can also come from a change of the pill that
   * the page makes itself.
   */
  protected onFilterMimeTypeChange(pill: MimeTypePill): void {
    this.currentFilter.set(pill);
    this.telemetry.touched(InteractSubtype.FILTER_CLICKED);
  }

  /**
   * At most one unit is open, since a single identifier is kept. With "u1" open, a tap on "u2"
   * closes "u1", opens "u2" and brings its top into view; a second tap on "u2" sets undefined and
   * scrolls nowhere.
   */
  protected toggleGroup({ identifier }: Content): void {
    const isOpen = this.shownGroup() === identifier;
    this.showGroup(isOpen ? undefined : identifier);
    if (!isOpen) this.scrollTo(identifier, 'start');
  }

  /**
   * The position is counted in the whole list of children, not the filtered one, so an item keeps
   * its label under each pill. `indexOf` compares by identity: the content has to be an object of
   * the current tree, or the position is -1.
   */
  protected readonly navigateToDetailsPage = oneAtATime((content: Content) => {
    const depth = positionLabel(this.state.depth, this.book.childrenData()!.indexOf(content));
    return this.navigation.open(detailsRouteOf(content), { content, depth, corRelation: this.state.corRelation });
  });

  /**
   * The book is read once at the start, so the one that was offered is also the one downloaded,
   * even if the signal changes while the question is open. It must have been loaded before this is
   * called. The offer is recorded only if `ask` gives a question, and a falsy answer is recorded
   * as a close and downloads nothing.
   */
  protected readonly showDownloadConfirmationAlert = oneAtATime(async () => {
    const book = this.book.contentDetail()!;
    this.telemetry.touched(InteractSubtype.DOWNLOAD_CLICKED);
    const question = await this.download.ask(book.contentData);
    if (!question) return;
    this.telemetry.downloadOffered(book);
    if (!(await question.closed)) return this.telemetry.touched(InteractSubtype.CLOSE_CLICKED, { values: {} });
    this.telemetry.touched(InteractSubtype.DOWNLOAD_ALL_CLICKED);
    await this.download.downloadAll(book.contentData);
  });

  /** Gives up the book, and with it this page. */
  protected readonly cancelDownload = oneAtATime(async () => {
    this.telemetry.downloadCancelled(this.book.contentDetail()!);
    await this.download.cancel();
    if (this.isShown()) await this.leave();
  });

  /**
   * Does nothing while the loader has no book to show, so it may be called early, unlike the
   * download and the deletion, which take the book for granted.
   */
  protected readonly share = oneAtATime(async () => {
    const content = this.book.shown();
    if (!content) return;
    await this.popovers.openPopover(QvSharePopupComponent, {
      content,
      corRelationList: this.state.corRelation,
      objRollup: this.telemetry.about.rollup,
      pageId: PageId.COLLECTION_DETAIL,
      shareItemType: ShareItemType.ROOT_COLECTION,
    });
  });

  /**
   * The handler gets the three values of `about` under other names. The page is left only if the
   * handler reports that the book is gone; otherwise it stays as it is.
   */
  protected readonly showDeletePopOver = oneAtATime(async () => {
    const { object, rollup, correlation } = this.telemetry.about;
    const info = { telemetryObject: object, rollUp: rollup, correlationList: correlation };
    const book = this.book.shown()!;
    const isGone = await this.deleteHandler.showContentDeletePopup(book, false, info, PageId.COLLECTION_DETAIL);
    if (isGone && this.isShown()) await this.leave();
  });

  private leave(): Promise<unknown> {
    return this.landing.leave({ source: this.state.source });
  }

  private enter(visit: Visit): void {
    // Without a book the page goes back before it touches the header or registers a handler.
    if (!this.identifier) return void this.navigation.back();
    this.header.showHeaderWithBackButton(['download']);
    visit.onHeader(({ name }) => name === 'download' && this.redirectToActivedownloads());
    visit.onTopic(EventTopics.CONTENT_TO_PLAY, ({ content }) => this.playContent(content));
    // Another book gets a page of its own in place of this one, so that nothing of this book is left on it.
    visit.onTopic(EventTopics.DEEPLINK_COLLECTION_PAGE_OPEN, ({ content }) =>
      this.navigation.open(RouterLinks.COLLECTION_DETAIL_QRX, { content }, { replace: true }),
    );
    // Comes last, so the header and the handlers are in place before the loader begins with this
    // visit.
    this.book.follow(visit);
  }

  /** Puts the book among those recently viewed. */
  private async markContent(): Promise<void> {
    const { content } = this.state;
    // Takes the first session and unsubscribes. A stream that ends without one rejects, and the
    // constructor's `catch` logs it.
    const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
    const contentId = this.identifier;
    const access = { status: ContentAccessStatus.PLAYED, contentId, contentType: content.contentType ?? '' };
    // A full content carries its metadata in `contentData`; for a record that has no such part,
    // the record itself is stored.
    const data = JSON.stringify(content.contentData ?? content);
    const marker = { uid, contentId, data, marker: MarkerType.PREVIEWED, isMarked: true, extraInfo: {} };
    // Both writes start together. If one fails the whole call rejects, but the other is not
    // undone.
    await Promise.all([
      firstValueFrom(this.profiles.addContentAccess(access)),
      firstValueFrom(this.contents.setContentMarker(marker)),
    ]);
  }

  /** In a new tree: the place that the user has chosen elsewhere, else the one that is open, at first the first unit. */
  private findPlace(): void {
    // Only direct children are searched, because `rootUnitId` names a top-level unit. Without a
    // choice, or with one from another book, `chosen` stays undefined.
    const { rootUnitId, contentId } = this.selection.textbookIds();
    const chosen = this.book.childrenData()?.find(({ identifier }) => identifier === rootUnitId);
    // A unit of Word documents is shown under its own pill only.
    if (chosen && this.currentFilter() !== ALL && passes(chosen, ALL)) this.onFilterMimeTypeChange(ALL);
    // For example, with the children lesson, "u1", "u2" and no choice, the first tree opens "u1".
    // If the user then closes it, `hasOpenedUnit` is true and `shownGroup` undefined, so the next
    // tree leaves all units closed.
    const otherwise = this.hasOpenedUnit ? this.shownGroup() : this.filteredItems().find(isUnit)?.identifier;
    this.showGroup(chosen?.identifier ?? otherwise);
    // A choice that isn't in this tree is kept, not cleared, so that a later tree can still meet
    // it.
    if (!chosen) return;
    // With "nearest" the page moves only as far as it must, and not at all if the item is already
    // in view, whereas `toggleGroup` puts the unit at the top.
    if (contentId) this.scrollTo(contentId, 'nearest');
    this.selection.resetTextbookIds();
  }

  /**
   * The one place that sets `shownGroup`, so that `hasOpenedUnit` and the telemetry keep in step
   * with it. An undefined identifier closes the open unit and is recorded as collapsed.
   */
  private showGroup(identifier: string | undefined): void {
    this.hasOpenedUnit ||= !!identifier;
    this.shownGroup.set(identifier);
    this.telemetry.touched(InteractSubtype.UNIT_CLICKED, { values: { isCollapsed: !identifier } });
  }

  /**
   * Waits for the next rendering, because an item inside a unit that was opened just now isn't in
   * the document yet. The injector is handed over since the callers run outside an injection
   * context.
   */
  private scrollTo(identifier: string, block: ScrollLogicalPosition): void {
    // An identifier may begin with a digit or hold signs that mean something in a selector, hence
    // the escape. If no element has it, nothing scrolls.
    const scroll = () =>
      this.page.querySelector(`#${CSS.escape(identifier)}`)?.scrollIntoView({ behavior: 'smooth', block });
    // A page that has just been created has no size before the next frame.
    afterNextRender(() => requestAnimationFrame(scroll), { injector: this.injector });
  }

  /**
   * Online with a streaming address, the content is streamed, even if a copy is on the device.
   * Otherwise a local copy is played, and without one the details page opens instead. The third
   * argument of the launch is true only for a local copy played while online: offline, both flags
   * are false.
   */
  private readonly playContent = oneAtATime(async (content: Content) => {
    const { corRelation } = this.state;
    const isOnline = this.network.networkInfo().isNetworkAvailable;
    const isStreaming = isOnline && !!streamingUrlOf(content);
    if (!isStreaming && !content.isAvailableLocally) {
      await this.navigation.open(RouterLinks.CONTENT_DETAILS, { isChildContent: true, content, corRelation });
      return;
    }
    const info = {
      telemetryObject: ContentUtil.getTelemetryObject(content),
      rollUp: ContentUtil.generateRollUp(content.hierarchyInfo, content.identifier),
      correlationList: corRelation,
      hierachyInfo: content.hierarchyInfo,
    };
    // The same `info` goes to the event and to the player, so both are about the lesson and its
    // place in the book, not about the book.
    this.telemetry.played(info, isStreaming);
    await this.player.launchContentPlayer(content, isStreaming, isOnline && !isStreaming, info, false, true);
  });

  private redirectToActivedownloads(): void {
    this.telemetry.touched(InteractSubtype.ACTIVE_DOWNLOADS_CLICKED);
    void this.navigation.open(RouterLinks.ACTIVE_DOWNLOADS);
  }
}
