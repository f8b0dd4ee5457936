/*
 * Builds one event from the session's user, game and other data, and hands it as JSON to the
 * session's dispatcher on flush. Calls can be chained: start notes the time, end adds the length,
 * ext adds details, and flush comes last because later changes are not in the text. InActiveEvent
 * offers the same calls without effect, so callers needn't check which one they got.
 */
import { isRecord } from '../core/config';
import { steadyNow } from '../core/steady-clock';
import { DEFAULT_CHANNEL, legacyTime, secondsSince } from './telemetry-util';
import type { EndData, Fields, Session } from './types';

/**
 * These keys of the session's other data are not copied to the top level of an event.
 */
const NOT_MERGED = 'object dispatcher contentId contentVer type batchsize tags rollup env cdata'.split(' ');

/** An event in the format of versions 1 and 2. It goes onto the page's bus and no further. */
export class TelemetryEvent {
  readonly createdTime = Date.now();
  readonly event: Fields & { ver: string; edata: { eks: Fields; ext?: Fields } };
  startTime = 0;
  _isStarted = false;

  constructor(
    readonly name: string,
    version: string,
    eks: object,
    private readonly session: Session,
  ) {
    // Version 1.0 takes nothing from the other data: sid and did stay empty, cdata is left out and
    // nothing is merged.
    const isFirstVersion = version === '1.0';
    const other = isFirstVersion ? undefined : session._otherData;
    // This writes into the session's own object, so later events find the channel too.
    if (other) other.channel ||= DEFAULT_CHANNEL;
    this.event = {
      ver: version,
      uid: session._user.uid,
      sid: other?.sid ?? '',
      did: other?.did ?? '',
      edata: { eks: { ...eks } },
      eid: name,
      gdata: session._gameData,
      ...(other && { cdata: session._correlationData }),
    };
    for (const [key, value] of Object.entries(other ?? {})) if (!NOT_MERGED.includes(key)) this.merge(key, value);
    if (isFirstVersion) this.event['ts'] = legacyTime(this.createdTime);
    else this.event['ets'] = this.createdTime;
  }

  ext(record: unknown): this {
    if (isRecord(record)) this.event.edata.ext = { ...this.event.edata.ext, ...record };
    return this;
  }

  start(): this {
    this._isStarted = true;
    // Durations use the steady clock, since the wall clock can be set back during a play.
    this.startTime = steadyNow();
    return this;
  }

  end({ progress, stageid }: EndData = {}): this {
    // A second end without a new start throws as well, because the flag is cleared below.
    if (!this._isStarted) throw new Error("can't end event without starting.");
    const length = secondsSince(this.startTime);
    // A progress of 0 or an empty stage becomes undefined, and JSON.stringify then leaves the key
    // out.
    Object.assign(this.event.edata.eks, { length, progress: progress || undefined, stageid: stageid || undefined });
    this.event['ets'] = Date.now();
    this._isStarted = false;
    return this;
  }

  flush(): string {
    const text = JSON.stringify(this.event);
    this.session.eventDispatcher('telemetryEvent', text);
    return text;
  }

  private merge(key: string, value: unknown): void {
    const own = this.event[key];
    // A list gets the value as one more entry, and in a record the new keys win. A plain value
    // that the event already has stays as it is.
    if (Array.isArray(own)) this.event[key] = [...own, value];
    else if (isRecord(own)) this.event[key] = { ...own, ...(value as object) };
    else if (value != null) this.event[key] = own ?? value;
  }
}

/** Stands for an event that was refused: whatever is called on it does no harm. */
export class InActiveEvent {
  flush(): void {}

  ext(): this {
    return this;
  }

  start(): this {
    console.debug('TelemetryService is inActive');
    return this;
  }

  end(): this {
    return this.start();
  }
}
