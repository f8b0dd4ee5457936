/*
 * Shows how a group did in one content, as rows by member or rows by question, and exports the
 * single answers as a file. The content, the group and its member ids arrive as navigation state;
 * the ids live in a signal from which the request to the summarizer is computed. Each view has its
 * own result signal, and computed values turn these into table rows and a shared summary. Showing
 * the page loads the current view, while an import refreshes the members first and then both
 * views. The export takes names and averages from the loaded member results, so these have to be
 * there before it runs.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslateService } from '@ngx-translate/core';
import type { QuestionReport, SummaryRequest, UserReport } from '@sdk';
import type { AssessmentColumns, AssessmentData } from '@src/app/components/assessment-details/assessment-data';
import { AssessmentDetailsComponent } from '@src/app/components/assessment-details/assessment-details.component';
import { PageBarComponent } from '@src/app/components/page-bar/page-bar.component';
import { SegmentsComponent } from '@src/app/components/segments/segments.component';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { SUMMARIZER_SERVICE } from '@src/config/sdk-tokens';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { onBack } from '@src/util/on-back';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { download } from 'ionicons/icons';
import { GroupReportAlertComponent } from '../group-report-alert/group-report-alert.component';
import type { GroupMembers, GroupReportNavState } from '../nav-state';
import { groupCsv } from '../report-csv';
import { type MemberRow, memberRow, type QuestionRow, questionRow, withPlaces } from '../report-rows';
import { averagesOf } from '../report-texts';
import { ReportsService } from '../reports.service';

addIcons({ download });

type View = 'users' | 'questions';

/** How the members of a group did in one content: by member, and by question. */
@Component({
  selector: 'app-group-report-list',
  imports: [AssessmentDetailsComponent, IonContent, PageBarComponent, SegmentsComponent],
  templateUrl: './group-report-list.component.html',
  styleUrl: '../report-page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GroupReportListComponent {
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly reports = inject(ReportsService);
  private readonly summarizer = inject(SUMMARIZER_SERVICE);
  private readonly translate = inject(TranslateService);
  private readonly telemetry = screenTelemetry(PageId.REPORTS_GROUP_ASSESMENT_DETAILS, Environment.USER);
  /** A page that was opened without it is left at once. */
  private readonly navData = this.navigation.state() as GroupReportNavState;
  /**
   * Starts with the members that came with the page; followFile may replace them, and the request
   * and the question rows follow. The report and the group are still read from navData.
   */
  private readonly members = signal<GroupMembers>(this.navData);
  /**
   * Being computed, it first reads navData.report when a load asks for it, not while the fields
   * are set up, where a missing report would throw.
   */
  private readonly request = computed((): SummaryRequest => ({
    uids: this.members().uids,
    contentId: this.navData.report.contentId,
  }));

  /**
   * Fields are set before the constructor can send the user back, so a missing report must be
   * tolerated here.
   */
  protected readonly contentName = this.navData.report?.name ?? '';
  protected readonly views = [
    { value: 'users', label: 'BY_USERS' },
    { value: 'questions', label: 'BY_QUESTIONS' },
  ] as const;
  /**
   * Texts would sort wrongly: "100:00" comes before "99:59", but 6000 seconds come after 5999.
   */
  protected readonly fromUserColumns: AssessmentColumns<MemberRow> = [
    { name: 'FIRST_NAME', prop: 'userName', sortBy: 'place' },
    { name: 'TIME', prop: 'totalTimespent', sortBy: 'seconds' },
    { name: 'SCORE', prop: 'score' },
  ];
  /**
   * The share lets "1/2" and "2/4" rank equally at 0.5, and qindex keeps question 1234 in its
   * place although its label reads "Q234".
   */
  protected readonly fromQuestionColumns: AssessmentColumns<QuestionRow> = [
    { name: 'QUESTIONS', prop: 'index', sortBy: 'qindex' },
    { name: 'MARKS', prop: 'maxScore' },
    { name: 'ACCURACY', prop: 'accuracy', sortBy: 'share' },
  ];

  protected readonly reportType = signal<View>('users');
  /**
   * Undefined means not loaded yet. An empty list counts as loaded, so fetchAssessment doesn't ask
   * again for a group without answers.
   */
  protected readonly responseByUser = signal<UserReport[] | undefined>(undefined);
  private readonly responseByQuestion = signal<QuestionReport[]>([]);
  /** The card is the same in both views. */
  private readonly summary = computed(() => {
    // With no members, loaded or not, averagesOf gives nothing, and score and time stay undefined
    // instead of becoming NaN.
    const averages = averagesOf(this.responseByUser() ?? []);
    return { fromGroup: true, totalScore: averages?.score, uiTotalTime: averages?.time };
  });
  protected readonly fromUserAssessment = computed((): AssessmentData<MemberRow> => ({
    ...this.summary(),
    uiRows: withPlaces(
      this.responseByUser()?.map((member) => memberRow(member, this.navData.report)) ?? [],
      ({ userName }) => userName,
      this.translate.getCurrentLang(),
    ),
    questionsScore: this.navData.report?.totalQuestionsScore,
  }));
  protected readonly fromQuestionAssessment = computed((): AssessmentData<QuestionRow> => ({
    ...this.summary(),
    uiRows: this.responseByQuestion().map((question) => questionRow(question, this.members())),
    popupCallback: GroupReportAlertComponent,
  }));

  constructor() {
    onBack(() => this.goBack());
    onTopic('users:imported', () => this.followFile());
    whileShown(() => {
      // The check comes before the load, whose request needs report.contentId.
      if (!this.navData.report) return this.goBack();
      this.header.hideHeader();
      void this.fetchAssessment(this.reportType());
    });
  }

  protected async fetchAssessment(view: View): Promise<void> {
    const { REPORTS_BY_USER_CLICKED, REPORTS_BY_QUESTION_CLICKED } = InteractSubtype;
    this.telemetry.touched(view === 'users' ? REPORTS_BY_USER_CLICKED : REPORTS_BY_QUESTION_CLICKED);
    // Member results are read only while there are none; question results are read on each call.
    if (view === 'questions' || !this.responseByUser()) await this.load(view);
  }

  /** It may have brought new members, too. */
  private async followFile(): Promise<void> {
    // The members are set before the loads start, since the request is computed from them;
    // otherwise both views would be asked for with the old ids. If no members come back, the
    // earlier ones serve for the reload.
    const members = await this.reports.load(this.reports.membersOf(this.navData.group));
    if (members) this.members.set(members);
    await Promise.all(this.views.map(({ value }) => this.load(value)));
  }

  private async load(view: View): Promise<void> {
    if (view === 'questions') {
      const questions = await this.reports.load(this.summarizer.getReportByQuestions(this.request()));
      if (questions) this.responseByQuestion.set(questions);
    } else {
      const members = await this.reports.load(this.summarizer.getReportsByUser(this.request()));
      if (members) this.responseByUser.set(members);
    }
  }

  /** Only the file holds every single answer, and a class gives thousands: they are read now. */
  protected readonly importcsv = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.DOWNLOAD_REPORT_CLICKED);
    const results = await this.reports.load(this.summarizer.getLearnerAssessmentDetails(this.request()));
    if (!results) return;
    const { group, report } = this.navData;
    // The text is composed in a callback because it needs the device id and the export time, which
    // arrive as its argument.
    await this.reports.download(group.gid, report.contentId, (made) =>
      groupCsv(this.navData, this.responseByUser()!, results, made),
    );
  });

  protected goBack(): void {
    void this.navigation.back(1, RouterLinks.REPORTS);
  }
}
