import { defer, type Observable } from 'rxjs';
import { TelemetryLogger } from './telemetry-logger';
import {
  type SdkTelemetryService,
  TelemetryError,
  type TelemetryErrorRequest,
  type TelemetryImpressionRequest,
  type TelemetryInteractRequest,
  type TelemetryLogRequest,
  type TelemetryStartRequest,
} from './types';

type Send<Request> = (telemetry: SdkTelemetryService, request: Request) => Observable<boolean>;
/** Runs the method and reports when it is time to; answers what the method answers. */
type Run<Result> = (method: () => Result, report: () => void) => Result;

const interact: Send<TelemetryInteractRequest> = (telemetry, request) => telemetry.interact(request);
const impression: Send<TelemetryImpressionRequest> = (telemetry, request) => telemetry.impression(request);
const log: Send<TelemetryLogRequest> = (telemetry, request) => telemetry.log(request);
const start: Send<TelemetryStartRequest> = (telemetry, request) => telemetry.start(request);
const error: Send<TelemetryErrorRequest> = (telemetry, request) => telemetry.error(request);

const before: Run<unknown> = (method, report) => {
  report();
  return method();
};
const after: Run<unknown> = (method, report) => {
  const result = method();
  report();
  return result;
};
const whenResolved: Run<Promise<unknown>> = async (method, report) => {
  const result = await method();
  report();
  return result;
};
const whenRejected: Run<Promise<unknown>> = async (method, report) => {
  try {
    return await method();
  } catch (error) {
    report();
    throw error;
  }
};
const whenThrown: Run<unknown> = (method, report) => {
  try {
    return method();
  } catch (error) {
    if (error instanceof TelemetryError) report();
    throw error;
  }
};

/** Makes a decorator that sends one and the same request at each call of the method, whose outcome it never changes. */
function telemetryOn<Request, Result>(run: Run<Result>, send: Send<Request>) {
  return (request: Request) =>
    <Arguments extends unknown[], Value extends Result>(
      _target: object,
      _name: string | symbol,
      descriptor: TypedPropertyDescriptor<(...args: Arguments) => Value>,
    ): void => {
      const method = descriptor.value;
      if (!method) return;
      const report = () =>
        defer(() => send(TelemetryLogger.log, request)).subscribe({
          error: (error) => console.error('Telemetry not recorded', error),
        });
      descriptor.value = function (this: unknown, ...args) {
        return run(() => method.apply(this, args), report) as Value;
      };
    };
}

export const GenerateInteractTelemetryBeforeMethod = telemetryOn(before, interact);
export const GenerateInteractTelemetryAfterMethod = telemetryOn(after, interact);
export const GenerateInteractTelemetryAfterMethodResolves = telemetryOn(whenResolved, interact);
export const GenerateInteractTelemetryAfterMethodRejects = telemetryOn(whenRejected, interact);
export const GenerateImpressionTelemetryBeforeMethod = telemetryOn(before, impression);
export const GenerateImpressionTelemetryAfterMethod = telemetryOn(after, impression);
export const GenerateImpressionTelemetryAfterMethodResolves = telemetryOn(whenResolved, impression);
export const GenerateLogTelemetryBeforeMethod = telemetryOn(before, log);
export const GenerateLogTelemetryAfterMethodResolves = telemetryOn(whenResolved, log);
export const GenerateStartTelemetryBeforeMethod = telemetryOn(before, start);
export const GenerateStartTelemetryAfterMethod = telemetryOn(after, start);
export const GenerateStartTelemetryAfterMethodResolves = telemetryOn(whenResolved, start);
export const GenerateErrorTelemetryAfterMethodThrows = telemetryOn(whenThrown, error);
