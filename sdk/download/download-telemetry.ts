import { recordEvent } from '../telemetry/record-event';
import { type InteractSubType, InteractType, type SdkTelemetryService } from '../telemetry/types';
import type { DownloadRequest } from './types';

/** Records what becomes of downloads. Nobody waits for it, and what goes wrong with it changes nothing. */
export class DownloadTelemetry {
  constructor(private readonly telemetry: SdkTelemetryService) {}

  record(subType: InteractSubType, { identifier, contentMeta, correlationData = [] }: DownloadRequest): void {
    const request = {
      type: InteractType.OTHER,
      subType,
      env: 'sdk',
      pageId: 'ContentDetail',
      id: 'ContentDetail',
      objId: identifier,
      objType: contentMeta?.contentType || 'Content',
      objVer: String(contentMeta?.pkgVersion || ''),
      correlationData,
    };
    void recordEvent(`The download of ${identifier}`, () => this.telemetry.interact(request));
  }
}
