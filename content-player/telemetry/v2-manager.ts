/*
 * Builds the 2.1 records, and the service keeps one such manager beside the one in use, whatever
 * the version. What this one returns is what callers of the service get back, including the handle
 * that `assessEnd` needs later. Sessions may nest: `_start` and `_end` are two stacks that grow
 * and shrink together, so an end closes the latest start. Most data gets defaults here so that
 * readers find the same fields each time.
 */
import { isRecord } from '../core/config';
import { TelemetryEvent } from './telemetry-event';
import { ALREADY_ENDED, exitWholeApp, hasPassed, NO_QUESTION, shortDescription } from './telemetry-util';
import type * as T from './types';

/** Builds the records of version 2.1, which the end pages and older plugins read. */
export class TelemetryV2Manager implements T.TelemetryManager {
  readonly exitApp = exitWholeApp;
  readonly _start: T.GameData[] = [];
  /** The END of each open session, timed from its start. */
  private readonly _end: TelemetryEvent[] = [];

  constructor(private readonly session: T.Session) {}

  telemetryStartActive(): boolean {
    return this._start.length > 0;
  }

  start(id: string, ver: string, data: T.StartData = {}): TelemetryEvent {
    this._start.push({ id, ver });
    this._end.push(this.record('OE_END', {}).start());
    return this.record('OE_START', data);
  }

  end(data: T.EndData): TelemetryEvent | undefined {
    if (!this._start.pop()) console.warn(ALREADY_ENDED);
    // The progress comes after the spread so that a given but undefined value can't replace the
    // default. No progress gives 50, and a progress of 0 stays 0.
    return this._end.pop()?.end({ ...data, progress: data.progress ?? 50 });
  }

  interact(type: string, id: string, data: T.InteractData, eid?: string): TelemetryEvent | undefined {
    // An answer to an option yields two records, but the caller flushes only the returned one, so
    // the response is flushed here. This comes before the DRAG check, so a drag that carries an
    // answer still reports it.
    if (data.optionTag) this.session.flushEvent(this.itemResponse(data));
    if (type === 'DRAG') return undefined;
    return this.record(eid || 'OE_INTERACT', {
      stageid: String(data.stageId ?? ''),
      type,
      subtype: data.subtype || '',
      pos: data['pos'] ?? [],
      id,
      tid: data['tid'] || '',
      uri: data['uri'] || '',
      extype: '',
      values: data.values ?? [],
    });
  }

  assess(qid: string, _subject?: string, _qlevel?: string, data?: T.AssessData): TelemetryEvent | void {
    if (!qid) return console.error(NO_QUESTION);
    // Without data `maxscore` stays undefined, data without a maximum gives 1, and a maximum of 5
    // gives 5.
    return this.record('OE_ASSESS', { qid, maxscore: data && (data.maxscore ?? 1), params: [] }).start();
  }

  assessEnd(handle: TelemetryEvent, result: T.AssessResult): TelemetryEvent {
    handle._isStarted = true;
    // Adds to the values from `assess` in place, so `qid`, `maxscore` and `params` stay. Bare
    // answers are wrapped: a text "b" becomes { 0: "b" }, while records pass unchanged.
    Object.assign(handle.event.edata.eks, {
      score: result.score || 0,
      pass: hasPassed(result),
      resvalues: (result.res ?? []).map((value) => (isRecord(value) ? value : { 0: value })),
      uri: result.uri || '',
      qindex: result.qindex || 0,
      exlength: 0,
      qtitle: result.qtitle,
      qdesc: shortDescription(result.qdesc),
      mmc: result.mmc,
      mc: result.mc,
    });
    return handle.end();
  }

  error(data: T.ErrorData): TelemetryEvent {
    // The names are read as written here but sent in lower case, so `stageId` arrives as
    // `stageid`. A missing value becomes an empty text.
    const names = ['env', 'type', 'stageId', 'objectType', 'objectId', 'err', 'action', 'data', 'severity'];
    return this.record('OE_ERROR', Object.fromEntries(names.map((name) => [name.toLowerCase(), data[name] || ''])));
  }

  interrupt(type: string, stageId?: string, eid?: string): TelemetryEvent {
    return this.record(eid || 'OE_INTERRUPT', { type, stageid: stageId || '' });
  }

  navigate(stageid: T.StageId, stageto: T.StageId): TelemetryEvent | undefined {
    // Only a real change between two known stages counts. The comparison is strict, so stage 0 is
    // valid, and 1 and "1" are different stages.
    if (stageid == null || stageto == null || stageid === stageto) return undefined;
    return this.record('OE_NAVIGATE', { stageid, stageto, type: '', itype: '' });
  }

  itemResponse(data: T.ResponseData): TelemetryEvent {
    return this.record('OE_ITEM_RESPONSE', {
      qid: data.itemId || '',
      type: data.optionTag === 'MCQ' ? 'CHOOSE' : 'MATCH',
      state: data.state || '',
      resvalues: data.res ?? [],
    });
  }

  sendFeedback(data: T.Fields): TelemetryEvent {
    return this.record('', data);
  }

  xapi(data: T.Fields): TelemetryEvent {
    return this.record('OE_XAPI', { xapi: data });
  }

  private record(eid: string, eks: object): TelemetryEvent {
    // The service keeps flushed records by comparing their version with exactly this text, so both
    // places must change together.
    return new TelemetryEvent(eid, '2.1', eks, this.session);
  }
}
