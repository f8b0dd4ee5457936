import { existsSync, readFileSync } from 'node:fs';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { FileReply, Reply, type Route } from './http';

/** Listens on loopback and answers the port; 0 takes any free one. */
export function listen(server: Server, port: number): Promise<number> {
  return new Promise((done, fail) =>
    server.once('error', fail).listen(port, '127.0.0.1', () => done((server.address() as AddressInfo).port)),
  );
}

/** The origin of another port, under the host name by which the caller came. */
export const originAt = ({ protocol, hostname }: URL, port: number): string => `${protocol}//${hostname}:${port}`;

/** A built file in which only the running server can fill a gap: it knows the ports. */
function filled(file: string, type: string, gap: string, value: string): Reply {
  if (!existsSync(file)) return new Reply(404);
  return new FileReply(Buffer.from(readFileSync(file, 'utf8').replaceAll(gap, value)), `${type}; charset=utf-8`);
}

/** The app's build values, which name the second origin. */
export const buildValuesRoute = (appRoot: string): Route => [
  'GET /build-config.json',
  'open',
  ({ contentOrigin }) =>
    filled(join(appRoot, 'build-config.json'), 'application/json', '${contentOrigin}', contentOrigin),
];

const LOADER_FILES = new Map([
  ['/loader.html', 'text/html'],
  ['/sw.js', 'text/javascript'],
]);

/** All that the second origin serves besides streamed lessons: the page that shows downloaded ones, and its service worker. */
export function loaderFile(root: string | undefined, path: string, appOrigin: string): Reply {
  const type = LOADER_FILES.get(path);
  return root && type ? filled(join(root, path), type, '${appOrigin}', appOrigin) : new Reply(404);
}
