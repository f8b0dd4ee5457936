/*
 * Adds the active user's accesses, feedback and markers to contents, as far as the caller asks for
 * them. The user comes from the active session; then each wanted kind is read, grouped by content
 * and merged into copies. A kind that wasn't asked for leaves no key behind, while one without
 * records gives an empty list.
 */
import { firstValueFrom } from 'rxjs';
import type { ContentFeedbackService } from '../feedback/types';
import type { ProfileService } from '../profile/types';
import { groupBy } from '../util/group-by';
import type { ContentMarkerHandler } from './content-marker-handler';
import type { Content } from './records';
import type { ContentDetailRequest } from './requests';

export type Attachments = Pick<ContentDetailRequest, 'attachFeedback' | 'attachContentAccess' | 'attachContentMarker'>;

/** Attaches what the active user did with contents. */
export class ContentDecorator {
  constructor(
    private readonly profiles: ProfileService,
    private readonly feedback: ContentFeedbackService,
    private readonly markers: ContentMarkerHandler,
  ) {}

  /** Answers copies. Each kind of record is read once, however many contents there are. */
  async decorate(contents: Content[], attach: Attachments): Promise<Content[]> {
    const isWanted = attach.attachContentAccess || attach.attachFeedback || attach.attachContentMarker;
    // Here the caller gets its own array back, not copies, and no session is read.
    if (!isWanted || !contents.length) return contents;

    // One content narrows the reads to its identifier. For more, `contentId` stays undefined and
    // the grouping below picks out what belongs to each.
    const { uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
    // A list reads all that the user has.
    const criteria = { uid, contentId: contents.length === 1 ? contents[0].identifier : undefined };
    const access = attach.attachContentAccess && (await firstValueFrom(this.profiles.getAllContentAccess(criteria)));
    const feedback = attach.attachFeedback && (await firstValueFrom(this.feedback.getFeedback(criteria)));
    const markers = attach.attachContentMarker && (await this.markers.getContentMarker(criteria.contentId, uid));

    const [accessOf, feedbackOf, markersOf] = [byContent(access), byContent(feedback), byContent(markers)];
    return contents.map((content) => ({
      ...content,
      ...(accessOf && { contentAccess: accessOf.get(content.identifier) ?? [] }),
      ...(feedbackOf && { contentFeedback: feedbackOf.get(content.identifier) ?? [] }),
      ...(markersOf && { contentMarkers: markersOf.get(content.identifier) ?? [] }),
    }));
  }
}

/**
 * False or undefined means that the kind wasn't wanted. This must stay distinct from an empty map,
 * which makes `decorate` attach empty lists.
 */
const byContent = <T extends { contentId: string }>(records: T[] | false | undefined): Map<string, T[]> | undefined =>
  records ? groupBy(records, ({ contentId }) => contentId) : undefined;
