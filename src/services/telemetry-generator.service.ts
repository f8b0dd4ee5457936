/*
 * Turns calls from all over the app into requests for the SDK's telemetry service. Interactions,
 * impressions and back clicks go through one shared `ScreenTelemetry`, which fills in page,
 * environment and id where a call leaves them out. Start, end, log, error and interrupt requests
 * are built here and go straight to the service, wrapped in `store`, because an event is stored
 * only once somebody subscribes to it. Small helpers below the class derive the object and the
 * correlation data from contents, addresses and profiles.
 */
import { inject, Injectable } from '@angular/core';
import { type CorrelationData, type DeviceSpecification, type Profile, type Rollup, TelemetryObject } from '@sdk';
import {
  CorReleationDataType,
  Environment,
  ID,
  type ImpressionSubtype,
  type ImpressionType,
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
import { objectFields, ScreenTelemetry, store, type ValueMap } from '@src/util/screen-telemetry';

const { OTHER } = InteractType;
const { HOME } = Environment;
const { DOWNLOAD_SPINE } = PageId;

/** Records what users do. Every operation returns at once: nobody waits for an event to be stored. */
@Injectable({ providedIn: 'root' })
export class TelemetryGeneratorService {
  private readonly telemetry = inject(TELEMETRY_SERVICE);
  /**
   * Must stay below `telemetry`, since fields are initialised in order and this one uses it. The
   * callback supplies the page and environment for calls that name none, such as the app launch.
   */
  private readonly screen = new ScreenTelemetry(this.telemetry, () => ({ pageId: PageId.HOME, env: HOME }));

  generateInteractTelemetry(
    type: InteractType,
    subType: InteractSubtype | '',
    env: Environment,
    pageId: PageId,
    object?: TelemetryObject,
    values?: ValueMap,
    rollup?: Rollup,
    correlation?: CorrelationData[],
    id?: ID,
  ): void {
    // Without an `id` the event takes its page's id: a tap on the page 'library' is recorded with
    // the id 'library'.
    this.screen.interact(type, subType, { env, pageId, object, values, rollup, correlation, id });
  }

  generateImpressionTelemetry(
    type: ImpressionType,
    subtype: ImpressionSubtype | '',
    pageId: PageId,
    env: Environment,
    objectId?: string,
    objectType?: string,
    objectVersion?: string | number,
    rollup?: Rollup,
    correlation?: CorrelationData[],
  ): void {
    // An impression always carries an object, with empty texts for what is missing. The `??` keeps
    // a version of 0 as '0', where `||` would drop it.
    const object = new TelemetryObject(objectId ?? '', objectType ?? '', String(objectVersion ?? ''));
    this.screen.viewed({ type, subtype, pageId, env, object, rollup, correlation });
  }

  generateStartTelemetry(
    pageId: PageId,
    object: TelemetryObject,
    rollup?: Rollup,
    correlationData?: CorrelationData[],
  ): void {
    // The object's type serves twice, as the type of the start event and as its `objType`: an
    // object of the type 'resource' gives both. No environment is sent.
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
    // `object` may be missing here, unlike at a start, and `type` comes from the caller instead of
    // the object.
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
    correlation?: CorrelationData[],
    rollup?: Rollup,
    object?: TelemetryObject,
  ): void {
    // `isNavBack` chooses the subtype: true gives 'nav-back-clicked' for the arrow in the header,
    // false gives 'device-back-clicked'. An `identifier` ends up among the event's values, apart
    // from `object`.
    this.screen.back(isNavBack, { pageId, env, identifier, correlation, rollup, object });
  }

  /** The outline of a textbook or course is being loaded. */
  generateSpineLoadingTelemetry(content: ContentLike, isFirstTime: boolean): void {
    // The later spread wins, so the metadata overrides the content's own fields: 'textbook'
    // outside and 'TextBook' in `contentData` give 'TextBook'. Missing `contentData` adds nothing.
    const object = objectOf({ ...content, ...content.contentData });
    // A missing or zero size leaves the key out altogether, as spreading a falsy value adds no
    // fields.
    const values = { isFirstTime, ...(content.size && { size: content.size }) };
    // The content is the root of its own rollup: 'do_1' gives `l1: 'do_1'`.
    const rollup = ContentUtil.generateRollUp(undefined, object.id);
    this.screen.interact(OTHER, InteractSubtype.LOADING_SPINE, { pageId: DOWNLOAD_SPINE, object, values, rollup });
  }

  generateCancelDownloadTelemetry(content: ContentLike): void {
    // Takes the content's own fields as they are, without merging `contentData` as the spine event
    // does.
    const details = { pageId: DOWNLOAD_SPINE, object: objectOf(content), values: {} };
    this.screen.touched(InteractSubtype.CANCEL_CLICKED, details);
  }

  generateDownloadAllClickTelemetry(
    pageId: PageId,
    content: ContentLike,
    downloadingIdentifier: string[],
    childrenCount: number,
    rollup?: Rollup,
    correlation?: CorrelationData[],
  ): void {
    const values = { downloadingIdentifers: downloadingIdentifier, childrenCount };
    const object = objectOf(content);
    this.screen.touched(InteractSubtype.DOWNLOAD_ALL_CLICKED, { pageId, object, values, rollup, correlation });
  }

  /** `downloadProgress` is a percentage. */
  generateContentCancelClickedTelemetry(content: ContentLike, downloadProgress: number | string): void {
    const values: ValueMap = { size: this.transform(content.size) };
    // The downloaded part is told only if both size and progress are known and not zero. With
    // 2,000,000 bytes and '50' it is 20,000 * 50 = 1,000,000 bytes, or '976.56 KB'. A progress of
    // 0 leaves just `size`, which reads '0 KB' for a content without one.
    if (Number(content.size) && downloadProgress) {
      values['downloadedSoFar'] = this.transform((Number(content.size) / 100) * Number(downloadProgress));
    }
    const details = { pageId: PageId.CONTENT_DETAIL, object: objectOf(content), values };
    this.screen.touched(InteractSubtype.CANCEL_CLICKED, details);
  }

  generateProfilePopulatedTelemetry(pageId: PageId, profile: Profile, mode: string, env: Environment = HOME): void {
    // Only the first board is a value, while medium and grade go in as whole lists. All the boards
    // are in the correlation data: ['a', 'b'] gives the value 'a' here and the id 'a,b' there.
    const values = { board: profile.board?.[0], medium: profile.medium, grade: profile.grade, mode };
    const correlation = profileCorrelation(profile);
    this.screen.interact(OTHER, InteractSubtype.PROFILE_ATTRIBUTE_POPULATION, { env, pageId, values, correlation });
  }

  /** `source` is the address that opened the app. */
  generateAppLaunchTelemetry(type: LaunchType, source: string): void {
    // The full address goes into the values, and only its scheme, host and port into the
    // correlation data. The fixed id replaces the page's, which would otherwise be used.
    this.screen.interact(type, '', { values: { source }, correlation: [sourceOf(source)], id: ID.APP_LAUNCH });
  }

  generateExtraInfoTelemetry(values: ValueMap, pageId: PageId): void {
    this.screen.interact(OTHER, InteractSubtype.EXTRA_INFO, { pageId, values });
  }

  /** Tells which campaign brought the user. */
  generateUtmInfoTelemetry(
    values: ValueMap,
    pageId: PageId,
    correlation?: CorrelationData[],
    object?: TelemetryObject,
  ): void {
    this.screen.interact(OTHER, InteractSubtype.UTM_INFO, { pageId, object, values, correlation });
  }

  generateNotificationClickedTelemetry(type: InteractType, pageId: PageId, values?: ValueMap): void {
    this.screen.interact(type, '', { pageId, values, id: ID.NOTIFICATION_CLICKED });
  }

  /** A size in bytes as text. */
  transform(size: unknown, roundOf = 2): string {
    return plainFileSize(size, roundOf);
  }

  /**
   * An unknown type counts as no collection.
   */
  isCollection(mimeType?: string): boolean {
    return mimeType === MimeType.COLLECTION;
  }
}

/**
 * Uses `||` for the id so that an empty `identifier` also falls back to `contentId`, and turns a
 * numeric version into text. Being a constant below the class, it can be used in methods, which
 * run after the module has loaded, but not in a static initialiser.
 */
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
