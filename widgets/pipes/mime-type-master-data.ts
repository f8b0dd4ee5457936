/**
 * Groups MIME types by kind of content, as constants with literal, readonly types. COLLECTION is a
 * single string, unlike the other groups, so compare with it instead of searching in it. The
 * groups overlap only in part: 'video/x-youtube' is in ALL but not in VIDEO, 'video/avi' the
 * reverse.
 */
export const MimeTypeMasterData = {
  COLLECTION: 'application/vnd.drovan.content-collection',
  VIDEO: ['video/avi', 'video/mpeg', 'video/quicktime', 'video/3gpp', 'video/mp4', 'video/ogg', 'video/webm'],
  AUDIO: ['audio/mp3', 'audio/mp4', 'audio/mpeg', 'audio/ogg', 'audio/webm', 'audio/x-wav', 'audio/wav'],
  INTERACTIVE: [
    'application/vnd.drovan.vkml-archive',
    'application/vnd.drovan.html-archive',
    'application/vnd.android.package-archive',
    'application/vnd.drovan.content-archive',
    'application/vnd.drovan.plugin-archive',
    'application/vnd.drovan.h5p-archive',
  ],
  DOCS: ['application/pdf', 'application/epub', 'application/msword'],
  /** What can be played: not the union of the other groups. */
  ALL: [
    'video/mp4',
    'video/x-youtube',
    'video/webm',
    'application/pdf',
    'application/epub',
    'application/vnd.drovan.vkml-archive',
    'application/vnd.drovan.h5p-archive',
    'application/vnd.drovan.html-archive',
  ],
} as const;
