/*
 * Runs a short-lived HTTP server on the loopback address; closing it also cuts open connections,
 * because a kept-alive one could delay the end.
 */
import { createServer, type RequestListener } from 'node:http';
import { listen } from '../sample-platform/content-origin';

export interface Served {
  url: string;
  close(): Promise<unknown>;
}

/** Answers on a free port of this machine. */
export async function serve(listener: RequestListener): Promise<Served> {
  const server = createServer(listener);
  const close = () => new Promise((closed) => (server.close(closed), server.closeAllConnections()));
  return { url: `http://127.0.0.1:${await listen(server, 0)}`, close };
}
