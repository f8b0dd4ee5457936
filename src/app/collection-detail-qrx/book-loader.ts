import { computed, inject, signal } from '@angular/core';
import {
  type Content,
  type ContentData,
  ContentEventType,
  ContentImportStatus,
  type ContentUpdateEvent,
  EventNamespace,
  type HierarchyInfo,
  NetworkError,
  type ServerContentDataEvent,
} from '@sdk';
import { InteractSubtype } from '@src/app/constants';
import { CONTENT_SERVICE, EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { importFailureText } from '@src/services/content/import-failure';
import type { Arrival } from '@src/services/content/collection-download';
import { ImportRequestService } from '@src/services/content/import-request.service';
import { isWithdrawn, WithdrawnNoticeService } from '@src/services/content/withdrawn-notice.service';
import { Events } from '@src/services/events.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { fromServerTree } from '@src/util/content-tree';
import { identifierOf } from '@src/util/content-util';
import { contentOfCard, filledFrom } from '@src/util/known-content';
import { newestOnly } from '@src/util/newest-only';
import { nextPaint } from '@src/util/next-paint';
import { oneAtATime } from '@src/util/one-at-a-time';
import type { Visit } from '@src/util/while-shown';
import { firstValueFrom, lastValueFrom } from 'rxjs';
import type { CollectionDetailNavState } from './nav-state';

/** A book with more units and lessons than this shows what fills the screen before the rest is read. */
const LONG_BOOK = 200;
const FIRST_NODES = 3;
const FIRST_LESSONS = 8;

/** "ended" doesn't say how: the device tells whether the package is there. */
type ImportEnd = { is: 'ended' | 'without package' } | { is: 'refused'; text: TextKey };

/** True as soon as a newer load has begun, or the page was left. */
export type IsOutdated = () => boolean;

/** Who is told of the steps of a load. */
export interface LoadTelemetry {
  happened(subtype: InteractSubtype): void;
  updateStarted(book: Content): void;
  readFromDevice?(book: Content): void;
}

/**
 * Brings a book and its contents onto its page. A book that is not on the device is shown as the server has it, until its
 * outline is stored; one with an update is shown as it is, until the update is in place.
 */
export class BookLoader {
  protected readonly network = inject(NetworkService);
  protected readonly toasts = inject(ToastService);
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly events = inject(Events);
  private readonly imports = inject(ImportRequestService);
  protected readonly navigation = inject(NavigationService);
  private readonly sdkEvents = inject(EVENTS_BUS_SERVICE);
  private readonly watch = inject(DownloadWatchService);
  private readonly withdrawnNotice = inject(WithdrawnNoticeService);

  readonly contentDetail = signal<Content | undefined>(undefined);
  /** What there is to show of the book: until its details are there, what its opener knew. */
  readonly shown = computed(() => this.contentDetail() ?? contentOfCard(this.state.content));
  /** The first one that became known. */
  readonly licenseDetails = signal<ContentData['licenseDetails']>(undefined);
  /** The top-level nodes; absent until the server or the device has answered. */
  readonly childrenData = signal<readonly Content[] | undefined>(undefined);
  /** The same when they come from the device, else none. */
  readonly storedNodes = signal<readonly Content[]>([]);
  /** While the contents of a book that isn't on the device are on their way. */
  readonly arrival = signal<Arrival | undefined>(undefined);

  private readonly identifier: string;
  private readonly beginLoad = newestOnly();
  /** Outlasts a visit, so that the next one doesn't order it again. */
  private runningImport?: Promise<ImportEnd>;

  constructor(
    private readonly state: CollectionDetailNavState,
    private readonly telemetry: LoadTelemetry,
    private readonly onTree: () => void,
  ) {
    this.identifier = identifierOf(state.content);
  }

  /** Shows what there is now, and follows the server's news until the visit ends. */
  follow(visit: Visit): void {
    const news = this.sdkEvents.events<ContentUpdateEvent | ServerContentDataEvent>(EventNamespace.CONTENT);
    visit.add(news.subscribe((event) => this.hear(event)));
    visit.add(() => void this.beginLoad());
    void this.setContentDetails(true);
  }

  /** Reads the tree of the device, as after a download of lessons. */
  async setChildContents(): Promise<void> {
    const children = await this.readChildren();
    this.childrenData.set(children);
    this.storedNodes.set(children);
  }

  /** The path above the book, with which the paths of its nodes begin. */
  protected ancestors(): HierarchyInfo[] {
    return this.state.content.hierarchyInfo ?? [];
  }

  /** Sees the details before anything else is loaded, and ends the load with false. */
  protected accepts(book: Content): boolean {
    return !this.turnsAway(book);
  }

  /** Whether the platform offers the book no longer. Then the user is told, and the page is left. */
  protected turnsAway(book: Content): boolean {
    if (book.isAvailableLocally || !isWithdrawn(book)) return false;
    void this.leaveWithdrawn();
    return true;
  }

  /** When the details can't be read, the server's tree may still tell them. One that says nothing has the user wait once. */
  protected async doWithoutDetails(error: unknown, isOutdated: IsOutdated): Promise<void> {
    const isSilent = error instanceof NetworkError && !error.status;
    const book = isSilent ? undefined : await this.showServerTree(isOutdated);
    if (book) this.showDetails(book);
    else if (!isOutdated() && !this.childrenData())
      this.fail(this.network.readFailure(error, 'ERROR_NO_INTERNET_MESSAGE', 'ERROR_CONTENT_NOT_AVAILABLE'));
  }

  /** The server has no package of the outline. */
  protected doWithoutPackage(): void {
    this.childrenData.set([]);
  }

  /** What only the server knows of a book that is shown from the device. */
  protected takeServerData({ licenseDetails }: Partial<ContentData>): void {
    this.keepLicence(licenseDetails);
  }

  /** Leaves the page only when there is nothing to read on it. */
  protected fail(text: TextKey): void {
    this.toasts.showToast(text);
    if (!this.childrenData()) void this.navigation.back();
  }

  private readonly leaveWithdrawn = oneAtATime(async () => {
    const hasLeft = this.navigation.watchPage();
    await this.withdrawnNotice.show(this.identifier);
    if (!hasLeft()) await this.navigation.back();
  });

  private hear({ type, payload }: ContentUpdateEvent | ServerContentDataEvent): void {
    if (payload?.contentId !== this.identifier) return;
    if (type === ContentEventType.SERVER_CONTENT_DATA) this.takeServerData(payload);
    const { content, parentContent } = this.state;
    // A collection inside a book is updated with that book.
    if (type !== ContentEventType.UPDATE || content.hierarchyInfo || this.runningImport) return;
    void this.setContentDetails(false, parentContent && identifierOf(parentContent));
  }

  private async setContentDetails(emitUpdateIfAny: boolean, outdatedParent?: string): Promise<void> {
    const isOutdated = this.beginLoad();
    let book: Content;
    try {
      book = await this.readDetails(emitUpdateIfAny);
    } catch (error) {
      return isOutdated() ? undefined : this.doWithoutDetails(error, isOutdated);
    }
    if (isOutdated() || !this.accepts(book)) return;
    if (!book.isAvailableLocally) return this.followArrival(book, isOutdated);

    await this.showStored(book, isOutdated);
    if (isOutdated() || !(book.isUpdateAvailable || outdatedParent)) return;
    this.telemetry.updateStarted(book);
    // When it fails, the book stays as it is.
    const { is } = await this.importOnce(outdatedParent ?? this.identifier);
    if (is === 'ended') await this.showImported(isOutdated);
  }

  private async followArrival(book: Content, isOutdated: IsOutdated): Promise<void> {
    this.showDetails(book);
    this.telemetry.happened(InteractSubtype.FAST_LOADING_INITIATED);
    const serverTree = this.showServerTree(isOutdated);
    const end = this.takeFromServer(book, serverTree, isOutdated);
    const nodes = serverTree.then(async (tree) => (tree ? this.childrenData()! : end.then(() => this.storedNodes())));
    const arrival = { nodes, end };
    if (book.contentData.childNodes?.length !== 0) this.arrival.set(arrival);
    await end;
    this.arrival.update((latest) => (latest === arrival ? undefined : latest));
  }

  private async takeFromServer(book: Content, serverTree: Promise<unknown>, isOutdated: IsOutdated): Promise<void> {
    const end = await this.importOnce(this.identifier);
    if (end.is === 'ended') await this.showImported(isOutdated);
    if (!isOutdated()) await serverTree;
    if (isOutdated()) return;
    if (end.is === 'without package') return this.doWithoutPackage();
    // Of a book that was here before, the device knew only then what the platform says of it now.
    const latest = await this.readDetails(false).catch(() => book);
    if (isOutdated() || this.turnsAway(latest)) return;
    this.fail(end.is === 'refused' ? end.text : 'UNABLE_TO_FETCH_CONTENT');
  }

  /** Answers the book when its tree is shown. */
  private async showServerTree(isOutdated: IsOutdated): Promise<Content | undefined> {
    const request = { contentId: this.identifier };
    const tree = await firstValueFrom(this.contents.getContentHeirarchy(request)).catch(() => undefined);
    if (!tree || isOutdated()) return undefined;
    const ancestors = this.ancestors().filter(({ identifier }) => identifier !== this.identifier);
    const { children = [], ...book } = fromServerTree(tree, ancestors);
    this.childrenData.set(children);
    this.storedNodes.set([]);
    this.onTree();
    this.telemetry.happened(InteractSubtype.FAST_LOADING_FINISHED);
    return book;
  }

  /** When the book is on the device now, this ends the load that has ordered it. */
  private async showImported(isOutdated: IsOutdated): Promise<void> {
    const book = isOutdated() ? undefined : await this.readDetails(false).catch(() => undefined);
    if (book?.isAvailableLocally && !isOutdated()) await this.showStored(book, this.beginLoad());
  }

  private async showStored(book: Content, isOutdated: IsOutdated): Promise<void> {
    this.showDetails(book);
    this.telemetry.readFromDevice?.(book);
    try {
      await this.showBeginning(book, isOutdated);
      await this.setChildContents();
    } catch (error) {
      console.error(`The contents of ${this.identifier} were not read`, error);
      if (!isOutdated() && !this.childrenData()) this.fail('ERROR_CONTENT_NOT_AVAILABLE');
      return;
    }
    if (isOutdated()) return;
    this.onTree();
    this.telemetry.happened(InteractSubtype.IMPORT_COMPLETED);
  }

  private async showBeginning({ contentData }: Content, isOutdated: IsOutdated): Promise<void> {
    if (this.childrenData() || (contentData.childNodes?.length ?? 0) <= LONG_BOOK) return;
    const children = await this.readChildren(FIRST_NODES);
    if (isOutdated() || this.childrenData()) return;
    this.childrenData.set(children.map((node) => ({ ...node, children: node.children?.slice(0, FIRST_LESSONS) })));
    this.onTree();
    await nextPaint();
  }

  private showDetails(book: Content): void {
    this.contentDetail.set(filledFrom(this.shown(), book));
    this.keepLicence(book.contentData.licenseDetails);
  }

  private keepLicence(licence: ContentData['licenseDetails']): void {
    if (Object.keys(licence ?? {}).length) this.licenseDetails.update((known) => known ?? licence);
  }

  private async readChildren(limit?: number): Promise<Content[]> {
    const request = { contentId: this.identifier, hierarchyInfo: this.ancestors(), limit };
    return (await firstValueFrom(this.contents.getChildContents(request))).children ?? [];
  }

  private readDetails(emitUpdateIfAny: boolean): Promise<Content> {
    const request = { contentId: this.identifier, attachFeedback: true, attachContentAccess: true, emitUpdateIfAny };
    return firstValueFrom(this.contents.getContentDetails(request));
  }

  private importOnce(identifier: string): Promise<ImportEnd> {
    return (this.runningImport ??= this.importOutline(identifier).finally(() => (this.runningImport = undefined)));
  }

  private async importOutline(identifier: string): Promise<ImportEnd> {
    try {
      const [answer] = await this.imports.importContent([identifier], false, {
        correlationData: this.state.corRelation,
      });
      if (!answer) return { is: 'refused', text: 'UNABLE_TO_FETCH_CONTENT' };
      if (answer.status === ContentImportStatus.NOT_FOUND) return { is: 'without package' };
      await lastValueFrom(this.watch.remaining([identifier]));
      this.events.publish('savedResources:update', { update: true });
      return { is: 'ended' };
    } catch (error) {
      console.error(`The outline of ${identifier} was not imported`, error);
      return { is: 'refused', text: importFailureText(this.network, error) };
    }
  }
}
