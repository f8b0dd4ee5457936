const MARKER = /vi\/|v=|\/v\/|youtu\.be\/|\/embed\//;

/** The id in any form of link to a video. A text that is no such link is taken to be the id. */
export function getYouTubeID(url: string): string {
  const [whole, afterMarker] = url.replace(/[<>]/g, '').split(MARKER) as [string, string?];
  return afterMarker?.split(/[^\w-]/)[0] ?? whole;
}
