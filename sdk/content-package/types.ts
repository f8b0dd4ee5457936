import type { ContentData, ContentErrorCode } from '../content/types';
import { SdkError } from '../errors';

/** A step of an import or export failed; `errorMesg` and `code` say the same. */
export class ContentPackageError extends SdkError {
  readonly errorMesg: string;

  constructor(code: ContentErrorCode, cause?: unknown) {
    super(cause instanceof Error ? `${code}: ${cause.message}` : code, code);
    this.errorMesg = code;
    this.cause = cause;
  }
}

/** The "manifest.json" of a content package. */
export interface VkarManifest {
  id: string;
  ver: string | number;
  ts: string;
  archive: {
    /** Hours. */
    ttl: number;
    count: number;
    /** The package's own content comes first. */
    items: ContentData[];
  };
}
