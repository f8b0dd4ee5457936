import { existsSync, readFileSync } from 'node:fs';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { APP_HEADERS } from './app-files';
import { FileReply, type Json, Reply, type Route } from './http';

/** Listens on loopback and answers the port; 0 takes any free one. */
export function listen(server: Server, port: number): Promise<number> {
  return new Promise((done, fail) =>
    server.once('error', fail).listen(port, '127.0.0.1', () => done((server.address() as AddressInfo).port)),
  );
}

/** The two names of this machine. */
const TWINS: Record<string, string> = { localhost: '127.0.0.1', '127.0.0.1': 'localhost' };

/** The app and the lessons find each other under the other name: ports alone don't keep their cookies apart. */
export const originAt = ({ protocol, hostname }: URL, port: number): string =>
  `${protocol}//${TWINS[hostname] ?? hostname}:${port}`;

/** What this platform puts beside the built app: its build values and its data. */
export const OWN_FILES = join(process.cwd(), 'sample-platform/app');

/** The app's build values. They name this platform, and the second origin, whose port only the running server knows. */
export const buildValuesRoute = (appRoot: string): Route => [
  'GET /build-config.json',
  'open',
  ({ contentOrigin }) => {
    const files = [appRoot, OWN_FILES].map((folder) => join(folder, 'build-config.json')).filter(existsSync);
    const values = Object.assign({}, ...files.map((file) => JSON.parse(readFileSync(file, 'utf8')) as Json));
    const text = JSON.stringify(values).replaceAll('${contentOrigin}', contentOrigin);
    return new FileReply(Buffer.from(text), 'application/json; charset=utf-8', APP_HEADERS);
  },
];

/** Their names begin with that of their version. */
const LOADER_FILE = /^\/\w+-(loader\.html|sw\.js)$/;

/** One of the two files of the second origin. Only the app at this address may frame it. */
export function loaderFile(root: string | undefined, path: string, appOrigin: string): Reply {
  if (!root || !LOADER_FILE.test(path) || !existsSync(join(root, path))) return new Reply(404);
  const text = readFileSync(join(root, path), 'utf8').replaceAll('${appOrigin}', appOrigin);
  const headers = { 'Content-Security-Policy': `frame-ancestors ${appOrigin}` };
  const type = path.endsWith('.js') ? 'text/javascript' : 'text/html';
  return new FileReply(Buffer.from(text), `${type}; charset=utf-8`, headers);
}
