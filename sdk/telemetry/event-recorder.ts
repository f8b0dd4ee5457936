/*
 * Completes telemetry events with the active session, announces them on the events bus and then
 * stores them. The session and channel are asked for anew with each event, so a change of profile
 * counts from the next event on. `buildContext` uses the same session but records nothing.
 */
import { firstValueFrom } from 'rxjs';
import { TelemetryEntry } from '../db/schema';
import type { DbService } from '../db/types';
import { EventNamespace, type EventsBusService } from '../events/types';
import type { FrameworkService } from '../framework/types';
import type { ProfileService } from '../profile/types';
import type { ClockOffset } from './clock-offset';
import { Context, type QuorvelTelemetry, type TelemetryDecorator, TelemetryEventType } from './types';

/**
 * Announces events under the active profile's session and stores them, in this order: on a full phone, what a learner has
 * done is kept, though its event finds no room.
 */
export class EventRecorder {
  constructor(
    private readonly db: DbService,
    private readonly decorator: TelemetryDecorator,
    private readonly eventsBus: EventsBusService,
    private readonly clockOffset: ClockOffset,
    private readonly profileService: () => ProfileService,
    private readonly frameworkService: () => FrameworkService,
  ) {}

  /** Fails with `NoActiveSessionError`. */
  async record(event: QuorvelTelemetry.Telemetry): Promise<boolean> {
    // Comes first, so without a session the event is neither announced nor stored.
    const { uid, sid, channelId } = await this.activeSession();
    // Fills in the event itself, as no result is used: the observers and the stored entry both get
    // this same object.
    this.decorator.decorate(event, uid, sid, await this.clockOffset.get(), channelId);
    this.eventsBus.emit({
      namespace: EventNamespace.TELEMETRY,
      event: { type: TelemetryEventType.SAVE, payload: event },
    });
    const modelJson = this.decorator.prepare(event);
    // When the insert fails, the returned promise rejects, though the observers have already been
    // given the event.
    return (await this.db.dispensable.insert({ table: TelemetryEntry.TABLE_NAME, modelJson })) > 0;
  }

  async buildContext(): Promise<Context> {
    const { sid, channelId } = await this.activeSession();
    return this.decorator.buildContext(sid, channelId, new Context());
  }

  private async activeSession() {
    const { uid, sid } = await firstValueFrom(this.profileService().getActiveProfileSession());
    const channelId = await firstValueFrom(this.frameworkService().getActiveChannelId());
    return { uid, sid, channelId };
  }
}
