/*
 * Reports what happens on the lesson page, joining the loader's present lesson with its rollup and
 * correlation list for the screen helper and the telemetry generator. The computed signals follow
 * the loader, so an event describes the lesson held at that moment; the END of a lesson must
 * therefore be sent before the loader is given another one. A flag pairs the impression and START
 * with the next END. The entry the page was opened with is kept apart, for the END of the scan.
 */
import { computed, inject, Injectable } from '@angular/core';
import { type Content, TelemetryObject } from '@sdk';
import {
  ContentType,
  Environment,
  ImpressionType,
  type InteractSubtype,
  InteractType,
  Mode,
  PageId,
} from '@src/app/constants';
import { scanEnd } from '@src/services/scan/scan-telemetry';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { ContentUtil } from '@src/util/content-util';
import { type InteractDetails, screenTelemetry } from '@src/util/screen-telemetry';
import { ContentDetailsLoader } from './content-details-loader';

const { CONTENT_DETAIL } = PageId;
const { HOME } = Environment;

/** The events of the page, each about the lesson that it shows. */
@Injectable()
export class ContentDetailsTelemetry {
  private readonly loader = inject(ContentDetailsLoader);
  private readonly generator = inject(TelemetryGeneratorService);
  private readonly endScan = scanEnd();
  private readonly screen = screenTelemetry(CONTENT_DETAIL, HOME);

  /** The scan that has led here ends when the page is left, whichever lesson it shows by then. */
  private readonly opening = this.loader.entry();
  /**
   * Raised by generateTelemetry and lowered by generateEndEvent, so repeated loads of one lesson
   * report one START and the next lesson gets its own.
   */
  private didViewLoad = false;

  /**
   * Until the record is read, the card stands in for it; the identifier is set last, so the
   * loader's wins over the card's.
   */
  readonly telemetryObject = computed(() =>
    ContentUtil.getTelemetryObject(
      this.loader.content() ?? { ...this.loader.cardData(), identifier: this.loader.identifier() },
    ),
  );
  /**
   * A hierarchy of water7 and water7-2 gives the rollup l1 water7, l2 water7-2.
   */
  readonly objRollup = computed(() =>
    ContentUtil.generateRollUp(this.loader.cardData().hierarchyInfo, this.loader.identifier()),
  );
  readonly corRelationList = computed(() => this.loader.entry().corRelation);

  /** For the handlers that play and delete, which record events of their own. */
  readonly contentInfo = computed(() => ({
    telemetryObject: this.telemetryObject(),
    rollUp: this.objRollup(),
    correlationList: this.corRelationList(),
  }));

  /** The impression and the START, once for each lesson. */
  generateTelemetry(): void {
    if (this.didViewLoad) return;
    this.didViewLoad = true;
    const { object, rollup, correlation } = this.context();
    // A resumed course takes the version from the telemetry object, other entries from the card; a
    // card without one gives ''.
    const { pkgVersion = '' } = this.loader.entry().isResumedCourse
      ? { pkgVersion: object.version }
      : this.loader.cardData();
    const viewed = new TelemetryObject(object.id, object.type, String(pkgVersion));
    this.screen.viewed({ type: ImpressionType.DETAIL, object: viewed, rollup, correlation });
    this.generator.generateStartTelemetry(CONTENT_DETAIL, object, rollup, correlation);
  }

  generateDetailsInteractEvent(autoAfterDownload: boolean): void {
    const values = {
      isUpdateAvailable: this.loader.isUpdateAvail(),
      isDownloaded: this.loader.contentDownloadable(),
      autoAfterDownload,
    };
    this.screen.interact(InteractType.OTHER, ImpressionType.DETAIL, { ...this.context(), values });
  }

  generateEndEvent(): void {
    this.didViewLoad = false;
    const { object, rollup, correlation } = this.context();
    // An empty type counts as missing too, hence || and not ??.
    const type = object.type || ContentType.RESOURCE;
    this.generator.generateEndTelemetry(type, Mode.PLAY, CONTENT_DETAIL, HOME, object, rollup, correlation);
  }

  /** The user leaves the page. */
  back(isNavBack: boolean): void {
    this.screen.back(isNavBack, { ...this.context(), identifier: this.loader.identifier() });
    this.generateEndEvent();
    this.generateQRSessionEndEvent();
  }

  /**
   * The details are spread last, so a caller can replace parts of the context, or blank them with
   * undefined.
   */
  touched(subtype: InteractSubtype, details?: InteractDetails): void {
    this.screen.touched(subtype, { ...this.context(), ...details });
  }

  signInPromptViewed(): void {
    this.screen.viewed({ ...this.context(), pageId: PageId.SIGNIN_POPUP });
  }

  cancelled({ contentData }: Content, downloadProgress: number): void {
    this.generator.generateContentCancelClickedTelemetry(contentData, downloadProgress);
  }

  private generateQRSessionEndEvent(): void {
    this.endScan(this.opening, this.opening.content?.identifier ?? '', this.opening.corRelation);
  }

  private context() {
    return { object: this.telemetryObject(), rollup: this.objRollup(), correlation: this.corRelationList() };
  }
}
