import { inject, Injectable } from '@angular/core';
import {
  type CorrelationData,
  type DeviceSpecification,
  type Profile,
  type Rollup,
  type TelemetryInteractRequest,
  TelemetryObject,
} from '@sdk';
import {
  CorReleationDataType,
  Environment,
  ID,
  type ImpressionSubtype,
  ImpressionType,
  InteractSubtype,
  InteractType,
  type LaunchType,
  type LogLevel,
  MimeType,
  Mode,
  PageId,
} from '@src/app/constants';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { type ContentLike, ContentUtil } from '@src/util/content-util';
import { plainFileSize } from '@src/util/file-size';
import type { Observable } from 'rxjs';

const { TOUCH, OTHER } = InteractType;
const { HOME } = Environment;

/** What an interaction tells besides its fixed fields. */
export type ValueMap = Record<string, unknown>;

/** Records what users do. Every operation returns at once: nobody waits for an event to be stored. */
@Injectable({ providedIn: 'root' })
export class TelemetryGeneratorService {
  private readonly telemetry = inject(TELEMETRY_SERVICE);

  generateInteractTelemetry(
    type: InteractType,
    subType: InteractSubtype | '',
    env: Environment,
    pageId: PageId,
    object?: TelemetryObject,
    valueMap?: ValueMap,
    rollup?: Rollup,
    correlationData?: CorrelationData[],
    id?: ID,
  ): void {
    this.interact({ type, subType, env, pageId, valueMap, rollup, correlationData, id: id || pageId }, object);
  }

  generateImpressionTelemetry(
    type: ImpressionType,
    subType: ImpressionSubtype | '',
    pageId: PageId,
    env: Environment,
    objectId?: string,
    objectType?: string,
    objectVersion?: string | number,
    rollup?: Rollup,
    correlationData?: CorrelationData[],
  ): void {
    const object = { objId: objectId ?? '', objType: objectType ?? '', objVer: String(objectVersion ?? '') };
    store(this.telemetry.impression({ type, subType, pageId, env, ...object, rollup, correlationData }));
  }

  generateStartTelemetry(
    pageId: PageId,
    object: TelemetryObject,
    rollup?: Rollup,
    correlationData?: CorrelationData[],
  ): void {
    const fields = objectFields(object);
    store(this.telemetry.start({ type: fields.objType, mode: Mode.PLAY, pageId, ...fields, rollup, correlationData }));
  }

  generateEndTelemetry(
    type: string,
    mode: string,
    pageId: PageId | '',
    env: Environment,
    object?: TelemetryObject,
    rollup?: Rollup,
    correlationData?: CorrelationData[],
  ): void {
    store(this.telemetry.end({ type, mode, pageId, env, ...objectFields(object), rollup, correlationData }));
  }

  genererateAppStartTelemetry(deviceSpecification: DeviceSpecification): void {
    store(this.telemetry.start({ type: 'app', env: HOME, deviceSpecification }));
  }

  generateLogEvent(level: LogLevel, message: string, env: Environment, type: string, params: ValueMap[]): void {
    store(this.telemetry.log({ level, message, env, type, params }));
  }

  /** An error event carries no environment: the first argument is only there for its callers. */
  generateErrorTelemetry(
    _env: Environment,
    errorCode: string,
    errorType: string,
    pageId: PageId,
    stacktrace: string,
  ): void {
    store(this.telemetry.error({ errorCode, errorType, pageId, stacktrace }));
  }

  generateInterruptTelemetry(type: string, pageId: PageId | ''): void {
    store(this.telemetry.interrupt({ type, pageId }));
  }

  generateBackClickedTelemetry(
    pageId: PageId,
    env: Environment,
    isNavBack: boolean,
    identifier?: string,
    correlationData?: CorrelationData[],
    rollup?: Rollup,
    telemetryObject?: TelemetryObject,
  ): void {
    const subType = isNavBack ? InteractSubtype.NAV_BACK_CLICKED : InteractSubtype.DEVICE_BACK_CLICKED;
    const valueMap = identifier ? { identifier } : {};
    this.interact({ type: TOUCH, subType, env, pageId, valueMap, rollup, correlationData }, telemetryObject);
  }

  /** The outline of a textbook or course is being loaded. */
  generateSpineLoadingTelemetry(content: ContentLike, isFirstTime: boolean): void {
    const object = objectOf({ ...content, ...content.contentData });
    const valueMap = { isFirstTime, ...(content.size && { size: content.size }) };
    const rollup = ContentUtil.generateRollUp(undefined, object.id);
    const subType = InteractSubtype.LOADING_SPINE;
    this.interact({ type: OTHER, subType, env: HOME, pageId: PageId.DOWNLOAD_SPINE, valueMap, rollup }, object);
  }

  generateCancelDownloadTelemetry(content: ContentLike): void {
    const subType = InteractSubtype.CANCEL_CLICKED;
    const request = { type: TOUCH, subType, env: HOME, pageId: PageId.DOWNLOAD_SPINE, valueMap: {} };
    this.interact(request, objectOf(content));
  }

  generateDownloadAllClickTelemetry(
    pageId: PageId,
    content: ContentLike,
    downloadingIdentifier: string[],
    childrenCount: number,
    rollup?: Rollup,
    correlationData?: CorrelationData[],
  ): void {
    const subType = InteractSubtype.DOWNLOAD_ALL_CLICKED;
    const valueMap = { downloadingIdentifers: downloadingIdentifier, childrenCount };
    this.interact({ type: TOUCH, subType, env: HOME, pageId, valueMap, rollup, correlationData }, objectOf(content));
  }

  /** `downloadProgress` is a percentage. */
  generateContentCancelClickedTelemetry(content: ContentLike, downloadProgress: number | string): void {
    const valueMap: ValueMap = { size: this.transform(content.size) };
    if (Number(content.size) && downloadProgress) {
      valueMap['downloadedSoFar'] = this.transform((Number(content.size) / 100) * Number(downloadProgress));
    }
    const subType = InteractSubtype.CANCEL_CLICKED;
    this.interact({ type: TOUCH, subType, env: HOME, pageId: PageId.CONTENT_DETAIL, valueMap }, objectOf(content));
  }

  generateProfilePopulatedTelemetry(pageId: PageId, profile: Profile, mode: string, env: Environment = HOME): void {
    this.interact({
      type: OTHER,
      subType: InteractSubtype.PROFILE_ATTRIBUTE_POPULATION,
      env,
      pageId,
      valueMap: { board: profile.board?.[0], medium: profile.medium, grade: profile.grade, mode },
      correlationData: profileCorrelation(profile),
    });
  }

  /** `source` is the address that opened the app. */
  generateAppLaunchTelemetry(type: (typeof LaunchType)[keyof typeof LaunchType], source: string): void {
    const correlationData = [sourceOf(source)];
    const request = { type, subType: '', env: HOME, pageId: PageId.HOME, valueMap: { source }, correlationData };
    this.interact({ ...request, id: ID.APP_LAUNCH });
  }

  generateExtraInfoTelemetry(valueMap: ValueMap, pageId: PageId): void {
    this.interact({ type: OTHER, subType: InteractSubtype.EXTRA_INFO, env: HOME, pageId, valueMap });
  }

  /** Tells which campaign brought the user. */
  generateUtmInfoTelemetry(
    valueMap: ValueMap,
    pageId: PageId,
    correlationData?: CorrelationData[],
    object?: TelemetryObject,
  ): void {
    const subType = InteractSubtype.UTM_INFO;
    this.interact({ type: OTHER, subType, env: HOME, pageId, valueMap, correlationData }, object);
  }

  generateNotificationClickedTelemetry(type: InteractType, pageId: PageId, valueMap?: ValueMap): void {
    this.interact({ type, subType: '', env: HOME, pageId, valueMap, id: ID.NOTIFICATION_CLICKED });
  }

  /** A size in bytes as text. */
  transform(size: unknown, roundOf = 2): string {
    return plainFileSize(size, roundOf);
  }

  isCollection(mimeType?: string): boolean {
    return mimeType === MimeType.COLLECTION;
  }

  private interact(request: TelemetryInteractRequest, object?: TelemetryObject): void {
    store(this.telemetry.interact({ id: request.pageId, ...request, ...objectFields(object) }));
  }
}

function store(event: Observable<boolean>): void {
  event.subscribe({ error: (error) => console.error('A telemetry event was not stored', error) });
}

function objectFields(object?: TelemetryObject) {
  if (!object) return {};
  // Callers hand in records of contents, whose version may be a number.
  const { id, type, version } = object;
  return { objId: id || undefined, objType: type || undefined, objVer: version ? String(version) : undefined };
}

const objectOf = ({ identifier, contentId, contentType, pkgVersion }: ContentLike): TelemetryObject =>
  new TelemetryObject(identifier || contentId || '', contentType ?? '', String(pkgVersion ?? ''));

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
