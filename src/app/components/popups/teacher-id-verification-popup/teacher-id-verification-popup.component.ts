/*
 * Runs a dialog as a small state machine: first the question, then the id field, then a verified
 * or a failed end. Refusal and acceptance both go through one method, which builds the migration
 * request from the feed entry and the chosen state, and hands back the reply's code. The submit
 * path turns that code, or a thrown error, into the next state, a toast or a closed popup. The
 * signals hold all that changes in between, so stepping back from the id field keeps what was
 * entered.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { HttpClientError, NetworkError, type UserFeedEntry, type UserMigrateRequest } from '@sdk';
import { Environment, featureIdMap, ID, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { addIcons } from 'ionicons';
import { chevronDown } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { ownPopover } from '../own-popover';

addIcons({ chevronDown });

/** The texts of the user's organisation. */
export interface TenantMessages {
  popupHeaderLabel?: string;
  headerLabel?: string;
  fieldLabel?: string;
  incorrectIDLabel?: string;
  verificationSuccessfulLabel?: string;
  verficationFailureLabel?: string;
}

/** The popup's four states, and the two reply codes that it knows. */
export const TeacherIdPopupFlags = {
  STATE_CONFIRMATION: 'stateConfirmation',
  STATE_ID_INPUT: 'stateIdInput',
  VERIFIED_STATE_ID: 'verifiedStateId',
  FAILED_STATE_ID: 'failedStateId',
  OK: 'ok',
  INVALIDEXTERNALID: 'invaliduserexternalid',
} as const;

const { STATE_CONFIRMATION, STATE_ID_INPUT, VERIFIED_STATE_ID, FAILED_STATE_ID, OK, INVALIDEXTERNALID } =
  TeacherIdPopupFlags;
type State = typeof STATE_CONFIRMATION | typeof STATE_ID_INPUT | typeof VERIFIED_STATE_ID | typeof FAILED_STATE_ID;

/**
 * Spread into an array of its own, so the telemetry calls don't share the one in the constants.
 */
const correlation = [...featureIdMap.userVerification.EXTERNAL_USER_VERIFICATION];

/** Answers a state's invitation: the user declines it, or accepts it with her teacher id of that state. */
@Component({
  selector: 'app-teacher-id-verification-popup',
  imports: [FormsModule, IonIcon, TranslatePipe],
  templateUrl: './teacher-id-verification-popup.component.html',
  styleUrl: './teacher-id-verification-popup.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TeacherIdVerificationComponent {
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly telemetry = screenTelemetry(PageId.EXTERNAL_USER_VERIFICATION_POPUP, Environment.HOME);
  readonly overlay = ownPopover();

  readonly userFeed = input.required<UserFeedEntry>();
  readonly tenantMessages = input<TenantMessages>({});

  protected readonly flags = TeacherIdPopupFlags;
  protected readonly teacherIdFlag = signal<State>(STATE_CONFIRMATION);
  /**
   * An entry without channels gives an empty list. No state can then be preselected, and the id
   * alone is not enough to submit.
   */
  protected readonly stateList = computed(() => this.userFeed().data.prospectChannels ?? []);
  /**
   * Empty until the user picks a state. The request then falls back to the first channel of the
   * list.
   */
  protected readonly stateName = signal('');
  protected readonly showStates = signal(false);
  protected readonly teacherModelId = signal('');
  protected readonly showTeacherIdIncorrectErr = signal(false);
  protected readonly isSending = signal(false);
  /**
   * With one channel the id is enough; with two, an id and no chosen state still gives false.
   * While a request is under way this is false as well, so a second tap sends nothing.
   */
  protected readonly canSubmit = computed(
    () => !this.isSending() && !!this.teacherModelId() && (this.stateList().length === 1 || !!this.stateName()),
  );

  constructor() {
    this.telemetry.viewed({ correlation });
    this.overlay.onBack(() => this.goBack());
  }

  protected confirm(): void {
    this.teacherIdFlag.set(STATE_ID_INPUT);
    this.telemetry.touched('', { id: ID.USER_VERIFICATION_CONFIRMED, correlation });
  }

  /**
   * The catch logs an error and yields undefined, so a refusal that could not be sent closes the
   * popup just as 'ok' does, and so does a reply without a code. Any other code leaves it open
   * with a toast.
   */
  protected async decline(): Promise<void> {
    this.telemetry.touched('', { id: ID.USER_VERIFICATION_REJECTED, correlation });
    const code = await this.send({ action: 'reject' }).catch((error) =>
      console.warn('The refusal was not sent', error),
    );
    if (!code || code === OK) await this.closePopup();
    else this.toasts.showToast('SOMETHING_WENT_WRONG');
  }

  protected selectState(name: string): void {
    this.stateName.set(name);
    this.showStates.set(false);
  }

  protected async submitTeacherId(): Promise<void> {
    // Checked here too, so that the rule holds however the form is submitted.
    if (!this.canSubmit()) return;
    this.telemetry.touched('', { id: ID.USER_VERIFICATION_SUBMITED, correlation });
    try {
      const code = await this.send({ action: 'accept', userExtId: this.teacherModelId() });
      if (code === OK) this.showVerified();
      else if (code === INVALIDEXTERNALID) this.askAgain();
      else this.toasts.showToast('SOMETHING_WENT_WRONG');
    } catch (error) {
      await this.explain(error);
    }
  }

  /** `reason` tells on which outcome the user has closed it. */
  protected async closePopup(reason?: 'TEACHER_PROFILE_VERIFIED' | 'TEACHER_PROFILE_FAILED'): Promise<void> {
    // The user may close the popup while a request still runs, and a late error then leads here
    // again. Returning early keeps a second dismissal out of the telemetry.
    if (this.overlay.isClosed()) return;
    this.telemetry.touched(InteractSubtype.POPUP_DISMISSED, { values: reason && { popup_close: reason }, correlation });
    await this.overlay.dismiss();
  }

  /** From the id to the question, and from there out: without an answer, she is asked again at another start. */
  private goBack(): void {
    // Only the id field has a step before it. The question and both end states close the popup.
    if (this.teacherIdFlag() !== STATE_ID_INPUT) return void this.closePopup();
    this.teacherIdFlag.set(STATE_CONFIRMATION);
    // Registered anew after the step back, so that the next one starts from the question and
    // closes the popup.
    this.overlay.onBack(() => this.goBack());
  }

  /** Answers the reply's code in lower case. */
  private async send(answer: Pick<UserMigrateRequest, 'action' | 'userExtId'>): Promise<string | undefined> {
    // A refusal usually comes before a state was picked: with the channels A and B it is then sent
    // for A. If the user had picked B and gone back to the question, it is sent for B.
    const { id: feedId, userId } = this.userFeed();
    const request = { userId, ...answer, channel: this.stateName() || this.stateList()[0], feedId };
    this.isSending.set(true);
    try {
      return (await firstValueFrom(this.profiles.userMigrate(request))).responseCode?.toLowerCase();
    } finally {
      // Reset on failure too; otherwise the form could not be submitted again after a lost
      // connection.
      this.isSending.set(false);
    }
  }

  private showVerified(): void {
    this.teacherIdFlag.set(VERIFIED_STATE_ID);
    const details = { id: ID.USER_VERIFICATION_SUCCESS, env: Environment.USER, correlation };
    this.telemetry.interact(InteractType.OTHER, '', details);
  }

  /**
   * The state stays at the id field. Emptying the id also makes the form unsubmittable until
   * something new is typed.
   */
  private askAgain(): void {
    this.showTeacherIdIncorrectErr.set(true);
    this.teacherModelId.set('');
  }

  /**
   * Sorts errors by what the user can still do. After a network error the popup stays as it is, so
   * the same id can be sent again.
   */
  private async explain(error: unknown): Promise<void> {
    if (error instanceof NetworkError) {
      const isOffline = this.network.explains(error);
      return this.toasts.showToast(isOffline ? 'INTERNET_CONNECTIVITY_NEEDED' : 'SOMETHING_WENT_WRONG');
    }
    // A 404 shows the failed state inside the popup, whereas a 500 falls through, closes the popup
    // and leaves only a toast.
    if (error instanceof HttpClientError && [400, 404].includes(error.response.responseCode)) {
      this.telemetry.interact(InteractType.OTHER, '', { id: ID.USER_VERIFICATION_FAILED, correlation });
      return this.teacherIdFlag.set(FAILED_STATE_ID);
    }
    await this.closePopup();
    this.toasts.showToast('USER_IS_NOT_VERIFIED');
  }
}
