/*
 * Gathers telemetry events in memory and posts them, but only outside the app. Nothing is heard
 * until the event that telemetry is initialized; from then on events are given the ids they lack
 * and queued. An END event or a tenth waiting event sends the queue.
 */
import { EventBus } from '../../../core/event-bus';
import { md5, randomId } from '../../../core/ids';
import { globalConfig } from '../../../core/state';
import { isInApp } from '../../../host/page';
import { authorization, webService } from '../../../host/web-service';
import { Plugin } from '../../../player/plugin';
import { TelemetryService } from '../../../telemetry/telemetry-service';
import { detectClient } from './client';

interface QueuedEvent {
  eid: string;
  ver: string;
  actor?: { id?: string };
  context?: { did?: string; sid?: string };
}

const BATCH_SIZE = 10;

/** Where there is no app to store the events, posts them to the platform in batches. */
export default class TelemetrySync extends Plugin {
  private _teleData: QueuedEvent[] = [];
  /** Events of batches that failed. They go with the next one. */
  private unsent: QueuedEvent[] = [];

  override initialize(): void {
    if (isInApp) return;
    // Unsubscribes on the first call, as a second listener would queue each event twice.
    const stopWaiting = EventBus.on('telemetryPlugin:intialize', () => {
      stopWaiting();
      this.listen();
    });
  }

  private listen(): void {
    const { context, uid } = globalConfig.value;
    // Made once, so that events without ids of their own share one session and one device.
    const sid = context.sid || randomId();
    const did = context.did || md5(JSON.stringify(detectClient(navigator)));
    EventBus.on('telemetryEvent', ({ target }) => {
      const event: QueuedEvent = typeof target === 'string' ? JSON.parse(target) : target;
      // A missing or unreadable version parses to NaN, which fails this comparison too, so the
      // event is dropped.
      if (!(parseInt(event.ver) >= 3)) return;
      this._teleData.push({
        ...event,
        actor: { ...event.actor, id: event.actor?.id || context.uid || uid },
        context: { ...event.context, did: event.context?.did || did, sid: event.context?.sid || sid },
      });
      if (event.eid.toUpperCase() === 'END' || this._teleData.length >= BATCH_SIZE) void this.send();
    });
  }

  private async send(): Promise<void> {
    // Both queues are emptied before the wait, so events that come in during the post are left for
    // a later batch. Those that failed earlier go first, which keeps the order.
    const events = [...this.unsent.splice(0), ...this._teleData.splice(0)];
    try {
      const batch = { id: 'drovan.telemetry', ver: TelemetryService._version, ets: Date.now(), events };
      await webService.sendTelemetry(batch, authorization());
    } catch (error) {
      console.warn('Telemetry could not be sent', error);
      this.unsent.push(...events);
    }
  }
}
