/*
 * Completes telemetry events before they are stored and turns them into database rows. Identity
 * fields that the event brings along are kept and only gaps are filled, whereas channel, session
 * and device are set anew each time. Everything happens on the object passed in, so decorating has
 * to come before the row is made, which freezes the event as JSON.
 */
import type { SdkConfig } from '../config';
import type { Row } from '../db/types';
import type { AppInfo, DeviceInfo } from '../device/types';
import type { CodePushExperimentService } from '../settings/types';
import { generateUniqueId } from '../util/unique-id';
import {
  Actor,
  Context,
  DEFAULT_PRODUCER_PID,
  ProducerData,
  type QuorvelTelemetry,
  type TelemetryDecorator,
} from './types';

export class TelemetryDecoratorImpl implements TelemetryDecorator {
  constructor(
    private readonly config: SdkConfig,
    private readonly deviceInfo: DeviceInfo,
    private readonly appInfo: AppInfo,
    private readonly codePushExperimentService: CodePushExperimentService,
  ) {}

  /**
   * Meant to run once per event: a second pass would add the offset to the time again and append
   * the experiment key again.
   */
  decorate(
    event: QuorvelTelemetry.Telemetry,
    uid: string,
    sid: string,
    offset = 0,
    channelId: string,
  ): QuorvelTelemetry.Telemetry {
    // Events from the player are plain records, in which each of these may be missing.
    event.ets += offset;
    // Replaces only null and undefined, while the operators on the actor's fields below also
    // replace empty strings.
    event.mid ??= generateUniqueId();
    event.actor ??= new Actor();
    event.actor.id ||= uid;
    event.actor.type ||= Actor.TYPE_USER;
    event.context = this.buildContext(sid, channelId, event.context ?? new Context());
    return event;
  }

  prepare(event: QuorvelTelemetry.Telemetry): Row {
    return { event: JSON.stringify(event), event_type: event.eid, timestamp: Date.now(), priority: 1 };
  }

  buildContext(sid: string, channelId: string, context: Context): Context {
    const { producerId, producerUniqueId, channelId: configuredChannelId } = this.config.apiConfig.api_authentication;
    context.channel = channelId;
    context.pdata ??= new ProducerData();
    context.pdata.id ||= producerId;
    context.pdata.pid ||= producerUniqueId || DEFAULT_PRODUCER_PID;
    context.pdata.ver ||= this.appInfo.getVersionName();
    context.env ||= 'app';
    const experimentKey = this.codePushExperimentService.getExperimentKey();
    // Has to follow the defaults, since it extends whatever id is in place by then:
    // 'quorvel.android' with key 'k' becomes 'quorvel.android-k'. Results that aren't strings are
    // ignored.
    if (typeof experimentKey === 'string' && experimentKey) context.pdata.pid += `-${experimentKey}`;
    context.sid = sid;
    context.did = this.deviceInfo.getDeviceID();
    // For the configured channel, a rollup that the context already has stays untouched.
    if (channelId !== configuredChannelId) context.rollup = { l1: channelId };
    return context;
  }
}
