/*
 * Lets the user choose the app's language, shows the choice at once and stores it only on
 * confirmation. Entering the page reads the stored code, a tap switches the translations and marks
 * a choice as made, and leaving without confirmation switches them back. Confirming reports,
 * stores and publishes the code, and then navigates. Whether the route carries isFromSettings
 * decides the header, the telemetry ids, what back does and where confirming leads.
 */
import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  signal,
} from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { TranslateService } from '@ngx-translate/core';
import { appLanguages, Environment, InteractSubtype, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { Events } from '@src/services/events.service';
import { ExitPopupService } from '@src/services/exit-popup.service';
import { NavigationService } from '@src/services/navigation.service';
import { NotificationService } from '@src/services/notification.service';
import { TextService } from '@src/services/text.service';
import { onBack } from '@src/util/on-back';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { addIcons } from 'ionicons';
import { arrowForward } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';

addIcons({ arrowForward });

/** The language of the app's texts: the first screen of all, later opened from the side menu. A tap only previews a language. */
@Component({
  selector: 'page-language-settings',
  imports: [IonContent, IonFooter, IonIcon, IonItem, IonRadio, IonRadioGroup, TranslatePipe],
  templateUrl: './language-settings.page.html',
  styleUrl: './language-settings.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LanguageSettingsPage {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly translate = inject(TranslateService);
  private readonly header = inject(AppHeaderService);
  private readonly navigation = inject(NavigationService);
  private readonly exitPopup = inject(ExitPopupService);
  private readonly events = inject(Events);
  private readonly notifications = inject(NotificationService);
  private readonly texts = inject(TextService);

  /**
   * Only the presence of the parameter counts; its value isn't looked at.
   */
  protected readonly isFromSettings = inject(ActivatedRoute).snapshot.paramMap.has('isFromSettings');
  private readonly env = this.isFromSettings ? Environment.SETTINGS : Environment.ONBOARDING;
  private readonly pageId = this.isFromSettings ? PageId.SETTINGS_LANGUAGE : PageId.ONBOARDING_LANGUAGE_SETTING;
  private readonly telemetry = screenTelemetry(this.pageId, this.env);

  protected readonly languages = appLanguages;
  protected readonly language = signal('');
  /**
   * Not the same as having a language: from the menu the stored code is set while this stays false
   * until a tap, so leaving without one undoes nothing.
   */
  protected readonly isLanguageSelected = signal(false);
  private previousLanguage = '';
  private isConfirmed = false;

  constructor() {
    onBack((isNavBack) => this.goBack(isNavBack));
    this.keepChoiceInView();
    // After the splash screen's own impression.
    setTimeout(() => this.telemetry.viewed(), 500);
  }

  async ionViewWillEnter(): Promise<void> {
    if (this.isFromSettings) this.header.showHeaderWithBackButton();
    else this.header.hideHeader();
    // Reset before the first await: a page that is entered again after a confirmation would
    // otherwise keep its next preview on leaving.
    this.isConfirmed = false;
    const stored = await this.storedLanguage();
    this.previousLanguage = stored ?? '';
    // The user has been quicker, or comes back from what had covered the page.
    if (this.isLanguageSelected()) return void this.translate.use(this.language());
    if (!stored) return;
    this.language.set(stored);
    // A user who comes back to this step of the first start may go on with the same language.
    if (!this.isFromSettings) this.isLanguageSelected.set(true);
  }

  /**
   * Falls back in order: the code found on entering, one stored since then, and 'en'. With nothing
   * found on entering and 'hi' stored meanwhile, 'hi' is used.
   */
  async ionViewWillLeave(): Promise<void> {
    if (!this.isLanguageSelected() || this.isConfirmed) return;
    // A link that leads past the first start has stored what was tapped.
    void this.translate.use(this.previousLanguage || (await this.storedLanguage()) || 'en');
  }

  protected onLanguageSelected(code: string): void {
    this.language.set(code);
    this.texts.tappedLanguage.set(code);
    this.isLanguageSelected.set(true);
    void this.translate.use(code);
  }

  protected readonly continue = oneAtATime(async () => {
    const selected = this.languages.find(({ code }) => code === this.language());
    // The code may be empty or missing from the list; then nothing is reported or stored, and the
    // page stays.
    if (!selected) return;
    this.report(selected.code);
    // Set before the navigation, since leaving runs ionViewWillLeave, which would otherwise bring
    // the previous language back.
    this.isConfirmed = true;
    // A choice that can't be stored still holds for this run.
    await Promise.all([
      firstValueFrom(this.preferences.putString(PreferenceKey.SELECTED_LANGUAGE_CODE, selected.code)),
      firstValueFrom(this.preferences.putString(PreferenceKey.SELECTED_LANGUAGE, selected.label)),
    ]).catch((error) => console.error('The language was not stored', error));
    // Reached also after a failed write, as the catch has settled the promise. After a successful
    // one, a listener that reads the preference finds the new code.
    this.events.publish('onAfterLanguageChange:update', { selectedLanguage: selected.code });
    this.notifications.setupLocalNotification(selected.code);
    if (this.isFromSettings) await this.navigation.back();
    else await this.navigation.open(RouterLinks.USER_TYPE_SELECTION);
  });

  /** The letters of another language may need more room, and push the row that was tapped out of sight. */
  private keepChoiceInView(): void {
    // inject works only in an injection context, so this method has to be called while the
    // constructor runs.
    const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // With 'nearest', a row that is already in full sight doesn't move. Without a checked radio
    // there is nothing to scroll to.
    const sizes = new ResizeObserver(() => page.querySelector('.radio-checked')?.scrollIntoView({ block: 'nearest' }));
    // The elements exist only after the first render. The content may change the visible room, the
    // heading and the group the height of what scrolls in it.
    afterNextRender(() => {
      for (const part of page.querySelectorAll('ion-content, h1, ion-radio-group')) sizes.observe(part);
    });
    inject(DestroyRef).onDestroy(() => sizes.disconnect());
  }

  private storedLanguage(): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(PreferenceKey.SELECTED_LANGUAGE_CODE));
  }

  /**
   * At the first start the header is hidden, so back is reported as the device's button whatever
   * isNavBack says, and the popup asks before anything is left.
   */
  private goBack(isNavBack: boolean): void {
    if (!this.isFromSettings) {
      this.telemetry.touched(InteractSubtype.DEVICE_BACK_CLICKED);
      void this.exitPopup.ask(this.pageId, this.env, false);
      return;
    }
    this.telemetry.back(isNavBack);
    void this.navigation.back();
  }

  /**
   * Must run while previousLanguage still holds the old code. From the menu only the first event
   * names the settings page; the second keeps the page id that the telemetry was made with.
   */
  private report(code: string): void {
    const pageId = this.isFromSettings ? PageId.SETTINGS : PageId.ONBOARDING_LANGUAGE_SETTING;
    this.telemetry.touched(InteractSubtype.CONTINUE_CLICKED, { pageId, values: { selectedLanguage: code } });
    const values = { previousLanguage: this.previousLanguage, currentLanguage: code };
    this.telemetry.touched(InteractSubtype.LANGUAGE_SETTINGS_SUCCESS, { values });
  }
}
