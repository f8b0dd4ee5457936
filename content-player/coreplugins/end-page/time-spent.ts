import { steadyNow } from '../../core/steady-clock';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { clockTime } from './results';

/** The time since the last ended play began; empty when telemetry knows of none. */
export function timeSpent(): string {
  const startTime = TelemetryService._data.findLast(({ name }) => name === 'OE_END')?.startTime;
  return startTime ? clockTime(steadyNow() - startTime) : '';
}
