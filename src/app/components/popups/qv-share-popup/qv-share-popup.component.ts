/*
 * Collects what the share options need to show and turns the chosen option into a request for the
 * share handler. On opening, the link and the content that the file would hold are read side by
 * side, and each fills its signal when it arrives, so the popup need not wait for either. Once an
 * option is confirmed, the popup closes first and the sharing goes on without it. The telemetry of
 * both moments shares one context.
 */
import { ChangeDetectionStrategy, Component, inject, input, type OnInit, signal } from '@angular/core';
import type { Content, CorrelationData, Rollup } from '@sdk';
import { Environment, ID, MimeType, PageId, ShareItemType, ShareUrl } from '@src/app/constants';
import { ContentShareHandlerService } from '@src/services/content/content-share-handler.service';
import { UtilityService } from '@src/services/utility.service';
import { ContentUtil } from '@src/util/content-util';
import { isCourse } from '@src/util/details-route';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { ownPopover } from '../own-popover';
import { type ShareOption, ShareOptionsComponent } from '../share-options/share-options.component';

/** Asks how a content is to be passed on, and leaves the work to the share handler. */
@Component({
  selector: 'app-qv-share-popup',
  imports: [ShareOptionsComponent],
  template: `
    <app-share-options
      [shareUrl]="shareUrl()"
      [fileName]="shared()?.contentData?.name"
      [fileSize]="shared()?.sizeOnDevice || shared()?.contentData?.size"
      [showFileSize]="!!shared()"
      [hasFile]="!!content().isAvailableLocally && shared()?.isAvailableLocally !== false"
      (confirmed)="share($event)"
      (closed)="overlay.dismiss()"
    />
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QvSharePopupComponent implements OnInit {
  private readonly handler = inject(ContentShareHandlerService);
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(PageId.SHARE_CONTENT_POPUP, Environment.HOME);
  readonly overlay = ownPopover();

  readonly content = input.required<Content>();
  readonly corRelationList = input<CorrelationData[]>();
  readonly objRollup = input<Rollup>();
  /** The opener's. */
  readonly pageId = input<PageId>();
  readonly shareItemType = input<(typeof ShareItemType)[keyof typeof ShareItemType]>(ShareItemType.ROOT_CONTENT);

  /**
   * Empty until the link has been read, and it stays empty if that fails. `share` relies on this
   * to know that it has to read again.
   */
  protected readonly shareUrl = signal('');
  /** What the file holds, as soon as that is known. */
  protected readonly shared = signal<Content | undefined>(undefined);

  /**
   * The click is reported under the opener's `pageId`, before the popup reports itself as viewed.
   */
  ngOnInit(): void {
    const context = this.eventContext();
    this.telemetry.interact(this.shareItemType(), '', { ...context, pageId: this.pageId(), id: ID.SHARE });
    this.telemetry.viewed(context);
    this.overlay.onBack(() => this.overlay.dismiss());
    void this.readLink().then((link) => this.shareUrl.set(link));
    // On a failure `shared` stays undefined: name and size are then missing, but the file can
    // still be chosen if `content` itself is available locally, since undefined is not false.
    this.handler.findShared(this.content()).then(
      (shared) => this.shared.set(shared),
      (error) => console.warn('The book to share was not read', error),
    );
  }

  protected async share({ value, mode }: ShareOption): Promise<void> {
    this.telemetry.interact(mode, '', { ...this.eventContext(), id: ID.SHARE_CONFIRM });
    void this.overlay.dismiss();
    // A quick tap can come before the link has arrived, so an empty one is read once more. It may
    // still be empty afterwards, and the handler is called all the same.
    const link = this.shareUrl() || (await this.readLink());
    // Just one of the three flags is true: 'save' gives `saveFile` true and the other two false.
    const request = { link, byLink: value === 'link', byFile: value === 'file', saveFile: value === 'save' };
    await this.handler.shareContent(request, this.content(), this.corRelationList(), this.objRollup());
  }

  /** Empty when the platform's address can't be read. */
  private readLink(): Promise<string> {
    // Base address, path and identifier are joined without a separator, so the `ShareUrl` values
    // have to bring their own slashes.
    const path = getContentEndPoint(this.content()) + this.content().identifier;
    return this.utility.getBuildConfigValue('BASE_URL').then(
      (baseUrl) => baseUrl + path,
      () => '',
    );
  }

  private eventContext() {
    const object = ContentUtil.getTelemetryObject(this.content());
    return { object, rollup: this.objRollup(), correlation: this.corRelationList() };
  }
}

/**
 * The course check comes first, so that a course whose `mimeType` is that of a collection still
 * gets the course path.
 */
function getContentEndPoint(content: Content): string {
  if (isCourse(content)) return ShareUrl.COURSE;
  return content.mimeType === MimeType.COLLECTION ? ShareUrl.COLLECTION : ShareUrl.CONTENT;
}
