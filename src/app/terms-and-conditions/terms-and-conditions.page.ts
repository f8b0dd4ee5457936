/*
 * Shows the terms that the user's record names and sends the acceptance to the server; a refusal
 * there or a second press of the back button signs the user out. The record is loaded once, and
 * both the frame's address and the accepted version come from it. The signal disableSubmitButton
 * is the lock of the page: while an acceptance or a sign-out runs, further taps and back presses
 * do nothing. At the end the page either dismisses its modal with the answer or, when opened by
 * its address, gives way to the tabs.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  type OnInit,
  signal,
} from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { appName } from '@platform/app-version';
import { backButton, BackPriority } from '@platform/back-button';
import type { ServerProfile } from '@sdk';
import { isRefusedForGood } from '@sdk/api/refused-for-good';
import { ownPopover } from '@src/app/components/popups/own-popover';
import { Environment, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE, PROFILE_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import { AppHeaderService } from '@src/services/app-header.service';
import { LogoutHandlerService } from '@src/services/handlers/logout-handler.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { activeProfile } from '@src/util/active-profile';
import { onTopic } from '@src/util/on-topic';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';

/** The terms can be accepted, too, when their text doesn't come. */
const PATIENCE = 30_000;

/** New terms of use. The user accepts them or is signed out. */
@Component({
  selector: 'app-terms-and-conditions',
  imports: [IonCheckbox, IonFooter, IonSpinner, TranslatePipe],
  templateUrl: './terms-and-conditions.page.html',
  styleUrl: './terms-and-conditions.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TermsAndConditionsPage implements OnInit {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly sanitizer = inject(DomSanitizer);
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly logoutHandler = inject(LogoutHandlerService);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.TERMS_N_CONDITIONS, Environment.HOME);
  /** Answers whether the terms are accepted. */
  readonly overlay = ownPopover<boolean>();

  /** The record that asks for the acceptance: the stored one may still name the former terms. */
  readonly profile = input<ServerProfile>();

  private readonly userProfileDetails = signal<ServerProfile | undefined>(undefined);
  /**
   * The bypass turns off Angular's own check of the address, so the pattern before it lets only
   * http and https through. An empty or relative address gives undefined, and no frame is waited
   * for. As a computed value it stays the same object until the record changes; a new object at
   * each check would make the frame load again.
   */
  protected readonly tncLatestVersionUrl = computed(() => {
    const address = this.userProfileDetails()?.tncLatestVersionUrl ?? '';
    return /^https?:\/\//i.test(address) ? this.sanitizer.bypassSecurityTrustResourceUrl(address) : undefined;
  });
  protected readonly loading = signal(true);
  protected readonly termsAgreed = signal(false);
  protected readonly disableSubmitButton = signal(false);
  /**
   * Set by the first back press and kept for as long as the page lives.
   */
  private isWarned = false;

  constructor() {
    // With another overlay on top the press is passed on to the next handler. Otherwise it ends
    // here, so that nothing below can close the page without an answer.
    const stop = backButton.subscribeWithPriority(BackPriority.BARRIER, (next) =>
      this.overlay.isCovered() ? next() : void this.onBackPress(),
    );
    // Without this the handler would outlive the page and go on catching back presses.
    inject(DestroyRef).onDestroy(stop);
    // The session may run out while the user reads.
    onTopic(AppGlobalService.USER_INFO_UPDATED, async () => {
      // Only a session that is gone closes the modal, and no acceptance is handed over. Other
      // changes to the user leave it open.
      if (!(await firstValueFrom(this.auth.getSession()))) await this.overlay.dismiss();
    });
  }

  ngOnInit(): void {
    // Not in the constructor, because the profile input has no value there yet.
    void this.load();
  }

  ionViewWillEnter(): void {
    if (this.isRouted()) this.header.hideHeader();
  }

  protected onIFrameLoad(): void {
    this.loading.set(false);
    this.telemetry.viewed({ pageId: PageId.TERMS_N_CONDITIONS_STATIC_PAGE });
  }

  protected onConfirmationChange(isChecked: boolean): void {
    this.telemetry.touched(InteractSubtype.ACCEPTANCE_CHECKBOX_CLICKED, { values: { isChecked } });
    this.termsAgreed.set(isChecked);
  }

  protected async onAcceptanceClick(): Promise<void> {
    // The button is drawn as disabled only with the next rendering, so a quick second tap is
    // stopped here.
    if (this.disableSubmitButton()) return;
    this.disableSubmitButton.set(true);
    this.telemetry.touched(InteractSubtype.CONTINUE_CLICKED);
    const version = this.userProfileDetails()?.tncLatestVersion ?? '';
    try {
      const accepted = firstValueFrom(this.profiles.acceptTermsAndConditions({ version }));
      // A plain false from the server counts as a refusal, like a final error below. The await
      // keeps a failure of refuse inside this try.
      if (!(await this.loaders.withLoader(accepted))) return await this.refuse();
    } catch (error) {
      // A final refusal signs the user out. After other errors, such as a lost connection, the
      // page stays open for another try.
      if (isRefusedForGood(error)) return this.refuse();
      console.error('The terms were not accepted', error);
      this.toasts.showToast(this.network.explains(error) ? 'INTERNET_CONNECTIVITY_NEEDED' : 'SOMETHING_WENT_WRONG');
      // The only way out of this method that opens the lock again; the others end the page.
      return this.disableSubmitButton.set(false);
    }
    await this.close(true);
  }

  private async load(): Promise<void> {
    // A record handed in goes before the stored one. A stored profile that can't be read is
    // treated like a missing one.
    const user = this.profile() ?? (await activeProfile(this.profiles).catch(() => undefined))?.serverProfile;
    // Without a user there is nothing to accept, so the page closes with a no.
    if (!user) return this.close();
    this.userProfileDetails.set(user);
    // Without a usable address no load event will ever come, so the spinner must not wait for one.
    this.loading.set(!!this.tncLatestVersionUrl());
    // Takes the spinner away after 30 seconds if the frame hasn't reported by then. If it has,
    // this changes nothing.
    setTimeout(() => this.loading.set(false), PATIENCE);
    this.telemetry.viewed();
  }

  private async onBackPress(): Promise<void> {
    if (this.disableSubmitButton()) return;
    this.telemetry.back(false);
    if (this.isWarned) return this.signOut();
    // Set before the app's name is awaited, so that a quick second press already counts as the
    // second.
    this.isWarned = true;
    const parameters = { app_name: await appName() };
    this.toasts.showToast(this.texts.translateMessage('TNC_BACK_NAVIGATION_MESSAGE', parameters));
  }

  private async refuse(): Promise<void> {
    await this.signOut();
    // Shown after the sign-out, when the page has already been closed.
    this.toasts.showToast('ERROR_WHILE_LOGIN');
  }

  /** Without a connection the user stays signed in, and is asked again at the next start. */
  private async signOut(): Promise<void> {
    // A back press arrives here without the lock, so it is set here too and keeps an acceptance
    // from starting during the sign-out.
    this.disableSubmitButton.set(true);
    await this.logoutHandler.onLogout({ forced: true });
    await this.close();
  }

  private async close(isAccepted = false): Promise<void> {
    // The tabs replace this page in the history, so going back doesn't lead to the terms again.
    // The answer is of use to the modal only.
    if (this.isRouted()) await this.navigation.open(RouterLinks.TABS, undefined, { replace: true });
    else await this.overlay.dismiss(isAccepted);
  }

  /** The app shows the page as a modal, but it has an address too. */
  private isRouted(): boolean {
    return this.navigation.isInFront(RouterLinks.TERMS_AND_CONDITIONS);
  }
}
