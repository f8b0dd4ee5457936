/*
 * Plays a lesson as a stream and settles what follows once the list is in front again. playContent
 * remembers the lesson in playedId, the topic listener may add a next lesson, and afterPlay uses
 * up both: it opens the next lesson if there is one, or else asks for a rating. The player's own
 * record of the last played lesson ties the steps together, so afterPlay has to read it before
 * clearing it.
 */
import { inject, Injectable } from '@angular/core';
import { type Content, MarkerType } from '@sdk';
import { EventTopics, InteractSubtype, PageId, RouterLinks } from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import type { NextContent } from '@src/services/content/content-info';
import { ContentPlayerHandler } from '@src/services/content/player/content-player-handler';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { RatingHandler } from '@src/services/rating/rating-handler';
import { firstStartTelemetry } from '@src/util/first-start-telemetry';
import { onTopic } from '@src/util/on-topic';
import { tappedObject } from '@src/util/tapped-object';
import { firstValueFrom } from 'rxjs';
import { ScannedUnit } from './scanned-unit';

/** Streams a lesson straight from a code's list, and asks for its rating afterwards. */
@Injectable()
export class ScannedPlay {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly navigation = inject(NavigationService);
  private readonly player = inject(ContentPlayerHandler);
  private readonly rating = inject(RatingHandler);
  private readonly telemetry = firstStartTelemetry(PageId.ZORV_CODE_SCAN_RESULT);
  private readonly corRelation = inject(ScannedUnit).navData.corRelation;

  /** The lesson for which this page has opened the player. */
  private playedId?: string;
  /** The lesson that the user has asked the player for, and that isn't on the device. */
  private next?: NextContent;

  constructor() {
    // Both ids must agree, so a request made while the player shows a lesson that this page didn't
    // open is ignored.
    onTopic(EventTopics.NEXT_CONTENT, ({ content }) => {
      if (this.playedId && this.playedId === this.player.getLastPlayedContentId()) this.next = content;
    });
  }

  async playContent(content: Content): Promise<void> {
    // Nothing is marked or reported when the network check refuses, and playedId keeps its value.
    if (this.network.refusesOffline('ERROR_NO_INTERNET_MESSAGE')) return;
    this.markPreviewed(content);
    const about = { object: tappedObject(content), correlation: this.corRelation };
    this.telemetry.touched(InteractSubtype.CONTENT_PLAY, { ...about, values: { isStreaming: true } });
    this.telemetry.touched(InteractSubtype.PLAY_ONLINE, about);
    const hasOpened = await this.player.openPlayer(content, { options: { streaming: true } });
    // A player that didn't open leaves no id behind, so the next afterPlay returns at once and
    // asks for no rating.
    this.playedId = hasOpened ? content.identifier : undefined;
  }

  /** To be called whenever the page has come to the front. */
  async afterPlay(): Promise<void> {
    if (!this.playedId) return;
    // Everything needed later is copied before the fields are reset, and the reset comes before
    // the first await. A second call during the navigation or the rating then finds no playedId
    // and does nothing.
    const { next, corRelation } = this;
    const contentId = this.player.getLastPlayedContentId();
    this.playedId = undefined;
    this.next = undefined;
    this.player.setContentPlayerLaunchStatus(false);
    this.player.setLastPlayedContentId('');
    if (next)
      await this.navigation.open(RouterLinks.CONTENT_DETAILS, { content: next, isChildContent: true, corRelation });
    else if (contentId)
      await this.askForRating(contentId).catch((error) => console.error('No rating was asked', error));
  }

  private async askForRating(contentId: string): Promise<void> {
    // The watch starts before the request, so that leaving while the details load is noticed and
    // the popup doesn't appear over another page. A failed request rejects, and afterPlay logs it.
    const hasLeft = this.navigation.watchPage();
    const request = { contentId, attachFeedback: true, attachContentAccess: true, emitUpdateIfAny: true };
    const content = await firstValueFrom(this.contents.getContentDetails(request));
    if (!hasLeft()) await this.rating.showRatingPopup(false, content, 'automatic', this.corRelation);
  }

  private markPreviewed({ identifier, contentData }: Content): void {
    // Playing doesn't wait for the marker, and a failure to store it is only logged. Without a
    // current user it is stored under an empty uid.
    this.contents
      .setContentMarker({
        uid: this.appGlobal.getCurrentUser()?.uid ?? '',
        contentId: identifier,
        data: JSON.stringify(contentData),
        marker: MarkerType.PREVIEWED,
        isMarked: true,
        extraInfo: { hierarchyInfo: [] },
      })
      .subscribe({ error: (error) => console.error('A lesson was not marked as seen', error) });
  }
}
