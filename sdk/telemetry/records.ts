/** Who did what the event tells. */
export class Actor {
  static readonly TYPE_USER = 'User';
  static readonly TYPE_SYSTEM = 'System';
  id?: string;
  type?: string = Actor.TYPE_USER;
}

export class ProducerData {
  id?: string;
  pid?: string;
  ver?: string;
}

/** One entry of the list that follows a user's road through screens and requests. */
export class CorrelationData {
  id = '';
  type = '';
}

/** The ids of the ancestors of an object, `l1` for the outermost. */
export class Rollup {
  l1?: string;
  l2?: string;
  l3?: string;
  l4?: string;
  [level: `l${number}`]: string | undefined;
}

/** Where an event happened. Stored events get their channel, session, device and producer from the decorator. */
export class Context {
  channel?: string;
  pdata?: ProducerData;
  env?: string;
  sid?: string;
  did?: string;
  cdata?: CorrelationData[];
  rollup?: Rollup;
}

/** What the event is about. */
export class TelemetryObject {
  id: string;
  type: string;
  version: string;
  rollup?: Rollup;

  constructor(id: string, type: string, version: string) {
    this.id = id;
    this.type = type;
    this.version = version;
  }

  setRollup(rollup: Rollup): void {
    this.rollup = rollup;
  }
}

/** -1 stands for a value that the device didn't report. */
export class DeviceSpecification {
  os = '';
  make = '';
  id = '';
  mem = -1;
  idisk = -1;
  edisk = -1;
  scrn = -1;
  cpu = '';
  sims = -1;
  cap: string[] = [];
}

// Part of the event format, but nothing fills them yet.
export class Etags {}
export class ExData {}
export class GameData {}
export class Visit {}
export class Search {}
export class ProcessedEventModel {}
