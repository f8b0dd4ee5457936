import { content, getCurrentStageId } from '../../core/state';
import { logContentProgress } from '../../player/page-functions';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { readReport } from './report';

/** A lesson reports some hundred events. One that never stops must not fill the phone. */
const MAX_EVENTS = 10_000;

/** Makes what one guest reports events of the player's session. */
export class GuestTelemetry {
  private count = 0;
  private hasStarted = false;

  report(text: unknown): void {
    const report = readReport(text);
    if (!report || ++this.count > MAX_EVENTS) return;
    if (report.eid === 'START') this.start();
    else TelemetryService.relay(report);
  }

  /** The launcher has reported the first start. A later one is the lesson's own "begin again". */
  private start(): void {
    const { identifier, pkgVersion } = content.value;
    if (this.hasStarted) {
      TelemetryService.end({ stageid: getCurrentStageId(), progress: logContentProgress() });
      TelemetryService.start(identifier, pkgVersion || '1.0', {});
    }
    this.hasStarted = true;
  }
}
