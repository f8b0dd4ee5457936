/*
 * Gathers what the telemetry events of a course page have in common and sends them through the
 * screen's helper or the generator. `about` joins the loaded course, its rollup and the
 * correlation list. `loaded` has to come first for events to name the course: it keeps the
 * telemetry object, and on its first call records the view and the start. `ended` closes the
 * course and then a scan that may have led to it.
 */
import { inject, signal } from '@angular/core';
import { type Content, type CorrelationData, TelemetryObject } from '@sdk';
import { SdkContentUtil } from '@sdk/content/content-util';
import {
  ContentType,
  CorReleationDataType,
  Environment,
  ID,
  ImpressionType,
  InteractSubtype,
  InteractType,
  Mode,
  PageId,
} from '@src/app/constants';
import { scanEnd } from '@src/services/scan/scan-telemetry';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { ContentUtil, identifierOf } from '@src/util/content-util';
import { type InteractDetails, screenTelemetry } from '@src/util/screen-telemetry';
import type { LoadTelemetry } from '../collection-detail-qrx/book-loader';
import type { EnrolledCourseDetailsNavState } from './nav-state';

const PAGE = PageId.COURSE_DETAIL;

/** What the page of a course records. */
export class CourseTelemetry implements LoadTelemetry {
  private readonly generator = inject(TelemetryGeneratorService);
  private readonly screen = screenTelemetry(PAGE, Environment.HOME);
  private readonly endScan = scanEnd();

  readonly corRelationList = signal<CorrelationData[]>([]);
  private readonly identifier: string;
  /** Once the course is loaded. */
  private telemetryObject?: TelemetryObject;

  constructor(private readonly state: EnrolledCourseDetailsNavState) {
    this.identifier = identifierOf(state.content);
    // The opener's entries come first in the list, and so win over those of the same type that are
    // added later.
    this.corRelationList.set(state.corRelation ?? []);
  }

  /** What most events are about. */
  get about() {
    // Built anew at each access, so an event carries the object and correlation of that moment.
    // Before the first load the object is undefined.
    const rollup = ContentUtil.generateRollUp(this.state.content.hierarchyInfo, this.identifier);
    return { object: this.telemetryObject, rollup, correlation: this.corRelationList() };
  }

  /** The first entry of each type stays, also the empty batch of a user who joins later. */
  populateCorRelationData(batchId = ''): void {
    // A batch id that comes second is dropped: after a call with '' a call with 'b1' leaves the
    // entry with ''.
    const added = [
      { id: batchId, type: CorReleationDataType.COURSE_BATCH },
      { id: this.identifier, type: CorReleationDataType.ROOT_ID },
    ];
    this.corRelationList.update((list) => SdkContentUtil.deDupe([...list, ...added], 'type'));
  }

  /** Only the first load counts as a view. */
  loaded(course: Content): void {
    // Has to be read before the next line, which sets the field that it looks at.
    const isFirst = !this.telemetryObject;
    const object = (this.telemetryObject = ContentUtil.getTelemetryObject(course));
    if (!isFirst) return;
    const { rollup, correlation } = this.about;
    this.screen.viewed({ ...this.about, type: ImpressionType.DETAIL });
    this.generator.generateStartTelemetry(PAGE, object, rollup, correlation);
  }

  touched(subtype: InteractSubtype, details: InteractDetails = {}): void {
    // The details come last and replace what `about` says. A key that is given as undefined counts
    // too: `rollup: undefined` takes the course's rollup off the event.
    this.screen.touched(subtype, { ...this.about, ...details });
  }

  /** A tap whose event says nothing of the course. */
  touchedPlainly(subtype: InteractSubtype, details?: InteractDetails): void {
    this.screen.touched(subtype, details);
  }

  happened(subtype: InteractSubtype): void {
    // The loader's word for a tree from the device, which only a textbook reports.
    if (subtype !== InteractSubtype.IMPORT_COMPLETED) this.screen.interact(InteractType.OTHER, subtype, this.about);
  }

  importStarted(course: Content): void {
    // True marks the first import. `updateStarted` sends the same event with false.
    this.generator.generateSpineLoadingTelemetry(course, true);
  }

  updateStarted(course: Content): void {
    this.generator.generateSpineLoadingTelemetry(course, false);
  }

  downloadCancelled(course: Content): void {
    this.generator.generateCancelDownloadTelemetry(course);
  }

  moduleToggled({ identifier, contentData }: Content, isCollapsed: boolean): void {
    // The fallback keeps a missing version from being recorded as the text 'undefined'.
    const object = new TelemetryObject(identifier, ContentType.COURSE_UNIT, String(contentData.pkgVersion ?? ''));
    this.touched(InteractSubtype.UNIT_CLICKED, { object, values: { isCollapsed }, rollup: undefined });
  }

  lessonOpened(lesson: Content): void {
    // The lesson's own path replaces the rollup of the course, as the lesson's object replaces the
    // course's.
    const rollup = ContentUtil.generateRollUp(lesson.hierarchyInfo, '');
    this.touched(InteractSubtype.CONTENT_CLICKED, { object: ContentUtil.getTelemetryObject(lesson), rollup });
  }

  licenseSectionClicked(isOpen: boolean): void {
    const type = isOpen ? InteractType.LICENSE_CARD_EXPANDED : InteractType.LICENSE_CARD_COLLAPSED;
    this.screen.interact(type, '', { ...this.about, id: ID.LICENSE_CARD_CLICKED });
  }

  ended(isNavBack: boolean): void {
    // Taken once, so that the end of the course and that of the scan carry the same rollup and
    // correlation.
    const { object, rollup, correlation } = this.about;
    this.screen.back(isNavBack, { ...this.about, identifier: this.identifier });
    // A course that was never loaded has recorded no start, and so gets no end. The scan is closed
    // in either case.
    if (object)
      this.generator.generateEndTelemetry(object.type, Mode.PLAY, PAGE, Environment.HOME, object, rollup, correlation);
    this.endScan(this.state, this.identifier, correlation, rollup);
  }
}
