import { type Content, type ContentData, NOT_ON_DEVICE } from '@sdk';
import type { ContentLike } from './content-util';

/** A content as another screen has it: a record of the device, bare metadata, or an enrolment. */
type Card = ContentLike & Partial<Omit<Content, 'contentData'>> & { contentData?: object; courseName?: string };

/** What the opener of a page knows of its content, to be shown until the record is there. Nothing when that has no name. */
export function contentOfCard(card: ContentLike): Content | undefined {
  const { contentData, contentId, courseName, ...known }: Card = card;
  const identifier = contentId ?? known.identifier ?? '';
  const data = { name: courseName, ...(contentData ?? known), identifier } as ContentData;
  if (!data.name) return undefined;
  const { mimeType = data.mimeType, contentType = data.contentType ?? '' } = known;
  return { ...NOT_ON_DEVICE, ...known, identifier, mimeType, contentType, contentData: data };
}

/** The record, with what an earlier one has told of the same content and this one leaves out. */
export function filledFrom(earlier: Content | undefined, record: Content): Content {
  const told = Object.entries(record.contentData).filter(([, value]) => value !== undefined && value !== null);
  return { ...record, contentData: { ...earlier?.contentData, ...(Object.fromEntries(told) as ContentData) } };
}
