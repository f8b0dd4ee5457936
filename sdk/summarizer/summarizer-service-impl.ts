/*
 * Connects the learners' results to the rest of the SDK, with a writing and a reading side.
 * Telemetry events arrive from the events bus in `onEvent` and go to the event handler, which
 * begins once `onInit` has been subscribed to. Reports take a statement from `SummarizerQueries`,
 * run it and map the rows with `SummarizerHandler`. The database work of the public methods waits
 * for a subscription, and a second subscription does it again.
 */
import { defer, map, NEVER, type Observable, of, startWith } from 'rxjs';
import type { Statement } from '../content/get-contents-handler';
import type { ContentService } from '../content/types';
import type { CourseService } from '../course/types';
import type { DbService, Row } from '../db/types';
import { ErrorEventType, EventNamespace, type EventsBusEvent, type EventsBusService } from '../events/types';
import type { SharedPreferences } from '../preferences/types';
import type { ProfileService } from '../profile/types';
import { type QuorvelTelemetry, TelemetryEventType } from '../telemetry/types';
import { CourseProgress } from './course-progress';
import type { EndedPlays } from './ended-plays';
import { LearnerResults } from './learner-results';
import { Plays } from './plays';
import { SummarizerHandler } from './summarizer-handler';
import { SummarizerQueries } from './summarizer-queries';
import { SummaryTelemetryEventHandler } from './summary-telemetry-event-handler';
import type {
  LearnerAssessmentSummary,
  QuestionDetail,
  QuestionReport,
  ReportDetailPerUser,
  SummarizerService,
  SummaryRequest,
  UserReport,
} from './types';

export class SummarizerServiceImpl implements SummarizerService {
  /**
   * Shared with the event handler, so that `isBeingAnswered` sees the plays which events have
   * started.
   */
  private readonly plays: Plays;
  private readonly handler: SummaryTelemetryEventHandler;

  constructor(
    private readonly db: DbService,
    contents: ContentService,
    private readonly eventsBus: EventsBusService,
    courses: CourseService,
    preferences: SharedPreferences,
    profiles: ProfileService,
    endedPlays: EndedPlays,
  ) {
    const progress = new CourseProgress(courses, contents, preferences, eventsBus, endedPlays);
    // `Plays` knows nothing of the events bus: what it hands to this callback is announced as an
    // error event.
    this.plays = new Plays(db, (payload) => {
      const event = { type: ErrorEventType.RESULT_NOT_STORED, payload };
      eventsBus.emit({ namespace: EventNamespace.ERROR, event });
    });
    this.handler = new SummaryTelemetryEventHandler(this.plays, progress, endedPlays, contents, profiles);
  }

  onInit(): Observable<undefined> {
    return defer(() => {
      // Registering comes first and is not held up by the work left from the last session, so
      // events that arrive meanwhile are already handled.
      this.eventsBus.registerObserver({ namespace: EventNamespace.TELEMETRY, observer: this });
      // Not awaited: a failure is only logged and doesn't keep `onInit` from emitting.
      this.handler.finishLastSession().catch((error) => console.error('What was played last was not stored', error));
      // Emits once and then never completes, so whoever waits for completion would wait forever.
      return NEVER.pipe(startWith(undefined));
    });
  }

  /**
   * The cast holds only for SAVE events, whose payload is a telemetry event; other types are
   * answered without reading their payload.
   */
  onEvent({ type, payload }: EventsBusEvent): Observable<undefined> {
    return type === TelemetryEventType.SAVE
      ? this.handler.handle(payload as QuorvelTelemetry.Telemetry)
      : of(undefined);
  }

  isBeingAnswered(uid: string, contentId: string): boolean {
    return this.plays.isBeingAnswered(uid, contentId);
  }

  getSummary({ uids, contentId }: SummaryRequest): Observable<LearnerAssessmentSummary[]> {
    return defer(async () => {
      // Thrown inside the deferred function, so the caller gets it as an error of the observable
      // and not as an exception. An empty list of users passes this check, and users win when both
      // are given.
      if (!uids && !contentId) throw new Error('A summary needs users or a content');
      const rows = await this.run(
        uids ? SummarizerQueries.getChildProgressQuery(uids) : SummarizerQueries.getContentProgressQuery(contentId!),
      );
      const idOf = (row: Row) => String(row['content_id']);
      // When a content was asked for, its id is in this list once per learner; the query groups by
      // identifier, so there is still one name for it.
      const names = await this.run(SummarizerQueries.getContentNamesQuery(rows.map(idOf)));
      const contents = new Map(names.map(SummarizerHandler.rowToContentCache).map((each) => [each.identifier, each]));
      // A content without a record gives undefined here, and `rowToSummary` then shows its id as
      // the name and 0 as its declared score.
      return rows.map((row) => SummarizerHandler.rowToSummary(row, contents.get(idOf(row))));
    });
  }

  getLearnerAssessmentDetails({
    uids = [],
    contentId = '',
  }: SummaryRequest): Observable<Map<string, ReportDetailPerUser>> {
    const statement = SummarizerQueries.getDetailReportsQuery(uids, contentId);
    // Learners without rows get no entry in the map, so callers must expect a missing key.
    return defer(() => this.run(statement)).pipe(map(SummarizerHandler.rowsToReportsPerUser));
  }

  getReportsByUser({ uids = [], contentId = '' }: SummaryRequest): Observable<UserReport[]> {
    return this.list(SummarizerQueries.getReportsByUserQuery(uids, contentId), SummarizerHandler.rowToUserReport);
  }

  getReportByQuestions({ uids = [], contentId = '' }: SummaryRequest): Observable<QuestionReport[]> {
    return this.list(SummarizerQueries.getQuestionReportsQuery(uids, contentId), SummarizerHandler.rowToQuestionReport);
  }

  getDetailsPerQuestion({ uids = [], contentId = '', qId = '' }: SummaryRequest): Observable<QuestionDetail[]> {
    const statement = SummarizerQueries.getQuetsionDetailsQuery(uids, contentId, qId);
    return this.list(statement, SummarizerHandler.rowToQuestionDetail);
  }

  saveLearnerAssessmentDetails(event: QuorvelTelemetry.Telemetry): Observable<boolean> {
    // An event that is no answer gives false without opening a transaction.
    return defer(async () =>
      LearnerResults.isAnswer(event) ? this.db.transaction((tx) => LearnerResults.putAnswer(tx, event)) : false,
    );
  }

  saveLearnerContentSummaryDetails(event: QuorvelTelemetry.Telemetry): Observable<boolean> {
    return defer(() => this.db.transaction((tx) => LearnerResults.putPlay(tx, event)));
  }

  /**
   * Whatever `remove` returns is dropped: callers learn only that the transaction has ended, or
   * get its error.
   */
  deletePreviousAssessmentDetails(uid: string, contentId: string): Observable<undefined> {
    return defer(() => this.db.transaction((tx) => LearnerResults.remove(tx, uid, contentId))).pipe(
      map(() => undefined),
    );
  }

  /**
   * `toRecord` goes straight to `Array.map`, which also passes the index. Mappings with an
   * optional second parameter, such as `rowToSummary`, must therefore be wrapped first, or they
   * would take the index for their content.
   */
  private list<T>(statement: Statement, toRecord: (row: Row) => T): Observable<T[]> {
    return defer(async () => (await this.run(statement)).map(toRecord));
  }

  private run({ sql, args }: Statement): Promise<Row[]> {
    return this.db.execute(sql, false, args);
  }
}
