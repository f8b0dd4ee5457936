/*
 * Shows the help document and sends to the telemetry which questions are opened and whether the
 * answers helped. A document that is read goes into one signal, and the shown one follows it
 * unless an answer is open. Feedback isn't reported directly: it is posted to the app's own window
 * and comes back through the listener of the current visit. The button for a report hands the
 * document on to the next page.
 */
import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, linkedSignal, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { type FaqDetails, TelemetryObject } from '@sdk';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { OutsideLinksDirective } from '@src/directives/outside-links.directive';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { FaqComponent } from '@widgets/faq/faq.component';
import type { FaqAction, FaqDocument } from '@widgets/index';
import { FailureNoticeComponent } from '../components/failure-notice/failure-notice.component';
import { SupportMail } from '../faq-report-issue/support-mail';
import { FaqDocuments } from './faq-documents';
import { type HelpMessage, onHelpMessage, postHelpMessage } from './help-channel';

/** Questions that are often asked. Whether an answer has helped goes into the telemetry. */
@Component({
  selector: 'app-faq-help',
  imports: [FailureNoticeComponent, FaqComponent, IonContent, IonSpinner, OutsideLinksDirective, TranslatePipe],
  templateUrl: './faq-help.page.html',
  styleUrl: './faq-help.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FaqHelpPage {
  private readonly texts = inject(TextService);
  private readonly documents = inject(FaqDocuments);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly mail = inject(SupportMail);
  private readonly destroyRef = inject(DestroyRef);
  private readonly telemetry = screenTelemetry(PageId.FAQ, Environment.USER);

  /**
   * The newest document that was read, which may be ahead of the one on the screen.
   */
  private readonly latest = signal<FaqDetails | undefined>(undefined);
  /** An answer is open. A newer document waits until it is closed: the user may read, or write a remark. */
  private readonly isReading = signal(false);
  /**
   * Linked rather than computed, because it needs its own previous value to hold on to.
   */
  protected readonly data = linkedSignal<FaqDetails | undefined, FaqDetails | undefined>({
    source: this.latest,
    // If Hindi arrives while an English answer is open, the previous value stays. Closing the
    // answer changes isReading, which runs this again and lets Hindi in. With nothing shown yet,
    // the newest is taken in any case.
    computation: (latest, previous) => (this.isReading() && previous?.value) || latest,
  });
  protected readonly hasFailed = signal(false);
  /** For the list, which takes one document for good: the page shows the title itself. */
  protected readonly lists = computed<FaqDocument[]>(() => {
    // Before the first document both defaults apply, which gives a list without questions.
    const { constants, faqs = [] } = this.data() ?? {};
    return [{ constants: { ...constants, help: '' }, faqs }];
  });
  /** Only who has reported a problem can report another one. */
  protected readonly reportLabel = computed(() => {
    const { reportIssue, reportIssueMsg } = this.data()?.constants ?? {};
    // Before a report, the second text stands in where the document lacks the first. After one,
    // only the second will do.
    return this.mail.isWritten() ? reportIssueMsg : reportIssue || reportIssueMsg;
  });

  constructor() {
    whileShown((visit) => {
      this.header.showHeaderWithBackButton();
      // Heard only during a visit. The report's page listens to the same window, so a listener
      // that outlived the visit would count its messages here as well.
      visit.add(onHelpMessage((message) => this.receiveMessage(message)));
    });
    // Read once for the life of the page, not on each visit, so coming back keeps the document.
    this.getDataFromUrl();
    this.telemetry.viewed();
  }

  /**
   * Can be called again after a failure, as it takes the failure back first.
   */
  protected getDataFromUrl(): void {
    this.hasFailed.set(false);
    // The DestroyRef is passed because a later call runs outside the injection context, where
    // takeUntilDestroyed can't find one itself.
    const reading = this.documents.read().pipe(takeUntilDestroyed(this.destroyRef));
    reading.subscribe({
      next: (data) => this.latest.set(data),
      // Reached only when neither the user's language nor English gave a document, as the failure
      // of one alone is swallowed in the reading.
      error: (error) => {
        console.error('The help was not read', error);
        this.hasFailed.set(true);
      },
    });
  }

  protected toggleGroup({ position, isOpened = false }: FaqAction): void {
    // An action without isOpened counts as closing, which lets a waiting document in.
    this.isReading.set(isOpened);
    // The telemetry counts from 1: the question at position 0 has the id 1.
    const object = new TelemetryObject(String(position + 1), 'faq', '');
    this.telemetry.touched(InteractSubtype.HELP_SECTION_CLICKED, { object });
  }

  protected sendFeedback(action: HelpMessage['action'], { position, value }: FaqAction): void {
    postHelpMessage({ action, position, value });
  }

  protected readonly navigateToReportIssue = oneAtATime((data: FaqDetails) => {
    this.telemetry.touched(InteractSubtype.REPORT_ISSUE_CLICKED);
    return this.navigation.open(RouterLinks.FAQ_REPORT_ISSUE, { data });
  });

  /** The report's page takes its texts from the document, so the app's own stand in for the few that it needs. */
  protected reportWithoutDocument(): Promise<void> {
    const constants = {
      reportIssue: this.texts.translateMessage('REPORT_PROBLEM'),
      tellMoreMsg: this.texts.translateMessage('MORE_DETAILS'),
      initiateEmailButton: this.texts.translateMessage('BTN_SUBMIT'),
    };
    // The list of questions may be empty, but the document itself may not be missing: without one,
    // the report's page goes straight back to the help.
    return this.navigateToReportIssue({ constants, faqs: [] });
  }

  private receiveMessage(message: HelpMessage): void {
    // A mail belongs to the report's page, which reports it together with the finished body.
    if (message.action === 'initiate-email-clicked') return;
    this.telemetry.touched(message.action, { values: { values: message } });
  }
}
