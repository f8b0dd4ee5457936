import { type Content, type HierarchyInfo, MimeType, Rollup, TelemetryObject } from '@sdk';

/** A content, or another record that tells the same about one. */
export interface ContentLike {
  identifier?: string;
  contentId?: string;
  contentType?: string;
  pkgVersion?: number | string;
  size?: number | string;
  basePath?: string;
  contentData?: { contentType?: string; pkgVersion?: number | string; itemSetPreviewUrl?: string };
}

/** Enrolments and some hits name the book in `contentId`. */
export const identifierOf = ({ contentId, identifier }: ContentLike): string => contentId ?? identifier ?? '';

/** Where a content can be played without a download: an H5P package can't. */
export const streamingUrlOf = ({ mimeType, contentData }: Pick<Content, 'mimeType' | 'contentData'>) =>
  mimeType === MimeType.H5P ? undefined : contentData.streamingUrl;

const LAUNCHER_ICON = 'assets/imgs/ic_launcher.png';

export class ContentUtil {
  /** The text of several metadata fields; a single one that has a value is answered as it is. Cleans the lists in place. */
  static mergeProperties(contentData: object, properties: string[]): unknown {
    const data = contentData as Record<string, unknown>;
    let merged: unknown;
    for (const name of properties) {
      if (!data[name]) continue;
      data[name] = this.arrayEmptyStringCheck(data[name]);
      merged = merged ? `${merged}, ${data[name]}` : data[name];
    }
    return merged;
  }

  static arrayEmptyStringCheck(value: unknown): unknown {
    return Array.isArray(value) ? value.filter((entry) => entry !== null && entry !== '') : value;
  }

  static generateRollUp(hierarchyInfoList: HierarchyInfo[] | undefined, identifier: string): Rollup {
    const rollup = new Rollup();
    const levels = hierarchyInfoList?.map((step) => step.identifier) ?? [identifier];
    levels.forEach((id, index) => (rollup[`l${index + 1}`] = id));
    return rollup;
  }

  static getAppIcon<Icon extends string | undefined>(
    appIcon: Icon,
    basePath: string | undefined,
    isNetworkAvailable: boolean,
  ): Icon | string {
    if (!appIcon) return appIcon;
    if (appIcon.startsWith('http')) return isNetworkAvailable ? appIcon : LAUNCHER_ICON;
    // Some lists hand on the whole path.
    return basePath && !appIcon.startsWith(basePath) ? `${basePath.replace(/\/$/, '')}/${appIcon}` : appIcon;
  }

  /** Where the sheet to print lies, if the content has one. A path that leaves the content's folder names none. */
  static resolvePDFPreview(content: ContentLike): { url: string; availableLocally: boolean } | undefined {
    const preview = content.contentData?.itemSetPreviewUrl;
    if (!preview) return undefined;
    if (URL.canParse(preview)) return { url: new URL(preview).href, availableLocally: false };
    if (!content.basePath || preview.split(/[\\/]/).includes('..')) return undefined;
    return { url: `${content.basePath.replace(/\/+$/, '')}/${preview.replace(/^\/+/, '')}`, availableLocally: true };
  }

  static getTelemetryObject(content: ContentLike): TelemetryObject {
    const { contentType, pkgVersion } = content.contentData ?? content;
    return new TelemetryObject(content.identifier ?? '', contentType ?? '', String(pkgVersion ?? ''));
  }

  /** Scheme and host of an address. */
  static extractBaseUrl(url?: string): string {
    const [scheme, , host] = url?.split('/') ?? [];
    return scheme && host ? `${scheme}//${host}` : '';
  }
}
