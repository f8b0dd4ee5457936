/*
 * Reads the book behind a scanned code and keeps the list of lessons below the scanned unit up to
 * date while the page is shown. Each showing starts a visit that listens for SDK events and reads
 * from the device, the server or both. Whatever arrives goes through show into the signals, and
 * read$ then tells the page that it may act. Once a device copy has been shown, server answers no
 * longer replace it.
 */
import { inject, Injectable, signal } from '@angular/core';
import { type Content, ContentEventType, EventNamespace } from '@sdk';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { CONTENT_SERVICE, EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import { importFailureText } from '@src/services/content/import-failure';
import { ImportRequestService } from '@src/services/content/import-request.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { fromServerTree } from '@src/util/content-tree';
import { identifierOf } from '@src/util/content-util';
import { newestOnly } from '@src/util/newest-only';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { type Visit, whileShown } from '@src/util/while-shown';
import { firstValueFrom, Subject } from 'rxjs';
import type { QrcoderesultNavState } from './nav-state';
import { itemsBelow, type ScannedItem } from './scanned-items';

/** The lessons below the unit that a code points at: as the server knows them, until the book is on the device. */
@Injectable()
export class ScannedUnit {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly sdkEvents = inject(EVENTS_BUS_SERVICE);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly imports = inject(ImportRequestService);
  private readonly telemetry = screenTelemetry(PageId.ZORV_CODE_SCAN_RESULT, Environment.HOME);

  readonly navData = inject(NavigationService).state<QrcoderesultNavState>();
  /**
   * The scanned unit, while identifier below names the book around it. Both come from content when
   * there is no parentContent, and the list then covers the whole book.
   */
  readonly searchIdentifier = identifierOf(this.navData.content ?? {});
  /** Of the book. */
  readonly identifier = identifierOf(this.navData.parentContent ?? this.navData.content ?? {});

  readonly childrenData = signal<Content[]>([]);
  /** Absent until the book was read. */
  readonly results = signal<ScannedItem[] | undefined>(undefined);
  /** Why it wasn't. */
  readonly failure = signal<TextKey | undefined>(undefined);
  /** Each read of the book that has ended while the page was in front. */
  readonly read$ = new Subject<'server' | 'device' | 'not on the device'>();

  /**
   * Device reads can overlap, as each finished import starts one; only the latest may change the
   * signals.
   */
  private readonly beginRead = newestOnly();
  /**
   * Never goes back to false, so a slow server answer can't overwrite the device's copy, even on a
   * later visit.
   */
  private isFromDevice = false;

  constructor() {
    whileShown((visit) => this.identifier && this.enter(visit));
  }

  private async enter(visit: Visit): Promise<void> {
    // Listening comes before the reads, so that an import which ends during one of them still
    // triggers a fresh read.
    this.subscribeSdkEvent(visit);
    // Back from a lesson, which may have been downloaded or deleted there.
    if (this.results()) return void this.getChildContents(visit);
    if (this.navData.isAvailableLocally) {
      // A closed visit stays silent: the page would otherwise leave with an alert although the
      // user has already gone elsewhere.
      if (!(await this.getChildContents(visit)) && !visit.closed) this.read$.next('not on the device');
      return;
    }
    await this.getServerContents(visit);
    // The book is downloaded since the page before, and may have arrived before this one listened.
    if (!this.isFromDevice) await this.getChildContents(visit);
  }

  /** False when the device doesn't have the book. */
  private async getChildContents(visit: Visit): Promise<boolean> {
    const isOutdated = this.beginRead();
    const request = { contentId: this.identifier, hierarchyInfo: [] };
    // A rejected read counts the same as a book that isn't there.
    const root = await firstValueFrom(this.contents.getChildContents(request)).catch(() => undefined);
    // True here means only that a newer read will answer. False would make enter report a missing
    // book too early.
    if (isOutdated()) return true;
    if (!root?.contentData) return false;
    this.isFromDevice = true;
    // The signals are set before read$ emits, because the page looks at results as soon as it
    // hears of a read. They are also set after the visit has closed, so the list is current on
    // return.
    this.show(root);
    if (!visit.closed) this.read$.next('device');
    return true;
  }

  private async getServerContents(visit: Visit): Promise<void> {
    const correlation = this.navData.corRelation;
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.FAST_LOADING_INITIATED, { correlation });
    try {
      const tree = await firstValueFrom(this.contents.getContentHeirarchy({ contentId: this.identifier }));
      this.telemetry.interact(InteractType.OTHER, InteractSubtype.FAST_LOADING_FINISHED, { correlation });
      // The device's copy came in while the server was answering, so the older source is dropped;
      // a server failure is ignored below for the same reason.
      if (this.isFromDevice) return;
      this.show(fromServerTree(tree));
      if (!visit.closed) this.read$.next('server');
    } catch (error) {
      console.error("The contents of a code's book were not read", error);
      if (this.isFromDevice) return;
      const text = this.network.networkInfo().isNetworkAvailable ? 'SOMETHING_WENT_WRONG' : 'ERROR_OFFLINE_MODE';
      this.failure.set(text);
      if (!visit.closed) this.toasts.showToast(text);
    }
  }

  private show(root: Content): void {
    // The two signals differ in reach. For a book with chapters A and B and a code for A,
    // childrenData holds both chapters, but results holds only the lessons below A.
    this.childrenData.set(root.children ?? []);
    this.results.set(itemsBelow(this.searchIdentifier, root));
  }

  private subscribeSdkEvent(visit: Visit): void {
    const events = this.sdkEvents.events(EventNamespace.CONTENT).subscribe(({ type, payload }) => {
      // Any finished import leads to a read, whichever content it was for, since a part of the
      // book may have arrived. An update has to name this book, and counts only when the code
      // pointed inside a parent.
      if (type === ContentEventType.IMPORT_COMPLETED) void this.getChildContents(visit);
      const isOurs = (payload as { contentId?: string } | undefined)?.contentId === this.identifier;
      if (type === ContentEventType.UPDATE && isOurs && this.navData.parentContent) this.importUpdate();
    });
    // Handing the subscription to the visit keeps repeated showings from piling up listeners.
    visit.add(events);
  }

  private importUpdate(): void {
    this.imports
      .importContent([this.identifier], false, { statuses: [], correlationData: this.navData.corRelation })
      .catch((error) => this.toasts.showToast(importFailureText(this.network, error)));
  }
}
