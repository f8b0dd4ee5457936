/*
 * Gathers what the content player is started with, in two steps. The call itself completes the
 * content record; the session, the channel and the group are read only on subscription, one after
 * the other. A missing session leads to empty ids, while any other failure reaches the subscriber
 * as an error.
 */
import { defer, firstValueFrom, type Observable } from 'rxjs';
import type { SdkConfig } from '../config';
import { SdkContentUtil } from '../content/content-util';
import type { Content } from '../content/types';
import type { AppInfo, DeviceInfo } from '../device/types';
import type { FrameworkService } from '../framework/types';
import type { GroupService } from '../group/types';
import { NoActiveSessionError, type ProfileService } from '../profile/types';
import { Actor, type CorrelationData, type Rollup } from '../telemetry/types';
import type { PlayerContext, PlayerLaunchConfig, PlayerLaunchOptions, PlayerService } from './types';

export class PlayerServiceImpl implements PlayerService {
  constructor(
    private readonly config: SdkConfig,
    private readonly deviceInfo: DeviceInfo,
    private readonly appInfo: AppInfo,
    private readonly profiles: ProfileService,
    private readonly groups: GroupService,
    private readonly frameworks: FrameworkService,
  ) {}

  getPlayerConfig(content: Content, options: PlayerLaunchOptions): Observable<PlayerLaunchConfig> {
    // Worked out once per call. The same object goes into the record and into the context, so a
    // change to one shows in the other.
    const rollup = SdkContentUtil.getRollup(content.identifier, content.hierarchyInfo);
    completeForPlayer(content, rollup);
    // Each subscription reads session, channel and group afresh, but `metadata` stays the very
    // record that the caller passed in.
    return defer(async () => {
      const context = await this.readContext(rollup);
      // The group service has to emit even when no group is active, since `firstValueFrom` rejects
      // on a stream that ends empty. An emitted undefined becomes "".
      const gid = (await firstValueFrom(this.groups.getActiveGroupSession()))?.gid ?? '';
      return {
        metadata: content,
        // Each launch sets switches of its own in there.
        config: structuredClone(this.config.playerConfig),
        context: { ...context, cdata: toCorrelationData(gid, options) },
        appContext: { local: true, server: false, groupId: gid },
      };
    });
  }

  /**
   * Leaves out `cdata`, which depends on the group and the launch options. `contextRollup` is
   * added only if the profile has organisations, and `||` lets an empty channel id fall back to
   * the configured one, where `??` would keep "".
   */
  private async readContext(objectRollup: Rollup): Promise<Omit<PlayerContext, 'cdata'>> {
    const { apiConfig, appConfig } = this.config;
    const { producerId, producerUniqueId, channelId } = apiConfig.api_authentication;
    const { sid, uid, organisations } = await this.readUser();
    return {
      did: this.deviceInfo.getDeviceID(),
      origin: apiConfig.host,
      pdata: { id: producerId, pid: producerUniqueId, ver: this.appInfo.getVersionName() },
      objectRollup,
      sid,
      actor: Object.assign(new Actor(), { id: uid }),
      deeplinkBasePath: appConfig.deepLinkBasePath ?? '',
      ...(organisations && { contextRollup: { l1: organisations[0]?.organisationId } }),
      channel: (await firstValueFrom(this.frameworks.getActiveChannelId())) || channelId,
    };
  }

  /** Without a session the content is played all the same, for nobody. */
  private async readUser() {
    // The awaits must stay inside the `try`, or a rejection would pass the `catch` by. If the
    // second read finds no session any more, the ids of the first are dropped too.
    try {
      const { sid, uid } = await firstValueFrom(this.profiles.getActiveProfileSession());
      const { serverProfile } = await firstValueFrom(this.profiles.getActiveSessionProfile({ requiredFields: [] }));
      return { sid, uid, organisations: serverProfile?.organisations };
    } catch (error) {
      if (error instanceof NoActiveSessionError) return { sid: '', uid: '' };
      throw error;
    }
  }
}

/** What is on the device is played from there, whatever addresses the server gave. */
function completeForPlayer(content: Content, rollup: Rollup): void {
  content.rollup = rollup;
  // Done for every content, on the device or not. Only one slash goes: "/device/a/" becomes
  // "/device/a".
  content.basePath = content.basePath.replace(/\/$/, '');
  if (!content.isAvailableLocally) return;
  content.contentData.streamingUrl = content.basePath;
  content.contentData.previewUrl = content.basePath;
}

/**
 * The mere presence of `streaming` decides, so `{ streaming: false }` still counts as streaming.
 * An empty group id adds no entry.
 */
function toCorrelationData(gid: string, options: PlayerLaunchOptions): CorrelationData[] {
  return [
    ...(gid ? [{ id: gid, type: 'group' }] : []),
    ...(options.correlationData ?? []),
    { id: 'streaming' in options ? 'streaming' : 'offline', type: 'PlayerLaunch' },
  ];
}
