/*
 * Lists the contents answered by one user or by a group's members, and opens the matching report
 * for the one that is tapped. The navigation state tells the two cases apart, and its uids go into
 * the summary request. For a group, each read first fetches the members again and merges them into
 * that state, which the next page then receives in part. Loading starts in the constructor and is
 * repeated after an import.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type LearnerAssessmentSummary, TelemetryObject } from '@sdk';
import { NobodyNoticeComponent } from '@src/app/components/nobody-notice/nobody-notice.component';
import { Environment, InteractSubtype, ObjectType, PageId, RouterLinks } from '@src/app/constants';
import { SUMMARIZER_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { onBack } from '@src/util/on-back';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { addIcons } from 'ionicons';
import { arrowForward } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import type { ReportListNavState } from '../nav-state';
import { ReportsService } from '../reports.service';

addIcons({ arrowForward });

/** The contents in which a user, or the members of a group, have answered questions on this device. */
@Component({
  selector: 'app-report-list',
  imports: [IonContent, IonIcon, NobodyNoticeComponent, TranslatePipe],
  templateUrl: './report-list.component.html',
  styleUrl: './report-list.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportListComponent {
  private readonly texts = inject(TextService);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly reports = inject(ReportsService);
  private readonly summarizer = inject(SUMMARIZER_SERVICE);
  private readonly telemetry = screenTelemetry(PageId.REPORTS_ASSESMENT_CONTENT_LIST, Environment.USER);
  /**
   * Replaced by read() in the group case, so that goToGroupReportsList hands on the members that
   * the list was read for.
   */
  private navData = this.navigation.state() as ReportListNavState;

  /**
   * The presence of the key decides. It can be settled once, because read() spreads the earlier
   * state and keeps its marker.
   */
  protected readonly isFromUsers = 'isFromUsers' in this.navData;
  /** Absent while it is being read. */
  protected readonly listOfReports = signal<LearnerAssessmentSummary[] | undefined>(undefined);

  constructor() {
    onBack(() => this.goBack());
    whileShown(() => {
      if (!this.navData.uids) return this.goBack();
      this.header.showHeaderWithBackButton([], this.texts.translateMessage('REPORTS'));
    });
    // Without uids the page only leaves again: no view is reported, nothing is read and no import
    // is followed.
    if (!this.navData.uids) return;
    this.telemetry.viewed();
    void this.load();
    onTopic('users:imported', () => this.load());
  }

  protected readonly goToGroupReportsList = oneAtATime((report: LearnerAssessmentSummary) => {
    const object = new TelemetryObject(report.contentId, ObjectType.CONTENT, '');
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, { object });
    if ('isFromUsers' in this.navData) {
      return this.navigation.open('reports/user-report', { report, handle: this.navData.handle });
    }
    // Reached only for a group, as the check above has narrowed the union; the user's variant has
    // no users or group to pass on.
    const { uids, users, group } = this.navData;
    return this.navigation.open('reports/group-report', { report, uids, users, group });
  });

  protected scoreOf({ totalScore, totalQuestionsScore, totalMaxScore }: LearnerAssessmentSummary): string {
    // A declared score that is missing or 0 gives way to totalMaxScore. A score of 7 out of 10
    // reads "7 /10"; when both maxima are missing or 0, it reads just "7".
    const most = totalQuestionsScore || totalMaxScore;
    return most ? `${totalScore} /${most}` : `${totalScore}`;
  }

  private async load(): Promise<void> {
    const reports = await this.reports.load(this.read());
    // If nothing comes back, the earlier list stays. Without an earlier one the list becomes
    // empty, since undefined would go on meaning that it is still being read.
    this.listOfReports.update((earlier) => reports ?? earlier ?? []);
  }

  private async read(): Promise<LearnerAssessmentSummary[]> {
    // The merge must finish before the request below, which takes its uids from the merged state.
    if ('group' in this.navData)
      this.navData = { ...this.navData, ...(await this.reports.membersOf(this.navData.group)) };
    // Takes the first value and unsubscribes; a stream that ends without a value rejects.
    return firstValueFrom(this.summarizer.getSummary({ uids: this.navData.uids }));
  }

  private goBack(): void {
    void this.navigation.back(1, RouterLinks.REPORTS);
  }
}
