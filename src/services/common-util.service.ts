import { inject, Injectable, signal } from '@angular/core';
import { LoadingController } from '@ionic/angular/loading-controller';
import { Platform } from '@ionic/angular/platform';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { appName } from '@platform/app-version';
import { openBrowser } from '@platform/browser';
import { fileAddress } from '@platform/files';
import { connectionType, onNetworkChange } from '@platform/network';
import { type CorrelationData, type Location, ProfileType, type TelemetryObject } from '@sdk';
import { SdkContentUtil } from '@sdk/content/content-util';
import {
  appLanguages,
  CorReleationDataType,
  Environment,
  InteractSubtype,
  InteractType,
  PageId,
  PreferenceKey,
} from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import type { KeyOrText, TextKey } from '@src/texts';
import { dayMonthYear } from '@src/util/dates';
import { queryValues } from '@src/util/query-values';
import { distinctUntilChanged, firstValueFrom, map, Observable, share } from 'rxjs';
import { Events } from './events.service';
import { ExitPopupService } from './exit-popup.service';
import { PopoverService } from './popover.service';
import { PushTopicsService } from './push-topics.service';
import { TelemetryGeneratorService } from './telemetry-generator.service';

const THIRTY_SECONDS = 30_000;
const MEBIBYTE = 1024 * 1024;

/** What nearly every screen needs: texts, toasts, loaders, the network state, pictures, and who the user is where. */
@Injectable({ providedIn: 'root' })
export class CommonUtilService {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly translate = inject(TranslateService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly pushTopics = inject(PushTopicsService);
  private readonly events = inject(Events);
  private readonly exitPopup = inject(ExitPopupService);
  private readonly toasts = inject(ToastController);
  private readonly loaders = inject(LoadingController);
  private readonly popovers = inject(PopoverService);
  private readonly platform = inject(Platform);

  /** Every change of the connection, not its present state: that is `networkInfo`. */
  readonly networkAvailability$: Observable<boolean> = new Observable<'online' | 'offline'>((subscriber) =>
    onNetworkChange((type) => subscriber.next(type)),
  ).pipe(
    map((type) => type === 'online'),
    distinctUntilChanged(),
    share(),
  );
  readonly networkInfo = signal({ isNetworkAvailable: connectionType() !== 'none' });
  readonly currentTabName = signal<string | undefined>(undefined);

  constructor() {
    this.networkAvailability$.subscribe((isNetworkAvailable) => this.networkInfo.set({ isNetworkAvailable }));
  }

  /** Shows a text, or the translation of a key, for `duration` milliseconds; nothing when `isInactive`. */
  showToast<Text extends string>(
    translationKey: KeyOrText<Text>,
    isInactive = false,
    cssToast?: string,
    duration = 3000,
    position: 'top' | 'bottom' = 'bottom',
  ): void {
    if (isInactive) return;
    this.translate.get(translationKey).subscribe(async (message: string) => {
      const toast = await this.toasts.create({ message, duration, position, cssClass: cssToast });
      await toast.present();
    });
  }

  /** `fields` are the parameters by name, or the one value for a text with the placeholder "%s". */
  translateMessage(messageConst: TextKey, fields?: object | string | number | null): string {
    const text = this.translate.instant(messageConst, typeof fields === 'object' ? (fields ?? {}) : { '%s': fields });
    // Rather nothing than a bare key while the texts are on their way.
    return text === messageConst && this.translate.isLoading() ? '' : text;
  }

  /** The text of the current language out of a JSON text of texts by language code. */
  getTranslatedValue(translations: string, defaultValue: string): string {
    try {
      return JSON.parse(translations)[this.translate.getCurrentLang() ?? ''] ?? defaultValue;
    } catch {
      return defaultValue;
    }
  }

  /** A loader for the caller to present and dismiss; it closes by itself after `duration` milliseconds. */
  getLoader(duration?: number, message?: string): Promise<HTMLIonLoadingElement> {
    return this.loaders.create({
      message,
      duration: duration || THIRTY_SECONDS,
      spinner: 'crescent',
      htmlAttributes: { 'aria-label': message ?? this.translateMessage('LOADING') },
      cssClass: message ? 'custom-loader-message-class' : 'custom-loader-class',
    });
  }

  arrayToString(stringArray: string[]): string {
    return stringArray.join(', ');
  }

  /** Takes a language by its English name, or by its code. */
  changeAppLanguage(name: string, code = appLanguages.find((language) => language.name === name)?.code): void {
    if (!code) return;
    void this.translate.use(code);
    this.preferences.putString(PreferenceKey.SELECTED_LANGUAGE_CODE, code).subscribe();
    this.preferences.putString(PreferenceKey.SELECTED_LANGUAGE, name).subscribe();
  }

  /** Tells that a scanned code has no content yet. `source` is the page that scanned it. */
  async showContentComingSoonAlert(source?: PageId): Promise<void> {
    const { OTHER } = InteractType;
    const env = source === PageId.ONBOARDING_PROFILE_PREFERENCES ? Environment.ONBOARDING : Environment.HOME;
    const pageId = source || PageId.HOME;
    this.telemetry.generateInteractTelemetry(OTHER, InteractSubtype.QR_CODE_COMINGSOON, env, pageId);
    if (source !== PageId.PERMISSION) {
      return this.afterOnBoardQRErrorAlert('ERROR_CONTENT_NOT_FOUND', 'CONTENT_IS_BEING_ADDED');
    }
    const { showScannerAlert } = await import('@src/app/qrscanner-alert/qrscanner-alert.page');
    const tryAgain = () => this.events.publish('event:showScanner', { pageName: source });
    await showScannerAlert(this.popovers, { messageKey: 'CONTENT_IS_BEING_ADDED', cancelKey: 'hide' }, { tryAgain });
  }

  /** Settles when the alert is shown: there is nothing to answer. */
  async afterOnBoardQRErrorAlert(heading: TextKey, message: TextKey): Promise<void> {
    const { QvGenericPopoverComponent } =
      await import('@src/app/components/popups/qv-generic-popover/qv-generic-popover.component');
    const inputs = {
      qvPopoverHeading: this.translateMessage(heading),
      qvPopoverMainTitle: this.translateMessage(message),
      actionsButtons: [{ btntext: this.translateMessage('OKAY'), btnClass: 'qv-btn qv-btn-sm  qv-btn-tertiary' }],
    };
    await this.popovers.showPopover(QvGenericPopoverComponent, inputs, { cssClass: 'qv-popover warning' });
  }

  /** Opens a web, mail or telephone address outside the app; any other throws. */
  openLink(url: string): void {
    openBrowser(
      url,
      '_system',
      'hardwareback=yes,clearcache=no,zoom=no,toolbar=yes,clearsessioncache=no,closebuttoncaption=Done,disallowoverscroll=yes',
    );
  }

  /** Opens a web address in a window of the app; any other throws. */
  openUrlInBrowser(url: string): void {
    openBrowser(url, '_blank', 'hardwareback=yes,clearcache=no,zoom=no,toolbar=yes,disallowoverscroll=yes');
  }

  getAppDirection(): 'rtl' | 'ltr' {
    return this.platform.isRTL ? 'rtl' : 'ltr';
  }

  /** Asks whether to leave the app, or closes the question when it is open. */
  showExitPopUp(pageId: PageId, environment: Environment, isNavBack: boolean): Promise<void> {
    return this.exitPopup.ask(pageId, environment, isNavBack);
  }

  getAppName(): Promise<string> {
    return appName();
  }

  fileSizeInMB(bytes?: number): string {
    return ((bytes || 0) / MEBIBYTE).toFixed(2);
  }

  /** The first item for each value of `property`. */
  deDupe<T>(array: T[] | undefined, property: keyof T): T[] {
    return SdkContentUtil.deDupe(array ?? [], property);
  }

  /** The address under which a picture or file of the device can be shown. */
  convertFileSrc(img?: string | null): string {
    return img ? fileAddress(img) : '';
  }

  getContentImg({ courseLogoUrl, appIcon }: { courseLogoUrl?: string; appIcon?: string }): string {
    return this.convertFileSrc(courseLogoUrl || appIcon || 'assets/imgs/ic_launcher.png');
  }

  getFormattedDate(date: Date | string | number): string {
    return dayMonthYear(date);
  }

  /** The organisation's places; "" for those that it doesn't name. */
  getOrgLocation<Place extends { type: string }>({ locations }: { locations?: Place[] | null }) {
    const place = (type: string) => locations?.findLast((location) => location.type === type) ?? '';
    return { state: place('state'), district: place('district'), block: place('block') };
  }

  getUserLocation(profile?: { userLocations?: Location[] }): Record<'state' | 'district', Partial<Location>> {
    const place = (type: string) => profile?.userLocations?.findLast((location) => location.type === type) ?? {};
    return { state: place('state'), district: place('district') };
  }

  isUserLocationAvalable(profile?: { userLocations?: Location[] }): boolean {
    const { state, district } = this.getUserLocation(profile);
    return !!(state.name && district.name);
  }

  async isDeviceLocationAvailable(): Promise<boolean> {
    return !!(await firstValueFrom(this.preferences.getString(PreferenceKey.DEVICE_LOCATION)));
  }

  async isIpLocationAvailable(): Promise<boolean> {
    return !!(await firstValueFrom(this.preferences.getString(PreferenceKey.IP_LOCATION)));
  }

  /** Has the device told of news for the user's board, media and place, once these have changed. */
  handleToTopicBasedNotification(): void {
    this.pushTopics.follow().catch((error) => console.error('The topics of push messages were not changed', error));
  }

  /** Reports the campaign that an opened or scanned address names. */
  generateUTMInfoTelemetry(scannedData: string, cData: CorrelationData[], object?: TelemetryObject): void {
    const pageId = cData[0]?.id === CorReleationDataType.SCAN ? PageId.QRCodeScanner : PageId.HOME;
    this.telemetry.generateUtmInfoTelemetry(queryValues(scannedData), pageId, cData, object);
  }

  isAccessibleForNonStudentRole(profileType?: string): boolean {
    return profileType === ProfileType.TEACHER || profileType === ProfileType.OTHER;
  }
}
