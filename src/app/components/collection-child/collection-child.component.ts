/*
 * Flattens the tree under `childData` into rows, and handles a tap according to the page that
 * shows them. On the contents page `setContentId` stores the chosen unit and goes back; elsewhere
 * a row opens its details page or is announced on `Events` for playing. In a course,
 * `navigateToDetailsPage` first checks whether the user may open lessons, and asks before an
 * assessment whose batch has ended. `TextbookTocService` is given the selection before either
 * navigation starts.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Content, ContentStateResponse, CorrelationData, EnrolledCourse } from '@sdk';
import { doneOf } from '@sdk/course/how-far';
import { TextbookTocService } from '@src/app/collection-detail-qrx/textbook-toc-service';
import {
  ContentType,
  Environment,
  EventTopics,
  InteractSubtype,
  MimeType,
  PageId,
  RouterLinks,
} from '@src/app/constants';
import { MimeTypePipe } from '@src/pipes/mime-type.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { Events } from '@src/services/events.service';
import { NavigationService } from '@src/services/navigation.service';
import { type Answer, QuestionService } from '@src/services/question.service';
import { isUnit } from '@src/util/content-tree';
import { ContentUtil } from '@src/util/content-util';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { addIcons } from 'ionicons';
import { alertCircleOutline } from 'ionicons/icons';
import { ComingSoonNoticeService } from './coming-soon-notice.service';
import { ContentIconComponent } from './content-icon.component';

addIcons({ alertCircleOutline });

const BATCH_HAS_ENDED = 2;
/**
 * One instance for all rows, called as a plain function by `isDrawn`.
 */
const mimeTypes = new MimeTypePipe();

interface Row {
  node: Content;
  /** 0 for the node that the page has placed. */
  level: number;
}

/**
 * A node of a table of contents with all that lies below it: lessons to play on a textbook's page, units to choose on the
 * contents page, lessons with their progress in a course. Each row has its node's identifier as its id.
 */
@Component({
  selector: 'app-collection-child',
  imports: [ContentIconComponent, IonIcon, TranslatePipe],
  templateUrl: './collection-child.component.html',
  styleUrl: './collection-child.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CollectionChildComponent {
  private readonly events = inject(Events);
  private readonly navigation = inject(NavigationService);
  private readonly questions = inject(QuestionService);
  private readonly selection = inject(TextbookTocService);
  private readonly telemetry = screenTelemetry(PageId.COLLECTION_DETAIL, Environment.HOME);
  protected readonly cards = inject(CardPictureService);
  protected readonly comingSoon = inject(ComingSoonNoticeService);

  readonly childData = input.required<Content>();
  /** The top-level unit that holds it. */
  readonly rootUnitId = input<string>();
  /** Its place in that unit, and the page's own depth. */
  readonly index = input(0);
  readonly depth = input<string>();
  readonly corRelationList = input<CorrelationData[]>();
  readonly activeMimeTypeFilter = input<readonly string[]>(['all']);

  readonly isTextbookTocPage = input(false);
  /** The unit to mark on the contents page. */
  readonly currentUnitId = input<string>();

  readonly fromCourseToc = input(false);
  readonly isEnrolled = input(false);
  readonly isBatchNotStarted = input(false);
  /** Who has written the course may open its lessons without being in a batch. */
  readonly isCreator = input(false);
  readonly updatedCourseCardData = input<EnrolledCourse>();
  readonly batch = input<{ status?: number }>();
  readonly contentStatusData = input<ContentStateResponse>();

  protected readonly isUnit = isUnit;
  /**
   * Filtered only after flattening, so a node that isn't drawn doesn't take its children with it.
   * They keep the level they have in the whole tree.
   */
  protected readonly rows = computed(() => rowsOf(this.childData()).filter(({ node }) => this.isDrawn(node)));
  /**
   * Empty unless the user is enrolled, even if `contentStatusData` holds progress. The wording in
   * `wantsAssessment` follows from this too.
   */
  protected readonly completed = computed(() =>
    doneOf((this.isEnrolled() && this.contentStatusData()?.contentList) || []),
  );

  protected readonly setContentId = oneAtATime(async (unit: Content) => {
    this.telemetry.touched(InteractSubtype.SUBUNIT_CLICKED, {
      pageId: PageId.TEXTBOOK_TOC,
      object: ContentUtil.getTelemetryObject(unit),
      values: { unitClicked: unit.identifier },
    });
    // Stored before going back, so that the choice is in place when the earlier page shows again.
    this.selection.setTextbookIds({ rootUnitId: this.rootUnitId(), contentId: unit.identifier, unit });
    await this.navigation.back();
  });

  protected readonly navigateToDetailsPage = oneAtATime(async (row: Row) => {
    // Read once, so that the event carries the same values that the check has used.
    const [isEnrolled, isBatchNotStarted] = [this.isEnrolled(), this.isBatchNotStarted()];
    // A course's lessons open for its creator, or for someone enrolled whose batch has started.
    // For others the course page gets the event and decides what to say. Enrolled with a batch not
    // yet started, for instance, publishes true and true, and nothing opens.
    if (this.fromCourseToc() && !this.isCreator() && (!isEnrolled || isBatchNotStarted)) {
      this.events.publish('courseToc:content-clicked', { isEnrolled, isBatchNotStarted });
      return;
    }
    const { contentType, contentData } = row.node;
    // A tap on a nested course does nothing.
    if (contentType === ContentType.COURSE) return;
    // Without a batch this is false, so an assessment then opens without a question.
    const isTooLate = contentData.contentType === ContentType.SELF_ASSESS && this.batch()?.status === BATCH_HAS_ENDED;
    // The question is put only when it is too late; otherwise the details open straight away.
    if (!isTooLate || (await this.wantsAssessment(row.node))) await this.openDetails(row);
  });

  protected playContent(content: Content): void {
    this.events.publish(EventTopics.CONTENT_TO_PLAY, { content });
  }

  /**
   * The kind of content is tested before the MIME type, so an assessment gets its own picture
   * whatever its format. What is neither document nor video gets the touch picture.
   */
  protected getContentTypeIcon({ mimeType, contentData }: Content): string {
    const isOneOf = (types: readonly string[]) => types.includes(mimeType);
    if (contentData.contentType === ContentType.SELF_ASSESS) return 'assets/imgs/selfassess.svg';
    if (isOneOf(MimeType.DOCS)) return 'assets/imgs/doc.svg';
    return isOneOf(MimeType.VIDEO) ? 'assets/imgs/play.svg' : 'assets/imgs/touch.svg';
  }

  /**
   * On the contents page only units are drawn, and the MIME type filter has no say.
   */
  private isDrawn(node: Content): boolean {
    return this.isTextbookTocPage() ? isUnit(node) : mimeTypes.transform(node, this.activeMimeTypeFilter());
  }

  private wantsAssessment({ identifier }: Content): Promise<Answer> {
    const action = this.completed().has(identifier) ? 'REDO' : 'START';
    // Both keys are built from the action: 'START' gives START_ASSESSMENT and
    // TRAINING_ENDED_START_ASSESSMENT. `as const` keeps them literal types instead of plain
    // strings, so a new action needs texts under both patterns.
    const [heading, title] = [`${action}_ASSESSMENT`, `TRAINING_ENDED_${action}_ASSESSMENT`] as const;
    // A tap beside the popup doesn't close it.
    const look = { cssClass: 'qv-dw-delete-popover', showBackdrop: false, backdropDismiss: false };
    return this.questions.ask({ heading, title, yes: action, no: 'SKIP' }, look);
  }

  private async openDetails({ node: content, level }: Row): Promise<void> {
    // Only the node that the page has placed knows its position and where the user came from.
    const corRelation = level ? undefined : this.corRelationList();
    // Level 0 is falsy, so the placed node gets a label: depth "1" and index 2 give "1.3", and
    // without a depth just "3". A node further down gets none.
    const depth = level ? undefined : positionLabel(this.depth(), this.index());
    // No `unit` is passed here, unlike in `setContentId`.
    this.selection.setTextbookIds({ rootUnitId: this.rootUnitId(), contentId: content.identifier });
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, {
      object: ContentUtil.getTelemetryObject(content),
      values: { contentClicked: content.identifier },
      correlation: corRelation,
    });
    const state = { isChildContent: true, content, depth, corRelation, course: this.updatedCourseCardData() };
    await this.navigation.open(RouterLinks.CONTENT_DETAILS, state);
  }
}

/** "1.3" for the third item of a collection at the depth "1". */
export const positionLabel = (depth: string | undefined, index: number): string =>
  [depth, index + 1].filter(Boolean).join('.');

/**
 * Puts each node before its children, in reading order: A with the children B and D, where B holds
 * C, gives A 0, B 1, C 2, D 1. A node without `children` is a single row.
 */
const rowsOf = (node: Content, level = 0): Row[] => [
  { node, level },
  ...(node.children ?? []).flatMap((child) => rowsOf(child, level + 1)),
];
