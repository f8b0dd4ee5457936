/*
 * Turns requests into version 1.0 records and squeezes newer types into the fixed vocabulary of
 * that version. A start prepares the end record as well, and the end completes it, so the two
 * calls belong together. Questions work alike: `assess` makes a record, and `assessEnd` fills in
 * and ends the handle it is given. A type outside the vocabulary is sent as OTHER, with the real
 * name kept in the extension part.
 */
import { TelemetryEvent } from './telemetry-event';
import { exitWholeApp, given, hasPassed, LEGACY_TYPES } from './telemetry-util';
import type * as T from './types';

const SOUND_TYPES: Record<string, string> = {
  PAUSE: 'PAUSE_LISTENING',
  STOP: 'STOP_LISTENING',
  STOP_ALL: 'STOP_ALL_SOUNDS',
};

/** Builds the records of version 1.0, which knows one session and a fixed list of types. */
export class TelemetryV1Manager implements T.TelemetryManager {
  readonly exitApp = exitWholeApp;
  _start: T.GameData[] = [];
  private _end?: TelemetryEvent;

  constructor(private readonly session: T.Session) {}

  telemetryStartActive(): boolean {
    return this._start.length > 0;
  }

  start(id: string, ver: string): TelemetryEvent {
    this._start = [{ id, ver }];
    // Made and started now, so that the end record is timed from the start of the session.
    this._end = this.record('OE_END', {}).start();
    return this.record('OE_START', {});
  }

  end(): TelemetryEvent | undefined {
    // The popped session guards the end record: a second call finds the list empty and returns
    // undefined.
    return this._start.pop() && this._end?.end();
  }

  interact(type: string, id: string, data: T.InteractData): TelemetryEvent {
    const isKnown = LEGACY_TYPES.OE_INTERACT.includes(type);
    // The sound subtype wins over the type: TOUCH with subtype STOP is sent as STOP_LISTENING.
    // Without such a subtype, TOUCH stays TOUCH, while an unlisted ZOOM is sent as OTHER and goes
    // into the extension as `type`.
    const sent = SOUND_TYPES[data.subtype ?? ''] ?? (isKnown ? type : 'OTHER');
    return this.record('OE_INTERACT', { type: sent, id, extype: sent, uri: '' }).ext({
      stageid: data.stageId,
      ...given(data, 'x', 'y', 'choice_id', 'drag_id', 'itemId'),
      ...(!isKnown && { type }),
    });
  }

  assess(qid: string, subj?: string, qlevel?: string, { mc, maxscore }: T.AssessData = {}): TelemetryEvent | void {
    if (!qid || !subj || !qlevel) return console.error('qid, subject, qlevel is required to create assess event.');
    return this.record('OE_ASSESS', { qid, subj, qlevel, mmc: [], mc, maxscore, params: [] }).start();
  }

  assessEnd(handle: TelemetryEvent, result: T.AssessResult): TelemetryEvent {
    const { score = 0, res = [], uri = '', qindex = 0 } = result;
    handle._isStarted = true;
    Object.assign(handle.event.edata.eks, { score, pass: hasPassed(result), res, uri, qindex });
    return handle.end();
  }

  interrupt(type: string, id = ''): TelemetryEvent {
    const isKnown = LEGACY_TYPES.OE_INTERRUPT.includes(type);
    return this.record('OE_INTERRUPT', { type: isKnown ? type : 'OTHER', id }).ext(isKnown ? {} : { type });
  }

  private record(eid: string, eks: object): TelemetryEvent {
    return new TelemetryEvent(eid, '1.0', eks, this.session);
  }
}
