/*
 * Records the events of the collection page so that they share one object, rollup and correlation,
 * computed once at construction into `about`. It has to be constructed in an injection context. A
 * second object, `storedBook`, begins with empty id and version and is replaced by
 * `readFromDevice`. The events of the license card and of the end use whatever it holds at that
 * moment, so the device's record must be reported before them to be included.
 */
import { inject } from '@angular/core';
import { type Content, TelemetryObject } from '@sdk';
import {
  ContentType,
  Environment,
  ID,
  ImpressionType,
  InteractSubtype,
  InteractType,
  Mode,
  PageId,
} from '@src/app/constants';
import { type ContentInfo, eventContext } from '@src/services/content/content-info';
import { scanEnd } from '@src/services/scan/scan-telemetry';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { ContentUtil } from '@src/util/content-util';
import { type InteractDetails, screenTelemetry } from '@src/util/screen-telemetry';
import type { CollectionDetailNavState } from './nav-state';

const { COLLECTION_DETAIL } = PageId;
const { HOME } = Environment;

/** What the page of a textbook records. */
export class TextbookTelemetry {
  private readonly generator = inject(TelemetryGeneratorService);
  private readonly endScan = scanEnd();
  private readonly screen = screenTelemetry(COLLECTION_DETAIL, HOME);

  /** The book as its opener knew it: what most events are about. */
  readonly about;
  /** The same, with id and version only once they were read from the device. */
  private storedBook: TelemetryObject;

  constructor(private readonly state: CollectionDetailNavState) {
    const object = ContentUtil.getTelemetryObject(state.content);
    const rollup = ContentUtil.generateRollUp(state.content.hierarchyInfo, object.id);
    this.about = { object, rollup, correlation: state.corRelation };
    this.storedBook = new TelemetryObject('', object.type, '');
  }

  started(): void {
    const { object, rollup, correlation } = this.about;
    this.generator.generateStartTelemetry(COLLECTION_DETAIL, object, rollup, correlation);
    this.screen.viewed({ ...this.about, type: ImpressionType.DETAIL });
  }

  /**
   * The details are spread last, so a key given by the caller replaces the book's own. `played`
   * relies on this to put the context of a lesson into the event.
   */
  touched(subtype: InteractSubtype, details: InteractDetails = {}): void {
    this.screen.touched(subtype, { ...this.about, ...details });
  }

  /** A step of the loading. */
  happened(subtype: InteractSubtype): void {
    this.screen.interact(InteractType.OTHER, subtype, this.about);
  }

  /**
   * A version 3 becomes "3", and a missing one becomes an empty string rather than the text
   * "undefined". The type stays the one that the opener gave.
   */
  readFromDevice({ identifier, contentData }: Content): void {
    this.storedBook = new TelemetryObject(identifier, this.about.object.type, String(contentData.pkgVersion ?? ''));
  }

  updateStarted(book: Content): void {
    this.generator.generateSpineLoadingTelemetry(book, false);
  }

  /**
   * The object is built from the loaded book and replaces the opener's, while rollup and
   * correlation stay those of the page.
   */
  downloadOffered(book: Content): void {
    const object = ContentUtil.getTelemetryObject(book);
    this.screen.viewed({ ...this.about, pageId: PageId.DOWNLOAD_ALL_CONFIRMATION_POPUP, object });
  }

  downloadCancelled(book: Content): void {
    this.generator.generateCancelDownloadTelemetry(book);
  }

  played(info: ContentInfo, isStreaming: boolean): void {
    this.touched(isStreaming ? InteractSubtype.PLAY_ONLINE : InteractSubtype.PLAY_FROM_DEVICE, eventContext(info));
  }

  creditsToggled(isOpen: boolean): void {
    const type = isOpen ? InteractType.LICENSE_CARD_EXPANDED : InteractType.LICENSE_CARD_COLLAPSED;
    this.screen.interact(type, '', { ...this.about, object: this.storedBook, id: ID.LICENSE_CARD_CLICKED });
  }

  ended(isNavBack: boolean): void {
    const { object, rollup, correlation } = this.about;
    this.screen.back(isNavBack, { identifier: object.id, correlation });
    // `||` also catches an empty type, so the end event has a content type even when the opener's
    // record names none.
    const type = object.type || ContentType.TEXTBOOK;
    this.generator.generateEndTelemetry(type, Mode.PLAY, COLLECTION_DETAIL, HOME, this.storedBook, rollup, correlation);
    this.endScan(this.state, object.id, correlation);
  }
}
