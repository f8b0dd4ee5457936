import { defer, firstValueFrom, type Observable } from 'rxjs';
import { SdkContentUtil } from '../content/content-util';
import type { ContentData } from '../content/types';
import {
  InteractType,
  type SdkTelemetryService,
  ShareDirection,
  type ShareItem,
  ShareItemType,
  ShareType,
} from '../telemetry/types';
import type { ImportContentContext } from './import-context';

/** Records imports and exports. A record that fails is only logged: it must not make them fail. */
export class PackageTelemetry {
  constructor(private readonly telemetry: SdkTelemetryService) {}

  recordImport(subType: 'ContentImport-Initiated' | 'ContentImport-Success', context: ImportContentContext) {
    const { correlationData = [] } = context;
    const request = { type: InteractType.OTHER, subType, pageId: 'ImportContent', id: 'ImportContent', env: 'sdk' };
    return record(() => this.telemetry.interact({ ...request, ...subjectOf(context), correlationData }));
  }

  recordReceived(context: ImportContentContext) {
    const { correlationData = [], rollUp, items } = context;
    return record(() =>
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
    return record(() =>
      this.telemetry.share({
        dir: ShareDirection.OUT,
        type: ShareType.FILE,
        env: 'sdk',
        items: items.map((item) => toShareItem(item, ShareItemType.CONTENT)),
      }),
    );
  }
}

async function record(work: () => Observable<boolean>): Promise<void> {
  try {
    await firstValueFrom(defer(work));
  } catch (error) {
    console.warn('The sharing of a package was not recorded', error);
  }
}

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
