import { TelemetryObject } from '@sdk';
import { ContentType, MimeType } from '@src/app/constants';
import type { ContentLike } from './content-util';

/** What telemetry is told of a tapped card: all that is no collection counts as a resource, and there is no version. */
export function tappedObject({
  contentId,
  identifier,
  contentType,
  mimeType,
}: ContentLike & { mimeType?: string }): TelemetryObject {
  const type = mimeType === MimeType.COLLECTION ? (contentType ?? '') : ContentType.RESOURCE;
  return new TelemetryObject(contentId || identifier || '', type, '');
}
