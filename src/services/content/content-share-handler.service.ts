import { inject, Injectable } from '@angular/core';
import { appName, packageName } from '@platform/app-version';
import { emptyOutbox } from '@platform/sharing';
import type { Content, CorrelationData, Rollup } from '@sdk';
import { ContentType, Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { FullStorageService } from '@src/app/start-up/full-storage.service';
import { CONTENT_SERVICE, DEVICE_INFO } from '@src/config/sdk-tokens';
import { ContentUtil } from '@src/util/content-util';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { LoaderService, UNTIL_DONE } from '../loader.service';
import { SharingService } from '../sharing.service';
import { TextService } from '../text.service';
import { UtilityService } from '../utility.service';

/** How to share. Of several flags `byFile` goes first, then `byLink`. */
export interface ContentShareRequest {
  byLink?: boolean;
  link?: string;
  byFile?: boolean;
  saveFile?: boolean;
}

/** Passes a content on as a link or as a package. For a part of a book or course, that is the whole of it. */
@Injectable({ providedIn: 'root' })
export class ContentShareHandlerService {
  private readonly contentService = inject(CONTENT_SERVICE);
  private readonly deviceInfo = inject(DEVICE_INFO);
  private readonly fullStorage = inject(FullStorageService);
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly sharing = inject(SharingService);
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(PageId.CONTENT_DETAIL, Environment.HOME);

  /** Never rejects: a failure is told to the user. */
  async shareContent(
    { byFile, byLink, link, saveFile }: ContentShareRequest,
    content: Content,
    correlation?: CorrelationData[],
    rollup?: Rollup,
  ): Promise<void> {
    const object = ContentUtil.getTelemetryObject(content);
    const report = (type: InteractType, subtype: InteractSubtype, { contentData: { contentType } }: Content) => {
      const values = { ContentType: contentType };
      this.telemetry.interact(type, subtype, { pageId: getPageId(contentType), object, values, rollup, correlation });
    };
    report(InteractType.TOUCH, InteractSubtype.SHARE_CONTENT_INITIATED, content);
    try {
      const root = await this.loaders.withLoader(this.findShared(content));
      const succeeded = () => report(InteractType.OTHER, InteractSubtype.SHARE_CONTENT_SUCCESS, root);
      const names = { app_name: await appName(), content_name: root.contentData.name };
      if (byFile) {
        const file = await this.exportContent(root);
        succeeded();
        await this.sharing.share({ message: this.texts.translateMessage('SHARE_CONTENT_FILE', names), file });
      } else if (byLink && link) {
        succeeded();
        const fields = { ...names, content_link: getContentUtm(link, names.app_name, root) };
        await this.sharing.share({ link: this.texts.translateMessage('SHARE_CONTENT_LINK', fields) });
      } else if (saveFile) {
        await this.sharing.save(await this.exportContent(root));
        succeeded();
      } else {
        throw new Error('There is no link to share.');
      }
    } catch (error) {
      console.error('The content was not shared', error);
      this.fullStorage.explain(error, 'SHARE_CONTENT_FAILED');
    }
  }

  /** What is passed on in the place of a content: the whole book or course that it was opened in, else itself. */
  async findShared(content: Content): Promise<Content> {
    const contentId = content.hierarchyInfo?.[0]?.identifier;
    if (!contentId) return content;
    const request = { contentId, attachFeedback: false, attachContentAccess: false, emitUpdateIfAny: false };
    return firstValueFrom(this.contentService.getContentDetails(request));
  }

  /** The app's page in the store; with `utm`, an installation from it is put down to this device. */
  async getPackageNameWithUTM(utm: boolean): Promise<string> {
    const page = new URL(await this.utility.getBuildConfigValue('APP_STORE_URL'));
    page.searchParams.set('id', await packageName());
    const source = `utm_source=${this.deviceInfo.getDeviceID()}&utm_campaign=share_app`;
    return page.href + (utm ? `&referrer=${encodeURIComponent(source)}` : '&hl=en_IN');
  }

  /** Answers the path of the package. */
  private exportContent({ identifier }: Content): Promise<string> {
    const pack = async () => {
      const request = { contentIds: [identifier], destinationFolder: await emptyOutbox(), saveLocally: true };
      return (await firstValueFrom(this.contentService.exportContent(request))).exportedFilePath;
    };
    return this.loaders.withLoader(pack(), UNTIL_DONE);
  }
}

/** The referrer is encoded as a whole: a blank in the app's name would end the link in every messenger. */
export function getContentUtm(link: string, appName: string, { identifier }: Content): string {
  const referrer = `utm_source=${appName.toLocaleLowerCase()}_mobile&utm_content=${identifier}&utm_campaign=share_content`;
  return `${link}?referrer=${encodeURIComponent(referrer)}`;
}

function getPageId(contentType?: string): PageId {
  if (contentType === ContentType.COURSE) return PageId.COURSE_DETAIL;
  const isCollection = contentType === ContentType.TEXTBOOK || contentType === ContentType.COLLECTION;
  return isCollection ? PageId.COLLECTION_DETAIL : PageId.CONTENT_DETAIL;
}
