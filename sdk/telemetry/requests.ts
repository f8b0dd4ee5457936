import type { Actor, CorrelationData, DeviceSpecification, Rollup, Visit } from './records';
import type { AuditState, LogLevel, ShareDirection, ShareItemType, ShareType } from './values';

// What a caller fills to have an event recorded. Plain records of the same fields do as well.

class ObjectRequest {
  /** The environment that the event happened in; "app" when not given. */
  env?: string;
  objId?: string;
  objType?: string;
  objVer?: string;
}

export class RoadRequest extends ObjectRequest {
  rollup?: Rollup;
  correlationData?: CorrelationData[];
}

export class TelemetryStartRequest extends RoadRequest {
  type?: string;
  deviceSpecification?: DeviceSpecification;
  loc?: unknown;
  mode?: string;
  duration?: number;
  pageId?: string;
}

export class TelemetryEndRequest extends RoadRequest {
  type?: string;
  mode?: string;
  duration?: number;
  pageId?: string;
  summaryList?: unknown[];
}

export class TelemetryInteractRequest extends RoadRequest {
  type?: string;
  subType?: string;
  id?: string;
  pageId?: string;
  pos?: unknown[] | null = [];
  valueMap?: object;
}

export class TelemetryImpressionRequest extends RoadRequest {
  type?: string;
  subType?: string;
  pageId?: string;
  visits?: Visit[];
}

export class TelemetryLogRequest {
  type?: string;
  level?: LogLevel | string;
  message?: string;
  pageId?: string;
  params?: unknown[];
  env?: string;
  actorType?: string;
}

export class TelemetryErrorRequest {
  errorCode?: string;
  errorType?: string;
  stacktrace?: string;
  pageId?: string;
}

export class TelemetryInterruptRequest {
  type?: string;
  pageId?: string;
}

export interface ShareItem {
  type: ShareItemType;
  origin: string;
  identifier: string;
  /** Needed for the two types of content. */
  pkgVersion?: number | string;
  transferCount?: number | string;
  size?: number | string;
}

export class TelemetryShareRequest {
  dir?: ShareDirection;
  type?: ShareType;
  items: ShareItem[] = [];
  correlationData?: CorrelationData[];
  objId?: string;
  objType?: string;
  objVer?: string;
  rollUp?: Rollup;
  /** Accepted, but a SHARE event carries none of its own. */
  env?: string;
}

export class TelemetryFeedbackRequest extends ObjectRequest {
  rating?: number;
  comments?: string;
  commentid?: string;
  commenttxt?: string;
}

export class TelemetryAuditRequest extends ObjectRequest {
  actor?: Actor;
  currentState?: AuditState;
  updatedProperties?: string[];
  correlationData?: CorrelationData[];
}
