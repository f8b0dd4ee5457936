import type { Observable } from 'rxjs';
import type { Content } from '../content/types';
import type { Actor, CorrelationData, ProducerData, Rollup } from '../telemetry/types';

/** Settings of the content player. */
export interface PlayerConfig {
  showEndPage: boolean;
  /** Which template ends contents of these types. */
  endPage: { template: string; contentType: string[] }[];
  splash: { text: string; icon: string; bgImage: string; webLink: string };
  overlay: { enableUserSwitcher: boolean; showUser: boolean };
  plugins: { id: string; ver: string; type: string }[];
}

export interface PlayerLaunchOptions {
  /** There, whatever its value: the content is played from the server. */
  streaming?: unknown;
  correlationData?: CorrelationData[];
}

/** All that the content player is started with. */
export interface PlayerLaunchConfig {
  metadata: Content;
  config: PlayerConfig;
  context: PlayerContext;
  appContext: { local: boolean; server: boolean; groupId: string };
}

/** What the player's telemetry tells of the launch. */
export interface PlayerContext {
  did: string;
  /** Address of the platform's server. */
  origin: string;
  pdata: ProducerData;
  objectRollup: Rollup;
  sid: string;
  actor: Actor;
  deeplinkBasePath: string;
  /** The organisation of a signed-in user. */
  contextRollup?: { l1?: string };
  cdata: CorrelationData[];
  channel: string;
}

export interface PlayerService {
  /** Completes the given record itself, at the call: its `rollup`, and the addresses of a content on the device. */
  getPlayerConfig(content: Content, options: PlayerLaunchOptions): Observable<PlayerLaunchConfig>;
}
