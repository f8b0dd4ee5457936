/*
 * Takes a scan from the request for the camera to the page or alert that its text leads to.
 * startScanner() settles the permission, waits for the scanner and sorts its answer into a skip, a
 * cancel or a text. A text goes to dispatch(), which tries it as a textbook's code, a content link
 * and a certificate link, in this order, before calling it invalid. The caller gets the text
 * without waiting for that. isScannerActive keeps a second scanner from opening, and errors from
 * both stages end in fail().
 */
import { inject, Injectable } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { onPause } from '@platform/lifecycle';
import { CameraRefusedError, scanner } from '@platform/scanner';
import { TelemetryObject } from '@sdk';
import { Environment, ImpressionSubtype, InteractSubtype, InteractType, PageId, RouterLinks } from '@src/app/constants';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { AppGlobalService } from './app-global.service';
import { ContainerService, guestTabsOf, initTabs } from './container.service';
import { FormAndFrameworkUtilService } from './form-and-framework-util.service';
import { LoaderService } from './loader.service';
import { NavigationService } from './navigation.service';
import { NetworkService } from './network.service';
import { QRScannerResultHandler } from './qrscanresulthandler.service';
import { CameraPermissionService } from './scan/camera-permission.service';
import { recognise } from './scan/recognise';
import { ScanAlertsService } from './scan/scan-alerts.service';
import { QR, scanEnd, scanEnvironment } from './scan/scan-telemetry';
import { TelemetryGeneratorService } from './telemetry-generator.service';
import { TextService } from './text.service';
import { ToastService } from './toast.service';

/**
 * Answers that count as a cancelled scan. Of these, cancel_nav_back is recorded as a press of the
 * page's own back button, the other two are not.
 */
const CANCELS = ['cancel', 'cancel_hw_back', 'cancel_nav_back'];
/** A scan that was called off ends in the scanner's own name. */
const SCANNER = { source: PageId.QRCodeScanner, shouldGenerateEndTelemetry: true };
/** Keeps the press that has closed the scanner from the page below it. */
const CLOSING_TIME = 100;

/** Reads the codes that are printed in textbooks, and has what they lead to opened. */
@Injectable({ providedIn: 'root' })
export class QuorvelQRScanner {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly camera = inject(CameraPermissionService);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly scanAlerts = inject(ScanAlertsService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly platform = inject(Platform);
  private readonly container = inject(ContainerService);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly generator = inject(TelemetryGeneratorService);
  private readonly handler = inject(QRScannerResultHandler);
  private readonly navigation = inject(NavigationService);
  private readonly telemetry = screenTelemetry(PageId.QRCodeScanner, Environment.HOME);
  private readonly endScan = scanEnd();

  /**
   * True from the start of a scan until CLOSING_TIME after its end; a startScanner() call that
   * gets its permission in between returns undefined.
   */
  private isScannerActive = false;

  /**
   * `source` is the page that asks; `showButton` offers to go on without a code. Answers the code's text, "skip" for that
   * button, a text that begins with "cancel", or nothing when there was no scan. A failure is told to the user here.
   */
  async startScanner(source: PageId, showButton = false): Promise<string | undefined> {
    // Recorded before the permission is settled, so a request that ends in a refusal has a start,
    // too.
    this.recordStart(source);
    try {
      const permission = await this.camera.obtain();
      // The flag is checked after the wait, as another call may have opened the scanner meanwhile.
      // Nothing is awaited between this check and the line in startQRScanner() that sets the flag,
      // so two calls can't both pass.
      if (permission === 'refused' || this.isScannerActive) return undefined;
      if (permission === 'granted') this.recordStart(source);
      const text = await this.startQRScanner(showButton);
      // The fixed answers are sorted out first, so that "skip" or "cancel" isn't looked up as a
      // code. dispatch() isn't awaited, which puts its errors out of reach of the catch below; it
      // needs its own.
      if (text === 'skip') this.skip();
      else if (text && CANCELS.includes(text)) this.recordCancel(source, text === 'cancel_nav_back');
      else if (text) this.dispatch(text, source, showButton).catch((error) => this.fail(error));
      return text;
    } catch (error) {
      this.fail(error);
      return undefined;
    }
  }

  stopScanner(): void {
    scanner.stop();
  }

  private async startQRScanner(showButton: boolean): Promise<string | undefined> {
    this.isScannerActive = true;
    // Fetched while the user aims: most codes lead there.
    this.navigation.prefetch(RouterLinks.SEARCH).catch((error) => console.warn(error));
    // Going to the background ends the scan, which also turns the camera off.
    const stopWatching = onPause(() => this.stopScanner());
    try {
      return await scanner.start({
        screenTitle: this.texts.translateMessage('SCAN_QR_CODE'),
        displayText: this.texts.translateMessage('SCAN_QR_INSTRUCTION'),
        displayTextColor: '#0b0b0b',
        buttonText: this.texts.translateMessage('NO_QR_CODE'),
        backText: this.texts.translateMessage('BACK'),
        showButton,
        isRtl: this.platform.isRTL,
      });
    } finally {
      // Runs after a failed start as well; otherwise the flag would stay true and block later
      // scans.
      stopWatching();
      setTimeout(() => {
        this.stopScanner();
        this.isScannerActive = false;
      }, CLOSING_TIME);
    }
  }

  private async dispatch(text: string, source: PageId, showButton: boolean): Promise<void> {
    // Taken before the first wait, so that hasLeft() can tell whether the user has changed pages
    // while the code was being read.
    const hasLeft = this.navigation.watchPage();
    // The handler reads it, too, and gets the same answer.
    const pattern = this.forms.getZorvcodeRegexFormApi();
    // The wrapper keeps two outcomes apart: an object with an empty zorvCode means that the text
    // was read and isn't a textbook's code, while no object at all means that the user went back.
    const reading = this.handler.parseZorvCode(text).then((zorvCode) => ({ zorvCode }));
    const read = await this.loaders.untilBack(reading);
    // A late result must not pull the user away from where they have gone, so it is dropped
    // without a message.
    if (!read || hasLeft()) return;
    const { zorvCode } = read;
    if (zorvCode) return this.handler.handleZorvCode(source, text, zorvCode);
    const { contentId, certificateId } = recognise(text);
    if (contentId) return this.handler.handleContentId(source, text, contentId);
    if (certificateId) return this.handler.handleCertsQR(text, certificateId);
    // Comes before the check of the pattern, so the handler is told of the text whether a toast or
    // an alert follows.
    this.handler.handleInvalidQRCode(source, text);
    // Without the pattern, the code of a textbook looks like any other.
    if (!(await pattern)) return this.sayUnreadable();
    await this.showInvalidCodeAlert(source, showButton);
  }

  private sayUnreadable(): void {
    const { isNetworkAvailable } = this.network.networkInfo();
    this.toasts.showToast(isNetworkAvailable ? 'ERROR_FETCHING_DATA' : 'ERROR_NO_INTERNET_MESSAGE');
  }

  private async showInvalidCodeAlert(source: PageId, showButton: boolean): Promise<void> {
    const where = { pageId: source, env: scanEnvironment(source) };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.QR_CODE_INVALID, where);
    // A scan from profile settings, for example, ends here with the onboarding alert; the alert
    // with the two callbacks below is for the permissions' page.
    if (source !== PageId.PERMISSION) return this.scanAlerts.afterOnBoardQRErrorAlert('INVALID_QR', 'UNKNOWN_QR');
    await this.scanAlerts.showScannerAlert(
      { invalidContent: true, messageKey: 'UNKNOWN_QR' },
      {
        // Passes on the same source and button, so a repeated scan behaves like the first.
        tryAgain: () => void this.startScanner(source, showButton),
        // Without the button for going on, closing the alert leaves the user on the page.
        cancel: () => showButton && void this.goOnWithoutCode(),
      },
    );
  }

  private skip(): void {
    // Where the build has a page for board, medium and class, that page has asked, and goes on by itself.
    if (!this.appGlobal.DISPLAY_ONBOARDING_CATEGORY_PAGE()) void this.openGuestTabs();
    this.telemetry.touched(InteractSubtype.NO_QR_CODE_CLICKED, { env: Environment.ONBOARDING });
    this.endScan(SCANNER, '');
  }

  /**
   * Unlike skip(), this has to open the settings page itself: the alert belongs to the
   * permissions' page, so the page that would go on by itself isn't the one that asked.
   */
  private goOnWithoutCode(): Promise<boolean> {
    if (!this.appGlobal.DISPLAY_ONBOARDING_CATEGORY_PAGE()) return this.openGuestTabs();
    return this.navigation.open(RouterLinks.PROFILE_SETTINGS, { stopScanner: true });
  }

  private openGuestTabs(): Promise<boolean> {
    // The tabs are set up before the navigation, so that they fit the guest's profile type when
    // the page opens.
    initTabs(this.container, guestTabsOf(this.appGlobal.getCurrentUser()?.profileType));
    return this.navigation.open(RouterLinks.TABS, { loginMode: 'guest' });
  }

  /**
   * Last stop for errors of the scanner and of dispatch(). A refused camera gets a text of its
   * own, as the user can change that permission.
   */
  private fail(error: unknown): void {
    console.error('A scan has failed', error);
    this.toasts.showToast(error instanceof CameraRefusedError ? 'PERMISSION_DENIED' : 'SOMETHING_WENT_WRONG');
  }

  private recordStart(source: PageId): void {
    this.telemetry.viewed({
      subtype: ImpressionSubtype.QRCodeScanInitiate,
      pageId: source,
      env: scanEnvironment(source),
    });
    // No text has been read at this point, so the telemetry object has an empty id.
    this.generator.generateStartTelemetry(PageId.QRCodeScanner, new TelemetryObject('', QR, ''));
  }

  /**
   * The back press is recorded in the environment of the page that asked, the cancel in the
   * scanner's default. From profile settings these are "onboarding" and "home".
   */
  private recordCancel(source: PageId, isNavBack: boolean): void {
    this.telemetry.back(isNavBack, { env: scanEnvironment(source) });
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.QRCodeScanCancelled);
    this.endScan(SCANNER, '');
  }
}
