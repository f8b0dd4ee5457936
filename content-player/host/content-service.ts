/*
 * Gives the player one set of promises over two possible hosts, chosen once as the module loads.
 * Requests go through `ask`, which calls the host's operation of that name and rejects when there
 * is none; where an answer must not be empty, `required` turns an empty one into a rejection too.
 * Records of playable contents then pass through `_prepareContent`, which merges their data and
 * finds folder and icon. The folder being played from goes into the shared `globalConfig`, while
 * the answers given stay in the service until they are cleared.
 */
import type { PlayerUserRequest } from '@platform/player/types';
import type { ContentMetadata } from '../core/config';
import { globalConfig } from '../core/state';
import { AppErrors } from '../core/texts';
import { onUserSwitch } from './app-window';
import { pelmaservice } from './canvas-interface';
import { isbrowserpreview, isInApp } from './page';
import type { HostRecord, Transport } from './transport';
import { webService } from './web-service';

/**
 * `edata.item.id` is the key under which the service keeps the event, so it must be there.
 */
export interface AssessEvent {
  eid: string;
  edata: { item: { id: string; maxscore?: number }; score?: number };
}

const NOT_AVAILABLE = 'Content is not available.';

/** Whoever hosts the page. */
export const renderer: Partial<Transport> = isInApp ? pelmaservice : webService;

/** Always settles: an operation that this host lacks rejects. */
async function ask<Name extends keyof Transport>(
  name: Name,
  ...args: Parameters<Transport[Name]>
): Promise<Awaited<ReturnType<Transport[Name]>>> {
  try {
    const operation = renderer[name];
    if (!operation) throw new Error(`"${name}" is not offered here.`);
    // The `await` brings a rejected operation into the catch below; a bare return would skip the
    // log. The host is passed along as `this`.
    return await Reflect.apply(operation, renderer, args);
  } catch (error) {
    console.error(name === 'getContentList' ? AppErrors.contentListFetch : AppErrors.contetnPathFetch, error);
    throw error;
  }
}

/**
 * Refuses every falsy answer, so 0, "" and false count as missing like null. An empty list passes.
 */
function required<T>(answer: T, complaint: string): NonNullable<T> {
  if (!answer) throw new Error(complaint);
  return answer;
}

/**
 * A local flag decides even when it is false: `isAvailableLocally: false` with `isAvailable: true`
 * gives false. The other flag counts only when the local one is null or undefined.
 */
const isAvailable = (record?: HostRecord): boolean => !!(record?.isAvailableLocally ?? record?.isAvailable);

/** Content and users, from the app or from the platform; and the answers given in this play. */
class ContentService {
  private telemetryEvents: { assess?: Record<string, AssessEvent> } = {};

  /** Rejects unless the content is on the device. */
  async findContent(id: string): Promise<ContentMetadata> {
    const record = await ask('getContent', id);
    if (!record || !isAvailable(record)) throw new Error(NOT_AVAILABLE);
    return this._prepareContent(record);
  }

  /** Finds a content, whose folder becomes the one that is played from. */
  async getContent(id: string): Promise<ContentMetadata> {
    const metadata = await this.findContent(id);
    // A content without a folder leaves the former `basepath` in place.
    if (metadata.baseDir) globalConfig.value = { ...globalConfig.value, basepath: metadata.baseDir };
    return metadata;
  }

  async getContentAvailability(id: string): Promise<boolean> {
    return isAvailable(required(await ask('getContent', id), NOT_AVAILABLE));
  }

  /** The playable ones among these ids and this filter's hits. A part that fails is left out. */
  async getContentList(filter?: object, ids: string[] = []): Promise<ContentMetadata[]> {
    // Each request catches its own failure, since a single rejection would make `Promise.all` lose
    // the other records.
    const named = await Promise.all(ids.map((id) => ask('getContent', id).catch(() => undefined)));
    const answer = filter ? await ask('getContentList', filter).catch(() => []) : [];
    const found = (Array.isArray(answer) ? answer : answer?.list) ?? [];
    // One record per identifier: ids a and b with hits b and c give a, b, c, where b keeps its
    // place but has the record of the hit.
    const records = new Map([...named, ...found].flatMap((record) => (record ? [[record.identifier, record]] : [])));
    return [...records.values()]
      .filter((record) => isAvailable(record) && globalConfig.value.mimetypes.includes(record.mimeType))
      .map((record) => this._prepareContent(record))
      .filter(({ status }) => status === 'ready');
  }

  async getRelatedContent<T>(...request: unknown[]): Promise<T> {
    return required(await ask('getRelatedContent', ...request), NOT_AVAILABLE) as T;
  }

  async getRelevantContent(request: string) {
    return required(await ask('getRelevantContent', request), 'Contents is not available.');
  }

  async getLearnerAssessment<T>(uid: string, contentId: string, extras?: unknown): Promise<T> {
    return required(await ask('getLearnerAssessment', uid, contentId, extras), 'Score is not available.') as T;
  }

  getContentBody(id: string, headers?: Record<string, string>) {
    return ask('getContentBody', id, headers);
  }

  getContentMetadata(id: string, headers?: Record<string, string>) {
    return ask('getContentMetadata', id, headers);
  }

  getAllUserProfile(request?: Partial<PlayerUserRequest>) {
    return ask('getAllUserProfile', request);
  }

  getCurrentUser() {
    return ask('getCurrentUser');
  }

  async setUser(uid: string): Promise<boolean> {
    const answer = await ask('setUser', uid);
    // Comes after the `await`, so that a switch which the host rejects is not announced.
    if (!isbrowserpreview) onUserSwitch(uid);
    return answer;
  }

  sendFeedback(feedback: object) {
    return ask('sendFeedback', feedback);
  }

  /** Keeps the last answer to each question. */
  cacheTelemetryEvents(event: { eid?: string }): void {
    if (event.eid?.toLowerCase() !== 'assess') return;
    // A deep copy: what the caller later changes in its event doesn't reach the kept one.
    const copy: AssessEvent = JSON.parse(JSON.stringify(event));
    // Builds new objects instead of writing into the old ones, so a result already handed out by
    // `getTelemetryEvents` stays as it was.
    this.telemetryEvents = { assess: { ...this.telemetryEvents.assess, [copy.edata.item.id]: copy } };
  }

  getTelemetryEvents() {
    return this.telemetryEvents;
  }

  clearTelemetryEvents(): void {
    this.telemetryEvents = {};
  }

  _prepareContent(record: HostRecord): ContentMetadata {
    const data = (record.localData ?? record.serverData ?? record.contentData) as ContentMetadata | undefined;
    // An empty `path` gives way to `basePath`. One closing slash goes, so that "a/b/" leads to
    // "a/b/logo.png" below.
    const baseDir = (record.path || record.basePath)?.replace(/\/$/, '');
    // The order matters: an `identifier` in the data replaces the record's, but the record's
    // `mimeType` replaces that of the data.
    const metadata = { identifier: record.identifier, ...data, mimeType: record.mimeType };
    if (!data || !baseDir) {
      console.info('Path is not available for content:', record);
      return { ...metadata, status: 'error' };
    }
    const icon = `${baseDir}/${(isInApp && data.appIcon) || 'logo.png'}`;
    // In the browser preview the icon's address is used as it stands; elsewhere it is a file in
    // the content's folder.
    const appIcon = !isInApp && isbrowserpreview ? data.appIcon : icon;
    return { ...metadata, baseDir, appIcon, status: 'ready', isAvailable: isAvailable(record) };
  }
}

export const contentService = new ContentService();
