import type { PlayerUser, PlayerUserRequest, RelevantContent } from '@platform/player/types';
import type { ContentMetadata } from '../core/config';

/** A content as the app or the platform hands it over. */
export interface HostRecord {
  identifier: string;
  mimeType: string;
  contentData?: object;
  localData?: object;
  serverData?: object;
  isAvailable?: boolean;
  isAvailableLocally?: boolean;
  basePath?: string;
  path?: string;
}

/** All that the player may ask of whoever hosts it. Neither the app nor a browser offers all of it. */
export interface Transport {
  getCurrentUser(): Promise<PlayerUser>;
  getAllUserProfile(request?: Partial<PlayerUserRequest>): Promise<PlayerUser[]>;
  setUser(uid: string): Promise<boolean>;
  getContent(id: string): Promise<HostRecord | undefined>;
  getContentList(filter: object): Promise<HostRecord[] | { list: HostRecord[] }>;
  getRelevantContent(request: string): Promise<RelevantContent | undefined>;
  getRelatedContent(...request: unknown[]): unknown;
  getLearnerAssessment(uid: string, contentId: string, extras?: unknown): unknown;
  getContentBody(id: string, headers?: Record<string, string>): Promise<ContentMetadata>;
  getContentMetadata(id: string, headers?: Record<string, string>): Promise<HostRecord>;
  sendFeedback(feedback: object): Promise<unknown>;
  sendTelemetry(events: object, headers?: Record<string, string>): Promise<unknown>;
}
