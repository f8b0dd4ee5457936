/*
 * Declares the shapes that pass between the telemetry service, its managers and the code that asks
 * for events. A request reaches the service as one of the data interfaces. A `TelemetryManager`
 * turns it into an event of its version, reading user, content and correlation from the `Session`.
 * Fields a caller may leave out are optional, and each manager fills in its own defaults, so one
 * request can yield different values per version. Only types are declared and imported, so nothing
 * here is loaded at run time.
 */
import type { PlayerCorrelation } from '@platform/player/types';
import type { OtherData } from '../core/config';
import type { V3EventId } from './dv-telemetry';
import type { TelemetryEvent } from './telemetry-event';

export type Fields = Record<string, unknown>;

export interface GameData {
  id: string;
  ver: string;
}

/** What the managers read of the service. */
export interface Session {
  _version: string;
  _user: { uid?: string };
  _gameData?: GameData;
  /**
   * Not only read: the version 3 manager puts a new list here at each start.
   */
  _correlationData: PlayerCorrelation[];
  _otherData: OtherData;
  eventDispatcher(eventName: 'telemetryEvent', payload: string): void;
  /**
   * For a manager that has a second record to send, since the service itself flushes only the one
   * that a request returns.
   */
  flushEvent(record?: TelemetryEvent): unknown;
}

export interface StartData {
  type?: string;
  mode?: string;
  pageid?: string;
  stageid?: string;
  duration?: number;
  dspec?: object;
  uaspec?: object;
  loc?: string;
}

export interface EndData extends Pick<StartData, 'type' | 'mode' | 'pageid' | 'stageid'> {
  progress?: number;
  summary?: object[];
}

export interface ResponseData {
  itemId?: string;
  /** The kind of question that an option belongs to. */
  optionTag?: string;
  type?: string;
  state?: string;
  target?: object;
  res?: unknown[];
}

export interface InteractData extends ResponseData {
  stageId?: string | number;
  subtype?: string;
  values?: unknown[];
  extra?: object;
  plugin?: object;
  /**
   * Lets plugins pass more than is named here. The managers read such fields by key, for example
   * `pos`, `tid`, `x` and `y`.
   */
  [field: string]: unknown;
}

export interface InteractOptions {
  /** Correlation entries for this one event. */
  context?: { cdata?: PlayerCorrelation[] };
  eventVer?: string;
}

export interface NavigateData {
  type?: string;
  subtype?: string;
  uri?: string;
  duration?: number;
  visits?: object;
}

export interface AssessData {
  maxscore?: number;
  mc?: unknown[];
}

export interface AssessResult {
  pass?: boolean | string;
  score?: number;
  qindex?: number;
  index?: number;
  res?: unknown[];
  resvalues?: unknown[];
  type?: string;
  params?: unknown[];
  uri?: string;
  qtitle?: string;
  title?: string;
  qdesc?: string;
  desc?: string;
  mmc?: unknown[];
  mc?: unknown[];
  eventVer?: string;
}

export interface ErrorData {
  err?: unknown;
  type?: string;
  errtype?: string;
  stacktrace?: unknown;
  stageId?: string;
  [field: string]: unknown;
}

/** An event without its session: what happened, and the version of its form. */
export interface Report {
  eid: V3EventId;
  edata: Fields;
  ver: string;
}

export type StageId = string | number | undefined;

/**
 * Nothing comes back when a manager refuses a request or sends the event by itself. The service
 * then answers with an `InActiveEvent` if this was the legacy manager.
 */
type Built = TelemetryEvent | undefined | void;

/** Builds the events of one version. */
export interface TelemetryManager {
  /** The open sessions, the latest last. */
  readonly _start: GameData[];
  exitApp(): void;
  telemetryStartActive(): boolean;
  start(id: string, ver: string, data?: StartData): Built;
  end(data: EndData): Built;
  interact(type: string, id: string, data: InteractData, eid?: string, options?: InteractOptions): Built;
  assess(qid: string, subject?: string, qlevel?: string, data?: AssessData): Built;
  assessEnd(handle: TelemetryEvent, result: AssessResult): Built;
  interrupt(type: string, stageId?: string, eid?: string): Built;
  /**
   * The optional methods are missing from version 1, so the service calls them with `?.`.
   */
  navigate?(fromStage: StageId, toStage: StageId, data: NavigateData): Built;
  error?(data: ErrorData): Built;
  itemResponse?(data: ResponseData): Built;
  sendFeedback?(data: Fields): Built;
  xapi?(data: Fields): Built;
  relay?(report: Report): void;
}
