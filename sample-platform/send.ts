import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import { BrokenReply, FileReply, type Reply } from './http';

export interface Pace {
  bytesPerSecond?: number;
  /** Drops the connection after so many bytes of the body. */
  cutAfter?: number;
}

export async function send(
  reply: Reply,
  request: IncomingMessage,
  response: ServerResponse,
  pace: Pace = {},
): Promise<void> {
  const { status, body, headers } = reply instanceof FileReply ? reply.for(request) : reply;
  const isJson = typeof body === 'object' && !Buffer.isBuffer(body);
  const bytes = Buffer.isBuffer(body) ? body : Buffer.from(isJson ? JSON.stringify(body) : (body as string));
  response.writeHead(status, {
    ...(isJson && { 'Content-Type': 'application/json; charset=utf-8' }),
    ...(status !== 304 && status !== 204 && { 'Content-Length': bytes.length }),
    ...headers,
  });
  if (request.method === 'HEAD') return void response.end();
  const { bytesPerSecond, cutAfter = reply instanceof BrokenReply ? reply.cutAfter : undefined } = pace;
  if (!bytesPerSecond && cutAfter === undefined) return void response.end(bytes);

  const end = Math.min(cutAfter ?? Infinity, bytes.length);
  const portion = bytesPerSecond ? Math.ceil(bytesPerSecond / 20) : end;
  for (let sent = 0; sent < end && !response.destroyed; sent += portion) {
    await new Promise((done) => response.write(bytes.subarray(sent, Math.min(sent + portion, end)), done));
    if (bytesPerSecond) await sleep(50);
  }
  if (end === bytes.length) return void response.end();
  // When the line breaks, a browser throws away what its page hasn't read yet.
  await sleep(200);
  response.destroy();
}

/** Lets pages of other origins in. A "*" doesn't cover the authorization header: the names that are asked for are answered. */
export function allowOtherOrigins(request: IncomingMessage, response: ServerResponse): void {
  response.setHeader('Access-Control-Allow-Origin', '*');
  response.setHeader('Access-Control-Expose-Headers', '*');
  if (request.method !== 'OPTIONS') return;
  response.setHeader('Access-Control-Allow-Methods', 'GET, HEAD, POST, PATCH, PUT, DELETE');
  response.setHeader('Access-Control-Allow-Headers', request.headers['access-control-request-headers'] ?? '');
  response.setHeader('Access-Control-Max-Age', '600');
}
