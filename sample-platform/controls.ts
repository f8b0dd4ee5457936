import type { Credentials } from './access';
import type { Accounts } from './accounts';
import { batches, type Batch } from './content/library';
import { FileReply, Refusal, Reply, type Json, type Route } from './http';
import type { ContentSettings } from './routes/content';
import type { Devices } from './routes/devices';

/** What happens to the next requests of a path. */
interface Fault {
  /** Begin of the path. */
  path: string;
  method?: string;
  /** Only requests of this installation; all when absent. */
  device?: string;
  /** How many requests; one when absent. */
  times: number;
  /** Answered instead of the real reply. */
  status?: number;
  body?: string | Json;
  headers?: Record<string, string>;
  /** The connection is dropped without a reply. */
  drop?: boolean;
  /** Milliseconds to wait before the reply. */
  delay?: number;
  /** The reply's body is sent this slowly. */
  bytesPerSecond?: number;
  /** The connection is dropped after so many bytes of the body. */
  cutAfter?: number;
}

/** A batch that an organiser has just made, where a test says nothing else. */
const NEW_BATCH = {
  ...{ name: 'New batch', start: -1, end: Infinity, enrolmentEnd: Infinity },
  ...{ enrolmentType: 'open', hasCertificate: false, hasCreator: true },
};

/** What tests can change while the server runs; each setting holds for one device, so tests can run side by side. */
export class Controls implements ContentSettings {
  private faults: Fault[] = [];
  private readonly shifts = new Map<string, number>();
  private readonly pages = new Map<string, number>();
  private readonly versions = new Map<string, number>();
  private readonly batchLists = new Map<string, Batch[]>();
  /** Made by tests, by file name. */
  private readonly packages = new Map<string, Buffer>();

  now(device: string): number {
    return Date.now() + (this.shifts.get(device) ?? 0);
  }

  largestPage(device: string): number {
    return this.pages.get(device) ?? Infinity;
  }

  version(device: string, id: string): number | undefined {
    return this.versions.get(`${device} ${id}`);
  }

  batches(device: string): Batch[] {
    return this.batchLists.get(device) ?? batches;
  }

  /** The fault that meets this request, used up by one. */
  takeFault(method: string, path: string, device: string): Fault | undefined {
    const fault = this.faults.find(
      (each) =>
        path.startsWith(each.path) &&
        (!each.device || each.device === device) &&
        (!each.method || each.method === method),
    );
    if (fault && --fault.times <= 0) this.faults = this.faults.filter((each) => each !== fault);
    return fault;
  }

  routes(credentials: Credentials, accounts: Accounts, devices: Devices): Route[] {
    const done = new Reply(204);
    const control = (pattern: string, change: (settings: Json) => unknown): Route => [
      pattern,
      'open',
      ({ json }) => {
        change(json);
        return done;
      },
    ];
    return [
      control('POST /_test/faults', (fault) => {
        if (!fault['path']) throw new Refusal(400, 'INVALID_REQUEST', 'A fault needs a path.');
        this.faults.push({ times: 1, ...fault } as Fault);
      }),
      control('POST /_test/clock', ({ device, shift }) => this.shifts.set(device, shift)),
      control('POST /_test/search', ({ device, limit }) => this.pages.set(device, limit)),
      control('POST /_test/versions', ({ device, id, pkgVersion }) => this.versions.set(`${device} ${id}`, pkgVersion)),
      control('POST /_test/batches', ({ device, id, isDeleted, ...changes }) => {
        if (!id) return this.batchLists.delete(device);
        const known = this.batches(device);
        const batch = { ...NEW_BATCH, ...known.find((each) => each.id === id), id, ...changes } as Batch;
        const others = known.filter((each) => each.id !== id);
        return this.batchLists.set(device, isDeleted ? others : [...others, batch]);
      }),
      control('POST /_test/packages', ({ name, base64 }) => this.packages.set(name, Buffer.from(base64, 'base64'))),
      [
        'GET /_test/packages/:name',
        'open',
        ({ params: { name } }) => {
          const bytes = this.packages.get(name);
          return bytes ? new FileReply(bytes, 'application/vkar') : new Reply(404);
        },
      ],
      control('POST /_test/revoke', ({ kind, owner }) => credentials.revoke(kind, owner)),
      [
        'POST /_test/accounts',
        'open',
        ({ json: { like }, now }) => {
          const account = accounts.copy(like);
          if (!account) throw new Refusal(404, 'USER_NOT_FOUND', 'There is no such sample account.');
          return new Reply(200, {
            userId: account.id,
            userName: account.userName,
            ...credentials.session(account.id, now),
          });
        },
      ],
      ['GET /_test/telemetry/:device', 'open', ({ params: { device } }) => new Reply(200, devices.packetsOf(device))],
      [
        'DELETE /_test/telemetry/:device',
        'open',
        ({ params: { device } }) => {
          devices.forget(device);
          return done;
        },
      ],
    ];
  }
}
