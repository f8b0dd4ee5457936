/*
 * Reports imports and exports as telemetry: an interact event marks the start and the success of
 * an import, and a share event lists what came in or went out. The import methods take everything
 * from the import context, and the first item stands for the whole package. Share events are put
 * together inside the closure given to recordEvent, so reading the items is part of the record and
 * not a step before it.
 */
import { SdkContentUtil } from '../content/content-util';
import type { ContentData } from '../content/types';
import { recordEvent } from '../telemetry/record-event';
import {
  InteractType,
  type SdkTelemetryService,
  ShareDirection,
  type ShareItem,
  ShareItemType,
  ShareType,
} from '../telemetry/types';
import type { ImportContentContext } from './import-context';

const SUBJECT = 'The sharing of a package';

/** Records imports and exports. A record that fails is only logged: it must not make them fail. */
export class PackageTelemetry {
  constructor(private readonly telemetry: SdkTelemetryService) {}

  recordImport(subType: 'ContentImport-Initiated' | 'ContentImport-Success', context: ImportContentContext) {
    const { correlationData = [] } = context;
    const request = { type: InteractType.OTHER, subType, pageId: 'ImportContent', id: 'ImportContent', env: 'sdk' };
    return recordEvent(SUBJECT, () => this.telemetry.interact({ ...request, ...subjectOf(context), correlationData }));
  }

  /**
   * Types each item by its own content type in lower case, or '' if it has none, where recordSent
   * uses CONTENT throughout.
   */
  recordReceived(context: ImportContentContext) {
    const { correlationData = [], rollUp, items } = context;
    return recordEvent(SUBJECT, () =>
      this.telemetry.share({
        dir: ShareDirection.IN,
        type: ShareType.FILE,
        env: 'sdk',
        items: items.map((item) => toShareItem(item, (item.contentType ?? '').toLowerCase())),
        ...subjectOf(context),
        correlationData,
        rollUp,
      }),
    );
  }

  recordSent(items: ContentData[]) {
    return recordEvent(SUBJECT, () =>
      this.telemetry.share({
        dir: ShareDirection.OUT,
        type: ShareType.FILE,
        env: 'sdk',
        items: items.map((item) => toShareItem(item, ShareItemType.CONTENT)),
      }),
    );
  }
}

/**
 * An empty list of items, as a failed extraction leaves it, makes the identifier of the context
 * the subject, with '' for type and version.
 */
const subjectOf = ({ items: [first], identifier }: ImportContentContext) => ({
  objId: first?.identifier ?? identifier,
  objType: first?.contentType ?? '',
  objVer: String(first?.pkgVersion ?? ''),
});

const toShareItem = (item: ContentData, type: string): ShareItem => ({
  type: type as ShareItemType,
  origin: SdkContentUtil.readOriginFromContentMap(item),
  identifier: item.identifier,
  pkgVersion: Number(item.pkgVersion),
  transferCount: SdkContentUtil.readTransferCountFromContentMap(item),
  size: SdkContentUtil.readSizeFromContentMap(item),
});
