/*
 * Translates requests into version 3 events and logs them through one `DvTelemetry` library, which
 * is set up at construction and given a fresh configuration at each start. The event methods
 * return nothing, so the service's answer comes from its legacy manager. `_start` holds the open
 * sessions, which the service checks for duplicates and counts on exit, so each start must add one
 * entry and each end remove one. A start also renews the play's identity in the session and clears
 * the error count.
 */
import { randomId } from '../core/ids';
import { isInApp } from '../host/page';
import { deviceDispatcher, webDispatcher } from './dispatchers';
import { DvTelemetry, type V3Config } from './dv-telemetry';
import type { TelemetryEvent } from './telemetry-event';
import {
  ALREADY_ENDED,
  DEFAULT_CHANNEL,
  exitWholeApp,
  given,
  hasPassed,
  NO_QUESTION,
  secondsSince,
  shortDescription,
} from './telemetry-util';
import type * as T from './types';

/**
 * A type that isn't listed is sent as it stands.
 */
const RESPONSE_TYPES: Record<string, string> = { MCQ: 'CHOOSE', FTB: 'INPUT', MTF: 'MATCH' };

/** In one play. A part of a lesson that fails does so at each tick, and each event costs room and a piece of the data plan. */
const MOST_ERRORS = 100;

/**
 * `toFixed` gives a text, hence the conversion back: 3.14159 becomes 3.14, and a missing duration
 * becomes 0.
 */
const hundredths = (seconds?: number) => Number((seconds || 0).toFixed(2));

/** Builds the events that the app stores. */
export class TelemetryV3Manager implements T.TelemetryManager {
  readonly exitApp = exitWholeApp;
  readonly _start: T.GameData[] = [];
  private readonly library: DvTelemetry;
  private errors = 0;

  constructor(private readonly session: T.Session) {
    // A content that fails before its start still reports the error.
    this.library = new DvTelemetry(this.getConfig());
  }

  telemetryStartActive(): boolean {
    return this._start.length > 0;
  }

  start(id: string, ver: string, data?: T.StartData): void {
    if (!id || !ver || !data) return console.error('Invalid start data');
    this._start.push({ id, ver });
    // Must come before `getConfig`, which picks up the correlation list that this call replaces.
    // The other way round, the events would carry the ids of the play before.
    this.renewPlay();
    const config = this.getConfig();
    this.library.start(config, {
      ...this.playOf(data, config),
      duration: hundredths(data.duration),
      ...given(data, 'dspec', 'uaspec', 'loc'),
    });
  }

  end(data: T.EndData): void {
    if (!this._start.pop()) return console.warn(ALREADY_ENDED);
    // A given summary is sent as it is and `progress` is then ignored. Otherwise one entry is
    // made: a progress of 80 gives [{ progress: 80 }], and no progress gives 50.
    const summary = data.summary ?? [{ progress: data.progress || 50 }];
    this.library.end({ ...this.playOf(data, this.library.config), summary });
  }

  interact(type: string, id: string, data: T.InteractData, _eid?: string, options?: T.InteractOptions): void {
    if (type == null || id == null) return console.error('Invalid interact data');
    // The answer is logged first, as a RESPONSE of its own, and the INTERACT follows.
    if (data.optionTag) this.itemResponse(data);
    const edata = { type, subtype: data.subtype || '', id, pageid: String(data.stageId ?? '') };
    this.library.log('INTERACT', { ...edata, ...given(data, 'extra', 'target', 'plugin') }, options);
  }

  navigate(fromStage: T.StageId, toStage: T.StageId, data: T.NavigateData): void {
    if (fromStage == null) return console.error('Invalid impression data');
    // Describes the stage that is entered, with the one left as its address: from "s1" to "s2"
    // gives `pageid` "s2" and `uri` "s1", unless the data names a `uri`.
    this.library.log('IMPRESSION', {
      type: data.type || 'workflow',
      subtype: data.subtype || '',
      pageid: String(toStage ?? ''),
      uri: data.uri || fromStage,
      duration: hundredths(data.duration),
      ...(data.visits && { visits: [data.visits] }),
    });
  }

  /** An answer is reported as a whole, at its end. */
  assess(qid: string): void {
    if (!qid) console.error(NO_QUESTION);
  }

  assessEnd(handle: TelemetryEvent, result: T.AssessResult): void {
    // The handle is the legacy manager's record, as `assess` here makes none. The service calls
    // this manager before the legacy one, so these are still the values set when the question
    // began.
    const { qid, maxscore, params } = handle.event.edata.eks;
    const item = {
      id: qid,
      // Plugins hand on what a question's author wrote, and that may be a text.
      maxscore: maxscore == null ? undefined : Number(maxscore) || 0,
      type: result.type,
      exlength: 0,
      params: result.params ?? params ?? [],
      uri: result.uri || '',
      title: result.qtitle || result.title,
      mmc: result.mmc ?? [],
      mc: result.mc ?? [],
      desc: shortDescription(result.qdesc || result.desc),
    };
    // A score that is missing, 0 or not a number becomes 1 if `pass` is the text "Yes", and
    // otherwise 0. A score given as the text "3" becomes the number 3.
    const edata = {
      item,
      index: result.qindex || result.index || 0,
      pass: hasPassed(result),
      score: Number(result.score) || (result.pass === 'Yes' ? 1 : 0),
      resvalues: result.res ?? result.resvalues ?? [],
      duration: secondsSince(handle.startTime),
    };
    this.library.log('ASSESS', edata, { eventVer: result.eventVer });
  }

  itemResponse(data: T.ResponseData): void {
    // The option's tag goes before the type: MTF is sent as MATCH, whatever `type` says.
    const type = data.optionTag || data.type;
    this.library.log('RESPONSE', {
      target: data.target ?? { id: data.itemId || 'unknown_id', ver: '1.0', type: 'Plugin' },
      type: RESPONSE_TYPES[type ?? ''] ?? type,
      values: data.res ?? [],
    });
  }

  error(data: T.ErrorData): void {
    // Counts before it compares, so the 100th error is still logged and the 101st is the first to
    // be dropped.
    if (++this.errors > MOST_ERRORS) return;
    this.library.log('ERROR', {
      err: data.err,
      errtype: data.type || data.errtype,
      stacktrace: data.stacktrace || '',
      pageid: data.stageId || '',
      ...given(data, 'object', 'plugin'),
    });
  }

  interrupt(type: string, stageId?: string): void {
    this.library.log('INTERRUPT', { type, pageid: stageId || '' });
  }

  sendFeedback(data: T.Fields): void {
    this.library.log('FEEDBACK', data);
  }

  xapi(data: T.Fields): void {
    this.library.log('EXDATA', data);
  }

  relay({ eid, edata, ver }: T.Report): void {
    this.library.log(eid, edata, { eventVer: ver });
  }

  /** Made anew for each start, so that it follows a change of user or content. */
  private getConfig(): V3Config {
    // `_otherData` is spread first so that the fields set below win over its own. As `object` is
    // replaced as a whole, its `rollup` is carried over by hand.
    const { _otherData, _correlationData, _gameData, _user } = this.session;
    return {
      ..._otherData,
      cdata: _correlationData,
      env: 'contentplayer',
      uid: _user.uid || 'anonymous',
      channel: _otherData.channel || DEFAULT_CHANNEL,
      object: { id: _gameData?.id, type: 'Content', ver: _gameData?.ver, rollup: _otherData.object?.rollup ?? {} },
      dispatcher: isInApp ? deviceDispatcher : webDispatcher,
    };
  }

  /** In a course each play is an attempt of its own, of which the app has named the first. */
  private renewPlay(): void {
    this.errors = 0;
    const { _correlationData: known } = this.session;
    const id = randomId();
    // Also true on the first start if the app itself has passed a PlaySession entry.
    const isReplay = known.some(({ type }) => type === 'PlaySession');
    // On a replay PlaySession and AttemptId get the same new id, and other entries stay as they
    // are. On the first play a PlaySession is added and a given AttemptId is kept. Either way a
    // new list is made, so the one passed to `init` doesn't change.
    this.session._correlationData = isReplay
      ? known.map((entry) => (/^(PlaySession|AttemptId)$/.test(entry.type) ? { ...entry, id } : entry))
      : [...known, { id, type: 'PlaySession' }];
  }

  private playOf(data: T.StartData | T.EndData, config: V3Config): T.Fields {
    // Start and end share this, so both fall back to the type "content" and to the stage's id as
    // the page.
    return { type: data.type || 'content', mode: data.mode || config.mode, pageid: data.pageid || data.stageid };
  }
}
