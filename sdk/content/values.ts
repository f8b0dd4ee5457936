/** How much of a content is on the device. */
export enum State {
  /** Known, nothing on the device. */
  SEEN_BUT_NOT_AVAILABLE = 0,
  /** Its metadata and pictures only. */
  ONLY_SPINE = 1,
  ARTIFACT_AVAILABLE = 2,
}

export enum Visibility {
  /** Shown on its own: a download of its own. */
  DEFAULT = 'Default',
  /** There only as a part of a collection. */
  PARENT = 'Parent',
}

/** Who has brought a content's files. Phones that had the app before it noted this don't know it of all. */
export enum ContentSource {
  PLATFORM = 'platform',
  /** A package from elsewhere. Anybody can write one, with any identifier and version. */
  FILE = 'file',
}

export enum ContentStatus {
  LIVE = 'Live',
  DRAFT = 'Draft',
}

export enum MarkerType {
  NOTHING = 0,
  PREVIEWED = 1,
  BOOKMARKED = 2,
}

export enum ContentDeleteStatus {
  NOT_FOUND = -1,
  DELETED_SUCCESSFULLY = 1,
}

export enum SortOrder {
  ASC = 'asc',
  DESC = 'desc',
}

export enum SearchType {
  SEARCH = 'search',
  FILTER = 'filter',
}

export enum ChildContents {
  ALL = 0,
  DOWNLOADED = 1,
  SPINE = 2,
}

export enum ContentEncoding {
  GZIP = 'gzip',
  IDENTITY = 'identity',
}

export enum ContentDisposition {
  ATTACHMENT = 'attachment',
  INLINE = 'inline',
  ONLINE = 'online',
}

export enum FileExtension {
  CONTENT = 'vkar',
  PROFILE = 'vkpr',
  TELEMETRY = 'psa',
}

export enum FileName {
  MANIFEST = 'manifest.json',
}

export enum MimeType {
  APK = 'application/vnd.android.package-archive',
  VKML = 'application/vnd.drovan.vkml-archive',
  HTML = 'application/vnd.drovan.html-archive',
  COLLECTION = 'application/vnd.drovan.content-collection',
  H5P = 'application/vnd.drovan.h5p-archive',
  VIDEO = 'video/mp4',
  YOUTUBE = 'video/x-youtube',
  WEBM = 'video/webm',
  ZIP = 'application/zip',
  TXT = 'text/plain',
  VKAR = 'application/vkar',
  VKPR = 'application/vkpr',
}

export enum ContentImportStatus {
  NOT_FOUND = -1,
  ENQUEUED_FOR_DOWNLOAD = 0,
  DOWNLOAD_STARTED = 1,
  DOWNLOAD_FAILED = 2,
  DOWNLOAD_COMPLETED = 3,
  IMPORT_STARTED = 4,
  IMPORT_FAILED = 5,
  NOT_COMPATIBLE = 6,
  CONTENT_EXPIRED = 7,
  ALREADY_EXIST = 8,
  IMPORT_COMPLETED = 100,
}

/** Why a step of an import or export failed: the `errorMesg` of its `Response`. */
export enum ContentErrorCode {
  NO_DATA_FOUND = 'NO_DATA_FOUND',
  INVALID_FILE = 'INVALID_FILE',
  VKAR_NOT_FOUND = 'VKAR_NOT_FOUND',
  IMPORT_FAILED_DEVICE_MEMORY_FULL = 'IMPORT_FAILED_DEVICE_MEMORY_FULL',
  IMPORT_FAILED_EXTRACT_VKAR = 'IMPORT_FAILED_EXTRACTION',
  IMPORT_FAILED_MANIFEST_FILE_NOT_FOUND = 'IMPORT_FAILED_MANIFEST_FILE_NOT_FOUND',
  IMPORT_FAILED_UNSUPPORTED_MANIFEST = 'IMPORT_FAILED_UNSUPPORTED_MANIFEST',
  IMPORT_FAILED_NO_CONTENT_METADATA = 'IMPORT_FAILED_NO_CONTENT_METADATA',
  DUPLICATE_CONTENT = 'DUPLICATE_CONTENT',
  IMPORT_FILE_EXIST = 'IMPORT_FILE_EXIST',
  VKAR_CLEANUP_FAILED = 'VKAR_CLEANUP_FAILED',
  EXPORT_FAILED_COPY_ASSET = 'EXPORT_FAILED_COPY_ASSET',
  EXPORT_FAILED_MEMORY_NOT_SUFFICIENT = 'EXPORT_FAILED_MEMORY_NOT_SUFFICIENT',
  EXPORT_FAILED_WRITING_MANIFEST = 'EXPORT_FAILED_WRITE_MANIFEST',
  EXPORT_FAILED_VKAR_BUNDLE = 'EXPORT_FAILED_VKAR_BUNDLE',
  EXPORT_FAILED_NOTHING_TO_EXPORT = 'EXPORT_FAILED_NOTHING_TO_EXPORT',
  EXPORT_FAILED_DELETING_VKAR = 'EXPORT_FAILED_DELETING_VKAR',
}

/** Why a step of a profile archive's export or import failed. */
export enum ErrorCode {
  EXPORT_FAILED = 'EXPORT_FAILED',
  IMPORT_FAILED = 'IMPORT_FAILED',
}
