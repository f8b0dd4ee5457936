import type * as Contract from '@platform/player/types';
import type { Observable } from 'rxjs';
import type { Content } from '../content/types';
import type { CorrelationData } from '../telemetry/types';

export type { PlayerConfig, PlayerContext } from '@platform/player/types';

/** All that the content player is started with. */
export type PlayerLaunchConfig = Contract.PlayerLaunchConfig<Content>;

export interface PlayerLaunchOptions {
  /** There, whatever its value: the content is played from the server. */
  streaming?: unknown;
  correlationData?: CorrelationData[];
}

export interface PlayerService {
  /** Completes the given record itself, at the call: its `rollup`, and the addresses of a content on the device. */
  getPlayerConfig(content: Content, options: PlayerLaunchOptions): Observable<PlayerLaunchConfig>;
}
