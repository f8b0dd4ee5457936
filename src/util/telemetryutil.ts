/*
 * Turns positional arguments into the request objects of telemetry, and an address or a profile
 * into correlation data that can go along with them. Nothing is sent or kept here. Optional
 * arguments that are left out stay `undefined` in the request, whereas a profile's missing
 * categories become empty ids and several codes are joined with commas.
 */
import type {
  CorrelationData,
  Profile,
  Rollup,
  TelemetryEndRequest,
  TelemetryImpressionRequest,
  TelemetryInteractRequest,
  TelemetryStartRequest,
} from '@sdk';
import { CorReleationDataType, Environment, Mode } from '@src/app/constants';
import { ContentUtil } from './content-util';

// These only build requests; `TelemetryGeneratorService` also has them stored.

/** What an interaction tells besides its fixed fields. */
export type ValueMap = Record<string, unknown>;

/**
 * The page id also serves as `id`. Here `env` comes before `pageId`.
 */
export const generateInteractTelemetry = (
  interactType: string,
  subType: string,
  env: string,
  pageId: string,
  values?: ValueMap,
  rollup?: Rollup,
  corRelationList?: CorrelationData[],
): TelemetryInteractRequest => ({
  type: interactType,
  subType,
  id: pageId,
  pageId,
  env,
  valueMap: values,
  rollup,
  correlationData: corRelationList,
});

/**
 * Here `pageId` comes before `env`, the other way round than for an interaction. Both are plain
 * strings, so the compiler doesn't notice when they are swapped.
 */
export const generateImpressionTelemetry = (
  type: string,
  subType: string,
  pageId: string,
  env: string,
  objId?: string,
  objType?: string,
  objVer?: string,
  rollup?: Rollup,
  corRelationList?: CorrelationData[],
): TelemetryImpressionRequest => ({
  type,
  subType,
  pageId,
  env,
  objId,
  objType,
  objVer,
  rollup,
  correlationData: corRelationList,
});

/**
 * `objType` fills two fields, the event's own `type` and the object's. Environment and mode are
 * fixed, so a caller can't choose them.
 */
export const generateStartTelemetry = (
  pageId: string,
  objId?: string,
  objType?: string,
  objVer?: string,
  rollup?: Rollup,
  corRelationList?: CorrelationData[],
): TelemetryStartRequest => ({
  type: objType,
  pageId,
  env: Environment.HOME,
  mode: Mode.PLAY,
  objId,
  objType,
  objVer,
  rollup,
  correlationData: corRelationList,
});

/**
 * Unlike at the start, `type` and `mode` come from the caller, and `type` is separate from
 * `objType`; only the environment is fixed.
 */
export const generateEndTelemetry = (
  type: string,
  mode: string,
  pageId: string,
  objId?: string,
  objType?: string,
  objVer?: string,
  rollup?: Rollup,
  corRelationList?: CorrelationData[],
): TelemetryEndRequest => ({
  type,
  mode,
  pageId,
  env: Environment.HOME,
  objId,
  objType,
  objVer,
  rollup,
  correlationData: corRelationList,
});

/** The site that an address belongs to: where a user has come from. */
export const sourceOf = (address?: string): CorrelationData => ({
  id: ContentUtil.extractBaseUrl(address),
  type: CorReleationDataType.SOURCE,
});

/** What events tell about the user: the categories by their codes, and the kind of user. */
export const profileCorrelation = (profile: Profile): CorrelationData[] => [
  { id: profile.board?.join() ?? '', type: CorReleationDataType.BOARD },
  { id: profile.medium?.join() ?? '', type: CorReleationDataType.MEDIUM },
  { id: profile.grade?.join() ?? '', type: CorReleationDataType.CLASS },
  { id: profile.profileType, type: CorReleationDataType.USERTYPE },
];
