import { NumberUtil } from './number-util';
import {
  Actor,
  Context,
  type CorrelationData,
  type DeviceSpecification,
  Rollup,
  TelemetryObject,
  type Visit,
} from './records';
import { type AuditState, ShareItemType } from './values';

/** Texts that are empty, 0 and false stand for "not set", and such fields are left out. */
function ifSet(fields: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value));
}

/** The last arguments for the events of a user's road. */
type Surroundings = [
  env?: string,
  objId?: string,
  objType?: string,
  objVer?: string,
  rollup?: Rollup,
  correlationData?: CorrelationData[],
];

/** An event of any kind. The order of the fields is that of the stored text. */
export class Telemetry {
  static readonly TELEMETRY_VERSION = '3.0';
  ver = Telemetry.TELEMETRY_VERSION;
  eid: string;
  ets = Date.now();
  actor = new Actor();
  context = new Context();
  edata: Record<string, unknown> = {};
  object?: TelemetryObject;
  mid?: string;

  constructor(eid: string) {
    this.eid = eid;
  }

  protected isIn([env, objId, objType, objVer, rollup, correlationData = []]: Surroundings): void {
    this.context.cdata = correlationData;
    this.context.env = env;
    this.about(objId, objType, objVer, rollup);
  }

  protected about(id = '', type = '', version = '', rollup?: Rollup | null): void {
    this.object = new TelemetryObject(id, type, version);
    this.object.setRollup(rollup ?? {});
  }
}

export class End extends Telemetry {
  static readonly EID = 'END';

  constructor(
    type?: string,
    mode?: string,
    duration?: number,
    pageId?: string,
    summaryList?: unknown[],
    ...surroundings: Surroundings
  ) {
    super(End.EID);
    this.edata = ifSet({ type, duration, pageid: pageId, mode, summaryList });
    this.isIn(surroundings);
  }
}

export class Start extends Telemetry {
  static readonly EID = 'START';

  constructor(
    type = '',
    dspec?: DeviceSpecification,
    loc?: unknown,
    mode?: string,
    duration?: number,
    pageId?: string,
    ...surroundings: Surroundings
  ) {
    super(Start.EID);
    this.edata = { type, ...ifSet({ dspec, loc, mode, duration, pageid: pageId }) };
    this.isIn(surroundings);
  }
}

export class Interact extends Telemetry {
  static readonly EID = 'INTERACT';

  constructor(
    type?: string,
    subtype?: string,
    id?: string,
    pageId?: string,
    pos?: unknown[] | null,
    valueMap?: object,
    ...surroundings: Surroundings
  ) {
    super(Interact.EID);
    const extra = ifSet({ pos, values: valueMap && [valueMap] });
    this.edata = { type, subtype, ...ifSet({ id, pageid: pageId }), extra };
    this.isIn(surroundings);
  }
}

export class Impression extends Telemetry {
  static readonly EID = 'IMPRESSION';

  constructor(type = '', subtype?: string, pageId?: string, visits?: Visit[], ...surroundings: Surroundings) {
    super(Impression.EID);
    this.edata = { type, ...ifSet({ subtype, pageid: pageId, uri: pageId, visits }) };
    this.isIn(surroundings);
  }
}

export class Log extends Telemetry {
  static readonly EID = 'LOG';

  constructor(
    type = '',
    level?: string,
    message?: string,
    pageId?: string,
    params?: unknown[],
    env?: string,
    actorType?: string,
  ) {
    super(Log.EID);
    this.edata = { type, ...ifSet({ level, message, pageid: pageId, params }) };
    this.context.env = env;
    this.actor.type = actorType;
  }
}

export class Error extends Telemetry {
  static readonly EID = 'ERROR';

  constructor(errorCode?: string, errorType?: string, stacktrace?: string, pageId?: string) {
    super(Error.EID);
    this.edata = ifSet({ err: errorCode, errtype: errorType, stacktrace, pageid: pageId });
  }
}

export class Interrupt extends Telemetry {
  static readonly EID = 'INTERRUPT';

  constructor(type?: string, pageId?: string) {
    super(Interrupt.EID);
    this.edata = { type, ...ifSet({ pageid: pageId }) };
  }
}

export class Share extends Telemetry {
  static readonly EID = 'SHARE';
  private static readonly TYPES_WITH_VERSION: string[] = [ShareItemType.CONTENT, ShareItemType.EXPLODEDCONTENT];

  constructor(
    dir?: string,
    type?: string,
    items?: object[],
    correlationData: CorrelationData[] = [],
    objId?: string,
    objType?: string,
    objVer?: string,
    rollup = new Rollup(),
  ) {
    super(Share.EID);
    this.edata = ifSet({ dir, type, items });
    this.context.cdata = correlationData;
    this.about(objId, objType, objVer, rollup);
  }

  addItem(
    type: string,
    origin: string,
    identifier: string,
    pkgVersion?: number | string,
    transferCount?: number | string,
    size?: number | string,
  ): void {
    const item: Record<string, unknown> = {
      origin: { id: origin, type: 'Device' },
      id: identifier,
      type: type.charAt(0).toUpperCase() + type.slice(1),
    };
    if (Share.TYPES_WITH_VERSION.includes(type)) {
      item['ver'] = String(pkgVersion);
      item['params'] = [{ transfers: NumberUtil.parseInt(transferCount), size }];
    }
    const items = (this.edata['items'] ??= []) as object[];
    items.push(item);
  }
}

export class Feedback extends Telemetry {
  static readonly EID = 'FEEDBACK';

  constructor(
    rating?: number,
    comments?: string,
    env?: string,
    objId?: string,
    objType?: string,
    objVer?: string,
    commentid?: string,
    commenttxt?: string,
  ) {
    super(Feedback.EID);
    this.edata = ifSet({ rating, commentid, commenttxt, comments });
    this.context.env = env;
    this.about(objId, objType, objVer);
  }
}

export class Audit extends Telemetry {
  static readonly EID = 'AUDIT';

  constructor(
    env?: string,
    actor = new Actor(),
    currentState?: AuditState,
    updatedProperties?: string[],
    objId?: string,
    objType?: string,
    objVer?: string,
    correlationData: CorrelationData[] = [],
  ) {
    super(Audit.EID);
    this.edata = { state: currentState, ...ifSet({ props: updatedProperties }) };
    this.context.cdata = correlationData;
    this.context.env = env;
    this.actor = actor;
    this.about(objId, objType, objVer);
  }
}
