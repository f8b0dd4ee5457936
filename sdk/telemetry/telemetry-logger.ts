import { QuorvelSdk } from '../quorvel-sdk';
import type { SdkTelemetryService } from './types';

/** The running SDK's telemetry, for code that isn't given its services. */
export class TelemetryLogger {
  static get log(): SdkTelemetryService {
    return QuorvelSdk.instance.telemetryService;
  }
}
