import type { Observable } from 'rxjs';
import type { TelemetryErrorRequest } from '../telemetry/types';

/** One logged error, as the platform gets it. */
export interface ErrorStack {
  appver: string;
  pageid: string;
  ts: number;
  log: string;
}

/** Keeps the errors of the app and sends them to the platform now and then. */
export interface ErrorLoggerService {
  onInit(): Observable<undefined>;
  /** Uses the page and the stack trace of the request. */
  logError(request: TelemetryErrorRequest): Observable<undefined>;
}
