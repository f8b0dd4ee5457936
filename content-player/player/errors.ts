/*
 * Turns errors into telemetry events and keeps them in a queue until telemetry is active.
 * `logErrorEvent` completes the data and queues it, and `flushErrors` empties the queue.
 */
import type { ErrorDetails } from '../core/events';
import type { LessonElement } from '../core/lesson';
import { globalConfig, lessonStageId } from '../core/state';
import { isInApp } from '../host/page';
import { TelemetryService } from '../telemetry/telemetry-service';
import type { ErrorData } from '../telemetry/types';
import { pluginManager } from './plugins/plugin-manager';

/** Errors that have not gone out yet. */
const waiting: ErrorData[] = [];

/** Sends an ERROR event on the next turn, or as soon as telemetry has started. Never throws. */
export function logErrorEvent(error: unknown, data?: ErrorDetails): void {
  // A missing error is only warned about, and the event still goes out. Missing `data` stops it.
  if (!error) console.warn('`Error stack` object is required to log an error telemetry event');
  if (!data) return;
  try {
    const element = pluginManager.getPluginInstance<LessonElement>(data.asset ?? '');
    const objectType = String(data.objectType || element?._data?.['pluginType'] || '');
    const isFatal =
      data.severity === 'fatal' || ['theme', 'stage'].includes(objectType) || data.action === 'transitionTo';
    waiting.push({
      ...data,
      env: isInApp ? 'mobile' : globalConfig.value.context.mode || 'preview',
      type: data.type?.toUpperCase() || 'OTHER',
      stageId: lessonStageId(),
      objectType,
      severity: isFatal ? 'fatal' : 'error',
      ...(!!error && describe(error)),
    });
    // If telemetry is not active by then, the event stays queued until the next flush.
    setTimeout(flushErrors);
  } catch (failure) {
    console.warn('ERROR event fails to log', failure);
  }
}

export function flushErrors(): void {
  // The queue is emptied before the first event is sent, so an error logged meanwhile waits for
  // its own turn.
  if (TelemetryService.isActive) for (const data of waiting.splice(0)) TelemetryService.error(data);
}

function describe(error: object): ErrorData {
  // A status of 404 goes before the message, while 0 falls through to it. A plain string has none
  // of these fields: it gives `-1`, with itself as the trace.
  const { status, message, stack, responseText } = error as Record<string, unknown>;
  const trace = stack || responseText || error;
  return {
    err: String(status || message || '-1'),
    stacktrace: typeof trace === 'string' ? trace.slice(0, 500) : trace,
  };
}
