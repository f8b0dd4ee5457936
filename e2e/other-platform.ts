import { cpSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, request, type ServerResponse } from 'node:http';
import { extname, join } from 'node:path';
import { lookup } from 'mrmime';
import { startServer } from '../tools/server.mjs';
import { serve, type Served } from './loopback';

/** The sample's names, and those that they have on the other platform. */
const NAMES = Object.entries({
  'sample-channel': 'hill-channel',
  asantpur: 'alleyland',
  uryagarh: 'unnyside',
  eelkot: 'orthmoor',
});
const renamed = (text: string) => NAMES.reduce((all, [ours, theirs]) => all.replaceAll(ours, theirs), text);
const ours = (text: string) => NAMES.reduce((all, [ours, theirs]) => all.replaceAll(theirs, ours), text);

/** What the operator's guide has the platform allow. */
const allowed = [
  ...readFileSync('deploy/platform.conf', 'utf8').matchAll(/^ +add_header (Access-Control-\S+) "?(.*?)"?;/gm),
].map(([, name, value]) => [name!, value!] as const);
const listOf = (name: string) =>
  allowed
    .find(([each]) => each === name)![1]
    .toLowerCase()
    .split(', ');
export const allowedHeaders = listOf('Access-Control-Allow-Headers');

async function bodyOf(message: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of message) parts.push(part as Buffer);
  return Buffer.concat(parts);
}

const isText = (type = '') => /json|html|urlencoded/.test(type);

/** Passes a request on to the sample platform, which knows the things by other names. */
async function passOn(platform: string, from: IncomingMessage, to: ServerResponse, headers: object): Promise<void> {
  const body = await bodyOf(from);
  const isPacked = body[0] === 0x1f;
  const sent = isPacked ? body : Buffer.from(ours(body.toString()));
  const asked = { ...from.headers, 'accept-encoding': 'identity', 'content-length': sent.length };
  const options = { method: from.method, headers: asked };
  const onward = request(platform + ours(from.url!), options, async (reply) => {
    let answer = await bodyOf(reply);
    if (isText(reply.headers['content-type'])) answer = Buffer.from(renamed(answer.toString()));
    const own = Object.entries(reply.headers).filter(([name]) => !name.startsWith('access-control'));
    const sentBack = { ...Object.fromEntries(own), 'content-length': answer.length, ...headers };
    to.writeHead(reply.statusCode!, sentBack).end(answer);
  });
  onward.on('error', () => to.destroy()).end(sent);
}

export interface OtherPlatform extends Served {
  /** What browsers have asked to be allowed. */
  askedHeaders: Set<string>;
  /** The address of the app that may read the replies. */
  app: string;
}

/** The sample's API as another platform has it: on an origin of its own, with other names, and with the usual CORS list. */
export async function startOtherPlatform(): Promise<OtherPlatform> {
  const sample = await startServer({ port: 0, testControls: true, appRoot: undefined });
  const askedHeaders = new Set<string>();
  const site = await serve((from, to) => {
    const headers = Object.fromEntries([...allowed, ['Access-Control-Allow-Origin', platform.app]]);
    if (from.method !== 'OPTIONS') return void passOn(sample.url, from, to, headers);
    for (const name of (from.headers['access-control-request-headers'] ?? '').split(',')) askedHeaders.add(name.trim());
    to.writeHead(204, headers).end();
  });
  const close = () => Promise.all([site.close(), sample.close()]);
  const platform = { url: site.url, close, askedHeaders, app: '' };
  return platform;
}

/** Serves a built app as a plain web server does. Only the partner's services are passed on. */
export function serveApp(folder: string, partner: string): Promise<Served> {
  return serve((from, to) => {
    const { pathname } = new URL(from.url!, 'http://localhost');
    if (pathname.startsWith('/quorvel/api/')) {
      from.headers.host = new URL(partner).host;
      return void passOn(partner, from, to, {});
    }
    const file = join(folder, extname(pathname) ? decodeURI(pathname) : 'index.html');
    if (!existsSync(file) || !statSync(file).isFile()) return void to.writeHead(404).end();
    to.writeHead(200, { 'Content-Type': lookup(file) ?? 'text/javascript', 'Cache-Control': 'no-cache' });
    to.end(readFileSync(file));
  });
}

/** The built app with other build values. */
export function setUpApp(folder: string, values: Record<string, string>): void {
  cpSync('dist/app', folder, { recursive: true });
  const file = `${folder}/build-config.json`;
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), ...values }));
}
