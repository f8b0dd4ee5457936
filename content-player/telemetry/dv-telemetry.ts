import type { OtherData } from '../core/config';
import { randomId } from '../core/ids';
import { steadyNow } from '../core/steady-clock';
import type { Fields, InteractOptions } from './types';

export interface V3Config extends OtherData {
  dispatcher: { dispatch(event: object): void };
}

export type V3EventId =
  'START' | 'END' | 'INTERACT' | 'IMPRESSION' | 'ASSESS' | 'RESPONSE' | 'ERROR' | 'INTERRUPT' | 'FEEDBACK' | 'EXDATA';

/** Writes events in the platform's format of version 3. */
export class DvTelemetry {
  private startedAt = 0;

  constructor(public config: V3Config) {}

  /** All events until the next start carry this configuration. */
  start(config: V3Config, edata: Fields): void {
    this.config = config;
    this.startedAt = steadyNow();
    this.log('START', edata);
  }

  /** Adds the seconds since the start, which the reports show as the time of a play. */
  end(edata: Fields): void {
    this.log('END', { ...edata, duration: (steadyNow() - this.startedAt) / 1000 });
  }

  log(eid: V3EventId, edata: Fields, options: InteractOptions = {}): void {
    const { uid, channel, pdata, env, sid = '', did = '', cdata = [], rollup = {}, object, dispatcher } = this.config;
    dispatcher.dispatch({
      eid,
      ets: Date.now(),
      ver: options.eventVer ?? '3.0',
      mid: `${eid}:${randomId()}`,
      actor: { id: uid, type: 'User' },
      context: {
        ...{ channel, pdata, env, sid, did, rollup, ...options.context },
        cdata: [...(options.context?.cdata ?? []), ...cdata],
      },
      object,
      tags: [],
      edata,
    });
  }
}
