/*
 * Shows one user's results in one content and saves them as a CSV file. The user and the content
 * come from the navigation state, and a page without a report in it goes back. While the page is
 * shown, `load` reads the details from the summarizer into `response`, and `assessmentData`
 * derives the table and the totals from that signal. A published 'users:imported' runs the same
 * `load` again, so an open report follows new results. The download stays disabled until
 * `response` is filled.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { ReportDetailPerUser } from '@sdk';
import type { AssessmentColumns, AssessmentData } from '@src/app/components/assessment-details/assessment-data';
import { AssessmentDetailsComponent } from '@src/app/components/assessment-details/assessment-details.component';
import { PageBarComponent } from '@src/app/components/page-bar/page-bar.component';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { SUMMARIZER_SERVICE } from '@src/config/sdk-tokens';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { download } from 'ionicons/icons';
import type { UserReportNavState } from '../nav-state';
import { ReportAlertComponent } from '../report-alert/report-alert.component';
import { userCsv } from '../report-csv';
import { type AnswerRow, answerRow } from '../report-rows';
import { formatTime } from '../report-texts';
import { ReportsService } from '../reports.service';

addIcons({ download });

/** How one user did in one content, question by question. */
@Component({
  selector: 'app-user-report',
  imports: [AssessmentDetailsComponent, IonContent, PageBarComponent],
  template: `
    <app-page-bar
      [heading]="contentName"
      icon="download"
      actionLabel="DOWNLOAD"
      [actionDisabled]="!response()"
      (back)="goBack()"
      (action)="importcsv()"
    />
    <ion-content [scrollY]="false">
      <app-assessment-details [assessmentData]="assessmentData()" [columns]="columns" />
    </ion-content>
  `,
  styleUrl: '../report-page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UserReportComponent {
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly reports = inject(ReportsService);
  private readonly summarizer = inject(SUMMARIZER_SERVICE);
  private readonly telemetry = screenTelemetry(PageId.REPORTS_USER_ASSESMENT_DETAILS, Environment.USER);
  /** A page that was opened without it is left at once. */
  private readonly navData = this.navigation.state() as UserReportNavState;

  /**
   * Field initialisers run before the check in the constructor, so a state without a report must
   * not throw here.
   */
  protected readonly contentName = this.navData.report?.name ?? '';
  /**
   * `prop` names the text that is shown, `sortBy` the value it is ordered by. A result of '10/10'
   * thus comes after '2/2', though as text it would come before.
   */
  protected readonly columns: AssessmentColumns<AnswerRow> = [
    { name: 'QUESTION_MARKS', prop: 'index', sortBy: 'qindex' },
    { name: 'TIME', prop: 'timespent', sortBy: 'seconds' },
    { name: 'RESULT', prop: 'result', sortBy: 'score' },
  ];
  protected readonly response = signal<ReportDetailPerUser | undefined>(undefined);
  protected readonly assessmentData = computed((): AssessmentData<AnswerRow> | undefined => {
    const results = this.response();
    // Undefined until the first read has succeeded, which is not the same as a report without
    // rows.
    if (!results) return undefined;
    return {
      uiRows: results.reportDetailsList.map(answerRow),
      totalScore: results.totalScore,
      maxTotalScore: results.maxTotalScore,
      totalQuestionsScore: this.navData.report.totalQuestionsScore,
      uiTotalTime: formatTime(results.totalTime),
      fromUser: true,
      popupCallback: ReportAlertComponent,
    };
  });

  constructor() {
    this.telemetry.viewed();
    onBack(() => this.goBack());
    whileShown((visit) => {
      // Has to come before the load, which takes the report's fields apart and would throw without
      // one.
      if (!this.navData.report) return this.goBack();
      this.header.hideHeader();
      visit.onTopic('users:imported', () => this.load());
      void this.load();
    });
  }

  /**
   * Returns the promise of the download, which also waits for `doubleTapOver`. The second tap of a
   * double tap therefore falls into the first run and saves no second file.
   */
  protected readonly importcsv = oneAtATime(() => {
    this.telemetry.touched(InteractSubtype.DOWNLOAD_REPORT_CLICKED);
    const { uid, contentId } = this.navData.report;
    // The button is enabled only once `response` is set, and nothing sets it back to undefined, so
    // the `!` holds.
    return this.reports.download(uid, contentId, (made) => userCsv(this.navData, this.response()!, made));
  });

  protected goBack(): void {
    void this.navigation.back(1, RouterLinks.REPORTS);
  }

  private async load(): Promise<void> {
    const { uid, contentId } = this.navData.report;
    const results = await this.reports.load(this.summarizer.getLearnerAssessmentDetails({ uids: [uid], contentId }));
    // After a failed read `results` is undefined, and a user without an entry isn't in the map. In
    // both cases the results read earlier stay on the screen.
    if (results?.has(uid)) this.response.set(results.get(uid));
  }
}
