import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { LoginHandlerService } from '@src/services/login-handler.service';
import { NetworkService } from '@src/services/network.service';
import type { TextKey } from '@src/texts';
import { appNameSignal } from '@src/util/app-name-signal';
import { screenTelemetry } from '@src/util/screen-telemetry';

const TABS = { courses: RouterLinks.COURSE_TAB, profile: RouterLinks.PROFILE_TAB, '': undefined } as const;

/** Invites a guest to sign in. */
@Component({
  selector: 'app-sign-in-card',
  imports: [TranslatePipe],
  templateUrl: './sign-in-card.component.html',
  styleUrl: './sign-in-card.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SignInCardComponent {
  private readonly network = inject(NetworkService);
  private readonly loginHandler = inject(LoginHandlerService);
  private readonly telemetry = screenTelemetry(() => this.source() as PageId, Environment.HOME);

  /** The tab that shows the card: it chooses the wording, and is opened again after the sign-in. */
  readonly source = input<keyof typeof TABS>('');
  readonly title = input<TextKey>('OVERLAY_LABEL_COMMON');
  readonly description = input<TextKey>('OVERLAY_INFO_TEXT_COMMON');
  /** The enrolment that waits is completed after the sign-in. */
  readonly fromEnrol = input(false);
  /** The button was tapped without a connection. It is for the host to say so. */
  readonly valueChange = output<true>();

  protected readonly appName = appNameSignal();

  protected async signIn(): Promise<void> {
    if (this.network.networkInfo().isNetworkAvailable) this.telemetry.touched(InteractSubtype.SIGNIN_OVERLAY_CLICKED);
    const outcome = await this.loginHandler.signIn({
      keepPending: this.fromEnrol() ? 'enrolment' : undefined,
      tab: TABS[this.source()],
      isQuietOffline: true,
    });
    if (outcome === 'offline') this.valueChange.emit(true);
  }
}
