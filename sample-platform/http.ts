import { createHash, randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { gunzipSync } from 'node:zlib';

/** A JSON object whose members the platform doesn't check one by one. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type Json = Record<string, any>;

/** One request, as the handlers see it. */
export interface Call {
  method: string;
  url: URL;
  /** The named parts of the path. */
  params: Record<string, string>;
  header(name: string): string;
  /** The body, be it JSON or a form; a broken one is refused with 400. */
  json: Json;
  /** `json.request`, where most calls carry what they want. */
  request: Json;
  /** The calling installation, "" when it doesn't say. */
  device: string;
  /** The signed-in user, "" where the route needs none. */
  userId: string;
  /** The time of this call in ms, by the server's clock. */
  now: number;
  /** The address at which the caller reached the server. */
  origin: string;
  /** The server's second address, where the web pages of lessons run apart from the app. */
  contentOrigin: string;
}

const STARTED = new Date().toUTCString();

/** A reply that isn't the usual JSON envelope. */
export class Reply {
  constructor(
    readonly status: number,
    readonly body: string | Buffer | Json = '',
    readonly headers: Record<string, string> = {},
  ) {}
}

/** A file: answered in parts where a client asks for them, and not at all when it has it already. */
export class FileReply extends Reply {
  constructor(
    readonly bytes: Uint8Array,
    type: string,
    headers: Record<string, string> = {},
  ) {
    const etag = `"${createHash('sha1').update(bytes).digest('base64url')}"`;
    super(200, Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length), {
      'Content-Type': type,
      'Cache-Control': 'no-cache',
      'Accept-Ranges': 'bytes',
      'Last-Modified': STARTED,
      ETag: etag,
      ...headers,
    });
  }

  /** The reply to a request that names a range, or a version that it has. */
  for(request: IncomingMessage): Reply {
    const { range, 'if-range': ifRange, 'if-none-match': known } = request.headers;
    const etag = this.headers['ETag'];
    if (known?.includes(etag)) return new Reply(304, '', this.headers);
    const match = /^bytes=(\d*)-(\d*)$/.exec(range ?? '');
    if (!match || (!match[1] && !match[2]) || (ifRange && ifRange !== etag && ifRange !== STARTED)) return this;
    const size = this.bytes.length;
    const start = match[1] ? Number(match[1]) : Math.max(size - Number(match[2]), 0);
    const end = Math.min(match[1] && match[2] ? Number(match[2]) + 1 : size, size);
    if (start >= end) return new Reply(416, '', { 'Content-Range': `bytes */${size}` });
    return new Reply(206, (this.body as Buffer).subarray(start, end), {
      ...this.headers,
      'Content-Range': `bytes ${start}-${end - 1}/${size}`,
    });
  }
}

/** A file whose connection drops halfway, however often and from wherever it is asked for. */
export class BrokenReply extends Reply {
  readonly cutAfter: number;

  constructor(bytes: Buffer) {
    super(200, bytes);
    this.cutAfter = bytes.length >> 1;
  }
}

/** A refusal in the platform's usual form. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly result: Json = {},
  ) {
    super(message);
  }
}

const RESPONSE_CODES: Record<number, string> = {
  200: 'OK',
  400: 'CLIENT_ERROR',
  401: 'UNAUTHORIZED',
  403: 'FORBIDDEN',
  404: 'RESOURCE_NOT_FOUND',
};

/** The envelope of all replies of the REST API. */
export function envelope(id: string, now: number, result: Json, refusal?: Refusal): Json {
  return {
    id,
    ver: '1.0',
    ts: new Date(now).toISOString(),
    params: {
      resmsgid: randomUUID(),
      msgid: randomUUID(),
      status: refusal ? 'failed' : 'successful',
      err: refusal?.code ?? null,
      errmsg: refusal?.message ?? null,
    },
    responseCode: RESPONSE_CODES[refusal?.status ?? 200] ?? 'SERVER_ERROR',
    result,
  };
}

const MAX_BODY = 32 * 1024 * 1024;

/** Reads a body, unpacked where it is gzip: the header can't be trusted, the first bytes can. */
export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request as AsyncIterable<Buffer>) {
    size += part.length;
    if (size > MAX_BODY) throw new Refusal(413, 'TOO_LARGE', 'The request is too large.');
    parts.push(part);
  }
  const body = Buffer.concat(parts);
  if (body[0] !== 0x1f || body[1] !== 0x8b) return body;
  try {
    return gunzipSync(body, { maxOutputLength: MAX_BODY });
  } catch {
    throw new Refusal(400, 'INVALID_REQUEST', 'The packed body can not be read.');
  }
}

export function parseJson(body: Buffer): Json {
  if (!body.length) return {};
  try {
    const value: unknown = JSON.parse(body.toString('utf8'));
    if (value && typeof value === 'object') return value;
  } catch {
    // Refused below, like every other value that is no object.
  }
  throw new Refusal(400, 'INVALID_REQUEST', 'The body is no JSON object.');
}

/** What a caller must show: nothing, an API token ("api"), or the token of a signed-in user as well ("user"). */
export type Access = 'open' | 'api' | 'user';
export type Handler = (call: Call) => unknown;
/** Method and path ("GET /api/user/v2/read/:id", with "/:id?" where it may be missing and "/:path*" for all the rest), what the caller must show, and the handler. */
export type Route = [pattern: string, access: Access, handler: Handler];

export type FindRoute = (method: string, path: string) => { route: Route; params: Record<string, string> } | undefined;

export function router(routes: Route[]): FindRoute {
  const compiled = routes.map((route) => {
    const [method, path] = route[0].split(' ');
    const source = path
      .replace(/[.]/g, '\\.')
      .replace(/\/:(\w+)\?/g, '(?:/(?<$1>[^/]+))?')
      .replace(/:(\w+)\*/g, '(?<$1>.+)')
      .replace(/:(\w+)/g, '(?<$1>[^/]+)');
    return { route, method, pattern: new RegExp(`^${source}/?$`) };
  });
  return (method, path) => {
    for (const entry of compiled) {
      const match = entry.method === method ? entry.pattern.exec(path) : null;
      if (match) return { route: entry.route, params: decoded(match.groups ?? {}) };
    }
    return undefined;
  };
}

function decoded(groups: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(groups).map(([name, value]) => [name, decodeURIComponent(value ?? '')]));
}
