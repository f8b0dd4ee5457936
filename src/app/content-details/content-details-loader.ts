import { computed, inject, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  type Content,
  type ContentData,
  ContentEventType,
  type ContentUpdateEvent,
  EventNamespace,
  MimeType,
  type ServerContentDataEvent,
} from '@sdk';
import { ContentFilterConfig } from '@src/app/constants';
import { CONTENT_SERVICE, EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import { NavigationService } from '@src/services/navigation.service';
import { streamingUrlOf } from '@src/util/content-util';
import { contentOfCard } from '@src/util/known-content';
import { newestOnly } from '@src/util/newest-only';
import { firstValueFrom } from 'rxjs';
import type { ContentCard, ContentDetailsNavState } from './nav-state';

/** Shared by a link only: streamed to signed-in users, and neither downloaded nor passed on. */
export const isLimitedShare = (card?: ContentCard): card is Content =>
  card?.contentData?.status === ContentFilterConfig.CONTENT_STATUS_UNLISTED;

/** Which lesson the page shows, and all that the device and the server have told of it. */
@Injectable()
export class ContentDetailsLoader {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly beginLoad = newestOnly();

  /** What the page was opened with, until it goes on to another lesson. */
  readonly entry = signal<Partial<ContentDetailsNavState>>({});
  readonly cardData = computed(() => this.entry().content ?? {});
  readonly identifier = computed(() => this.cardData().contentId || this.cardData().identifier || '');
  readonly isChildContent = computed(() => !!(this.entry().isChildContent || this.cardData().hierarchyInfo));

  readonly content = signal<Content | undefined>(undefined);
  /** What there is to show of the lesson: until its record is there, what the opener knew. */
  readonly shown = computed(() => this.content() ?? contentOfCard(this.cardData()));
  /** Whether the lesson is on the device. */
  readonly contentDownloadable = computed(() => !!this.shown()?.isAvailableLocally);
  /** A film that lies with another service: a download brings only its address. */
  readonly isOnlineOnly = computed(() => this.shown()?.mimeType === MimeType.YOUTUBE);
  readonly limitedShareContentFlag = computed(() => isLimitedShare(this.content()));
  readonly isUpdateAvail = signal(false);
  readonly streamingUrl = computed(() => {
    const content = this.shown();
    return content && streamingUrlOf(content);
  });

  constructor() {
    this.getNavParams(inject(NavigationService).state<ContentDetailsNavState>());
    inject(EVENTS_BUS_SERVICE)
      .events<ContentUpdateEvent | ServerContentDataEvent>(EventNamespace.CONTENT)
      .pipe(takeUntilDestroyed())
      .subscribe((event) => this.takeNews(event));
  }

  /** Turns to the lesson of this entry. Nothing of the one before stays, nor does an answer that is still to come. */
  getNavParams(entry: Partial<ContentDetailsNavState>): void {
    this.beginLoad();
    this.entry.set(entry);
    this.content.set(isLimitedShare(entry.content) ? entry.content : undefined);
    this.isUpdateAvail.set(false);
  }

  /** Answers the record, or nothing when a later load has begun. With `refresh` the server is asked for news. */
  async setContentDetails(refresh: boolean): Promise<Content | undefined> {
    const isOutdated = this.beginLoad();
    try {
      const record = await this.read(this.identifier(), refresh);
      if (isOutdated()) return undefined;
      this.extractApiResponse(record);
      return this.content();
    } catch (error) {
      if (isOutdated()) return undefined;
      throw error;
    }
  }

  /** Any lesson's record, with the user's ratings and plays of it. */
  read(contentId: string, emitUpdateIfAny = false): Promise<Content> {
    const request = { contentId, attachFeedback: true, attachContentAccess: true, emitUpdateIfAny };
    return firstValueFrom(this.contents.getContentDetails(request));
  }

  /** The lesson has left the device, and its picture and its sheet to print with it. */
  takeAsDeleted(): void {
    this.content.update((content) => content && { ...content, isAvailableLocally: false });
    this.isUpdateAvail.set(false);
    // Offline, what the page knows has to do.
    this.setContentDetails(false).catch(() => undefined);
  }

  private extractApiResponse(record: Content): void {
    // A package tells less than the server, so what an earlier record had stands in.
    const earlier = serverFields(this.content()?.contentData);
    this.content.set({
      ...record,
      contentData: { ...record.contentData, ...earlier, ...serverFields(record.contentData) },
      contentAccess: record.contentAccess ?? [],
      hierarchyInfo: this.cardData().hierarchyInfo ?? record.hierarchyInfo,
    });
    // An update that was on offer already is offered again only when the server confirms it.
    if (record.isAvailableLocally) this.isUpdateAvail.update((wasOffered) => record.isUpdateAvailable && !wasOffered);
  }

  private takeNews({ type, payload }: ContentUpdateEvent | ServerContentDataEvent): void {
    const content = this.content();
    if (!content || payload?.contentId !== content.identifier) return;
    const change = (news: Partial<ContentData>) =>
      this.content.set({ ...content, contentData: { ...content.contentData, ...serverFields(news) } });
    if (type === ContentEventType.SERVER_CONTENT_DATA) change({ ...payload, size: undefined });
    if (type === ContentEventType.UPDATE) {
      change(payload);
      this.isUpdateAvail.set(true);
    }
  }
}

/** Size, stream and licence, each only where it says something. */
function serverFields({ size, streamingUrl, licenseDetails }: Partial<ContentData> = {}): Partial<ContentData> {
  return {
    ...(!!size && { size }),
    ...(!!streamingUrl && { streamingUrl }),
    ...(Object.keys(licenseDetails ?? {}).length > 0 && { licenseDetails }),
  };
}
