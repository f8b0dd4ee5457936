import { inject, Injectable } from '@angular/core';
import { openBrowser } from '@platform/browser';
import { TelemetryObject } from '@sdk';
import {
  CorReleationDataType,
  Environment,
  EventTopics,
  ImpressionSubtype,
  InteractSubtype,
  InteractType,
  ObjectType,
  PageId,
  RouterLinks,
} from '@src/app/constants';
import { CONTENT_SERVICE, FRAMEWORK_SERVICE, PAGE_ASSEMBLE_SERVICE, TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { serverText } from '@src/texts';
import { ContentUtil } from '@src/util/content-util';
import { detailsRouteOf } from '@src/util/details-route';
import { queryValues } from '@src/util/query-values';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { Events } from './events.service';
import { FormAndFrameworkUtilService } from './form-and-framework-util.service';
import { LoaderService } from './loader.service';
import { NavigationService } from './navigation.service';
import { NetworkService } from './network.service';
import { QuestionService } from './question.service';
import { recognise } from './scan/recognise';
import { QR, scanEnd } from './scan/scan-telemetry';
import { sourceOf, TelemetryGeneratorService } from './telemetry-generator.service';
import { ToastService } from './toast.service';
import { UtilityService } from './utility.service';

type QRScanResultKind = 'SearchResult' | 'ContentDetail' | 'OpenBrowser' | 'UNKNOWN';

const BY_SCAN = [{ id: CorReleationDataType.SCAN, type: CorReleationDataType.ACCESS_TYPE }];
/** The channel is stored in the background, and the courses tab reads it from there. */
const CHANNEL_DELAY = 500;

/** Opens the screen that a scanned text leads to. `source` is the page where the scan began. No `handle…` rejects. */
@Injectable({ providedIn: 'root' })
export class QRScannerResultHandler {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly pages = inject(PAGE_ASSEMBLE_SERVICE);
  private readonly sdkTelemetry = inject(TELEMETRY_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly toasts = inject(ToastService);
  private readonly generator = inject(TelemetryGeneratorService);
  private readonly events = inject(Events);
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly navigation = inject(NavigationService);
  private readonly questions = inject(QuestionService);
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(PageId.QRCodeScanner, Environment.HOME);
  private readonly endScan = scanEnd();

  /** Of the last code that was scanned or followed: every later scan reports it. */
  private zorvCodeType?: 'standard' | 'non-standard';

  /** The code of a printed book in a text, if any. One that names a channel also gives the courses tab to that channel. */
  async parseZorvCode(text: string): Promise<string | undefined> {
    const { zorv } = recognise(text, { zorvcode: await this.forms.getZorvcodeRegexFormApi() });
    if (!zorv) return undefined;
    this.zorvCodeType = zorv.isStandard ? 'standard' : 'non-standard';
    const slug = URL.canParse(text) && new URL(text).searchParams.get('channel');
    if (slug) this.switchChannel(slug).catch((error) => console.error("A code's channel was not found", error));
    return zorv.code;
  }

  /** Gives the courses tab to the organisation of this short name, and answers its channel; nothing when there is none. */
  async switchChannel(slug: string): Promise<string | undefined> {
    const { content } = await firstValueFrom(
      this.frameworks.searchOrganization({ filters: { slug, isRootOrg: true } }),
    );
    const channelId = content[0]?.identifier;
    if (!channelId) return undefined;
    this.pages.setPageAssembleChannel({ channelId });
    setTimeout(() => this.events.publish(EventTopics.COURSE_PAGE_ASSEMBLE_CHANNEL_CHANGE), CHANNEL_DELAY);
    return channelId;
  }

  async handleZorvCode(source: PageId, text: string, zorvCode: string): Promise<void> {
    this.recordScan(text, 'SearchResult', new TelemetryObject(zorvCode, QR, ''));
    this.recordCampaign(text, new TelemetryObject(zorvCode, QR, ' '));
    await this.navigation.open(RouterLinks.SEARCH, { zorvCode, ...scanState(source, text, zorvCode) });
  }

  async handleContentId(source: PageId, text: string, contentId: string): Promise<void> {
    this.recordScan(text, 'ContentDetail', new TelemetryObject(contentId, QR, ''));
    const object = new TelemetryObject(contentId, ObjectType.QR, '');
    const hasLeft = this.navigation.watchPage();
    try {
      const content = await this.loaders.untilBack(firstValueFrom(this.contents.getContentDetails({ contentId })));
      if (!content || hasLeft()) return;
      this.telemetry.viewed({ subtype: ImpressionSubtype.QR_CODE_VALID, object });
      this.recordCampaign(text, ContentUtil.getTelemetryObject(content));
      await this.navigation.open(detailsRouteOf(content), { content, ...scanState(source, text, content.identifier) });
    } catch (error) {
      console.warn('A scanned link leads to no content', error);
      const reason = this.network.readFailure(error, 'ERROR_NO_INTERNET_MESSAGE', 'UNKNOWN_QR');
      this.toasts.showToast(reason);
      if (reason === 'UNKNOWN_QR') this.telemetry.viewed({ subtype: ImpressionSubtype.INVALID_QR_CODE, object });
    }
  }

  /** `text` is a web address. */
  async handleCertsQR(text: string, certificateId: string): Promise<void> {
    const object = new TelemetryObject(certificateId, 'certificate', '');
    this.recordScan(text, 'OpenBrowser', object, { scannedFrom: 'mobileApp' });
    await this.openCertificate(text);
  }

  /** Opens its page in a window beside the app. Never rejects. */
  async openCertificate(address: string): Promise<void> {
    try {
      const page = await this.certificatePage(address);
      if (this.isOnline() && this.showPage(page)) return;
      // A browser opens a window only just after a tap: aiming at a code takes longer, and a link comes without one.
      const question = { heading: 'CERTIFICATE', title: serverText(page.host), yes: 'OPEN_PAGE' } as const;
      const { closed } = await this.questions.show({ ...question, needsInternet: 'ERROR_NO_INTERNET_MESSAGE' });
      void closed.then((isWanted) => isWanted && !this.showPage(page) && this.toasts.showToast('SOMETHING_WENT_WRONG'));
    } catch (error) {
      console.error("A certificate's page was not opened", error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
  }

  handleInvalidQRCode(source: PageId, text: string): void {
    this.recordScan(text, 'UNKNOWN');
    this.endScan({ source, shouldGenerateEndTelemetry: true }, text);
  }

  /** Anybody can print a code: only the platform's own page is told the ids of the device and its session. */
  private async certificatePage(text: string): Promise<URL> {
    const page = new URL(text);
    const platform = new URL(await this.utility.getBuildConfigValue('BASE_URL'));
    if (page.origin !== platform.origin) return page;
    page.searchParams.set('clientId', 'android');
    page.searchParams.set('context', JSON.stringify(await firstValueFrom(this.sdkTelemetry.buildContext())));
    return page;
  }

  /** False when the browser refuses the window. */
  private showPage(page: URL): boolean {
    try {
      const browser = openBrowser(page.href, '_blank', 'zoom=no,toolbar=yes');
      browser.onLoadStart((url) => {
        if (!new URL(url).pathname.includes('explore-course')) return;
        browser.close();
        this.events.publish('return_course');
      });
      return true;
    } catch {
      return false;
    }
  }

  private recordScan(text: string, action: QRScanResultKind, object?: TelemetryObject, more?: object): void {
    const values = {
      networkAvailable: this.isOnline() ? 'Y' : 'N',
      scannedData: text,
      action,
      compatibile: action === 'UNKNOWN' ? 0 : 1,
      ...(this.zorvCodeType && { zorvCodeType: this.zorvCodeType }),
      ...more,
    };
    const correlation = [sourceOf(text)];
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.QRCodeScanSuccess, { object, values, correlation });
  }

  /** Printed codes and links can name the campaign that they belong to. */
  private recordCampaign(text: string, object: TelemetryObject): void {
    this.generator.generateUtmInfoTelemetry(queryValues(text), PageId.QRCodeScanner, BY_SCAN, object);
  }

  private isOnline(): boolean {
    return this.network.networkInfo().isNetworkAvailable;
  }
}

/** What each screen is told of the scan that opens it. */
const scanState = (source: PageId, text: string, id: string) => ({
  corRelation: [{ id, type: QR }, sourceOf(text)],
  source,
  shouldGenerateEndTelemetry: true,
});
