import { defer, finalize, map, NEVER, type Observable, of, ReplaySubject, startWith } from 'rxjs';
import type { Statement } from '../content/get-contents-handler';
import type { ContentService } from '../content/types';
import type { CourseService } from '../course/types';
import { put } from '../db/put';
import { LearnerAssessmentsEntry, LearnerSummaryEntry } from '../db/schema';
import type { DbService, Row } from '../db/types';
import { EventNamespace, type EventsBusEvent, type EventsBusService } from '../events/types';
import type { SharedPreferences } from '../preferences/types';
import type { ProfileService } from '../profile/types';
import { type QuorvelTelemetry, TelemetryEventType } from '../telemetry/types';
import { CourseProgress } from './course-progress';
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

const ANSWERS = LearnerAssessmentsEntry.TABLE_NAME;
const PLAYS = LearnerSummaryEntry.TABLE_NAME;
const OF_LEARNER = 'uid = ? AND content_id = ?';

export class SummarizerServiceImpl implements SummarizerService {
  private readonly stopped$ = new ReplaySubject<void>(1);
  private readonly handler: SummaryTelemetryEventHandler;

  constructor(
    private readonly db: DbService,
    contents: ContentService,
    private readonly eventsBus: EventsBusService,
    courses: CourseService,
    preferences: SharedPreferences,
    profiles: ProfileService,
  ) {
    const progress = new CourseProgress(courses, contents, preferences, eventsBus, this.stopped$);
    this.handler = new SummaryTelemetryEventHandler(this, progress, contents, profiles);
  }

  onInit(): Observable<undefined> {
    return defer(() => {
      this.eventsBus.registerObserver({ namespace: EventNamespace.TELEMETRY, observer: this });
      return NEVER.pipe(startWith(undefined));
    }).pipe(finalize(() => this.stopped$.next()));
  }

  onEvent({ type, payload }: EventsBusEvent): Observable<undefined> {
    return type === TelemetryEventType.SAVE
      ? this.handler.handle(payload as QuorvelTelemetry.Telemetry)
      : of(undefined);
  }

  getSummary({ uids, contentId }: SummaryRequest): Observable<LearnerAssessmentSummary[]> {
    return defer(async () => {
      if (!uids && !contentId) throw new Error('A summary needs users or a content');
      const rows = await this.run(
        uids ? SummarizerQueries.getChildProgressQuery(uids) : SummarizerQueries.getContentProgressQuery(contentId!),
      );
      const idOf = (row: Row) => String(row['content_id']);
      const names = await this.run(SummarizerQueries.getContentNamesQuery(rows.map(idOf), uids ?? []));
      const contents = new Map(names.map(SummarizerHandler.rowToContentCache).map((each) => [each.identifier, each]));
      return rows.map((row) => SummarizerHandler.rowToSummary(row, contents.get(idOf(row))));
    });
  }

  getLearnerAssessmentDetails({
    uids = [],
    contentId = '',
  }: SummaryRequest): Observable<Map<string, ReportDetailPerUser>> {
    const statement = SummarizerQueries.getDetailReportsQuery(uids, contentId);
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
    return defer(async () => {
      const answer = SummarizerHandler.eventToAnswer(event);
      if (!answer.qid) return false;
      const modelJson = SummarizerHandler.answerToRow(answer);
      const selection = SummarizerQueries.getUpdateSelection();
      const selectionArgs = [answer.uid, answer.contentId, answer.hierarchyData, answer.qid];
      return this.db.transaction((tx) => put(tx, { table: ANSWERS, selection, selectionArgs, modelJson }));
    });
  }

  saveLearnerContentSummaryDetails(event: QuorvelTelemetry.Telemetry): Observable<boolean> {
    return defer(() =>
      this.db.transaction(async (tx) => {
        const play = SummarizerHandler.eventToPlay(event);
        const [earlier] = await tx.read({
          table: PLAYS,
          selection: SummarizerQueries.getLearnerSummaryReadSelection(),
          selectionArgs: [play.uid, play.contentId, play.hierarchyData],
        });
        // The table replaces the earlier row.
        return (await tx.insert({ table: PLAYS, modelJson: SummarizerHandler.playToRow(play, earlier) })) > 0;
      }),
    );
  }

  deletePreviousAssessmentDetails(uid: string, contentId: string): Observable<undefined> {
    return defer(() =>
      this.db.transaction(async (tx) => {
        for (const table of [PLAYS, ANSWERS]) {
          await tx.delete({ table, selection: OF_LEARNER, selectionArgs: [uid, contentId] });
        }
        return undefined;
      }),
    );
  }

  private list<T>(statement: Statement, toRecord: (row: Row) => T): Observable<T[]> {
    return defer(async () => (await this.run(statement)).map(toRecord));
  }

  private run({ sql, args }: Statement): Promise<Row[]> {
    return this.db.execute(sql, false, args);
  }
}
