import { content, getCurrentStageId } from '../../core/state';
import { logContentProgress } from '../../player/page-functions';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { readReport } from './report';

/** Characters. A lesson reports some hundred events of a few hundred each. One that never stops must not fill the phone. */
const MAX_LENGTH = 5_000_000;
/** What the player adds to each event. */
const ENVELOPE = 500;

/** Makes what one guest reports events of the player's session. */
export class GuestTelemetry {
  private room = MAX_LENGTH;
  private hasStarted = false;

  report(text: unknown): void {
    const report = readReport(text);
    if (!report) return;
    const length = JSON.stringify(report).length + ENVELOPE;
    if (length > this.room) return;
    this.room -= length;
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
