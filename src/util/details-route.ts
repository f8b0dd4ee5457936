import { ContentType, MimeType, RouterLinks } from '@src/app/constants';

interface Kind {
  contentType?: string;
  mimeType?: string;
}

/** A record of the device spells the type in lower case, the server's metadata doesn't. */
export const isCourse = ({ contentType }: Kind): boolean =>
  contentType?.toLowerCase() === ContentType.COURSE.toLowerCase();

/** The page that shows a course, a book or a lesson. */
export function detailsRouteOf(content: Kind) {
  if (isCourse(content)) return RouterLinks.ENROLLED_COURSE_DETAILS;
  return content.mimeType === MimeType.COLLECTION ? RouterLinks.COLLECTION_DETAIL_QRX : RouterLinks.CONTENT_DETAILS;
}
