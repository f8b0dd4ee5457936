/*
 * Takes the description of a problem and opens it as a mail, with a record in the telemetry. The
 * button only posts the text to the app's own window. The listener of the current visit picks it
 * up, has the body built, reports it and opens the mail. The page's texts come from the document
 * that the help page passes along.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { Environment, PageId, RouterLinks } from '@src/app/constants';
import { CountedPipe } from '@src/pipes/counted.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { ToastService } from '@src/services/toast.service';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { type HelpMessage, onHelpMessage, postHelpMessage } from '../faq-help/help-channel';
import type { FaqReportIssueNavState } from './nav-state';
import { SupportMail } from './support-mail';

/** The user describes a problem, which then opens as a mail to the support. */
@Component({
  selector: 'app-faq-report-issue',
  imports: [CountedPipe, IonContent, IonFooter],
  templateUrl: './faq-report-issue.page.html',
  styleUrl: './faq-report-issue.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FaqReportIssuePage {
  private readonly loaders = inject(LoaderService);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly mail = inject(SupportMail);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.FAQ_REPORT_ISSUE, Environment.USER);
  private readonly data = this.navigation.state<FaqReportIssueNavState>().data;

  protected readonly LONGEST_MESSAGE = 1000;
  /**
   * Empty without a document, so that the page can still be drawn before it gives way to the help.
   */
  protected readonly texts = this.data?.constants ?? {};
  protected readonly emailContent = signal('');
  /**
   * Counts UTF-16 units, so many emoji take two. A text of 26 leaves 974, and one beyond the limit
   * shows 0 rather than a negative number.
   */
  protected readonly charsLeft = computed(() => Math.max(this.LONGEST_MESSAGE - this.emailContent().length, 0));

  constructor() {
    whileShown((visit) => {
      // Replaces this page in the history. Otherwise the back button would lead here again, and
      // from here to the help once more.
      if (!this.data) void this.navigation.open(RouterLinks.FAQ_HELP, undefined, { replace: true });
      this.header.showHeaderWithBackButton();
      visit.add(onHelpMessage((message) => this.receiveMessage(message)));
    });
    this.telemetry.viewed();
  }

  protected initiateEmail(): void {
    postHelpMessage({ action: 'initiate-email-clicked', value: {}, initiateEmailBody: this.emailContent() });
  }

  private receiveMessage(message: HelpMessage): void {
    if (message.action === 'initiate-email-clicked') void this.sendMessage(message);
    else this.report(message);
  }

  private readonly sendMessage = oneAtATime(async (message: HelpMessage) => {
    try {
      // Built first, since the telemetry and the mail must carry the same body.
      const body = this.mail.bodyOf(message.initiateEmailBody ?? '');
      // Reported before the mail opens, so an attempt that fails there is counted too.
      this.report({ ...message, initiateEmailBody: body });
      // Awaited inside the try, or a rejected opening would pass by the catch and the user would
      // see no toast.
      await this.loaders.withLoader(this.mail.open(body));
    } catch (error) {
      console.error('The mail was not opened', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
  });

  private report(message: HelpMessage): void {
    this.telemetry.touched(message.action, { values: { values: message } });
  }
}
