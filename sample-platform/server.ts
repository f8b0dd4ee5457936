import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface SamplePlatformOptions {
  /** 0 takes any free port. */
  port: number;
  /** Folder of the built app, served beside the API. */
  appRoot?: string;
  /** Offers the controls that only tests need. */
  testControls?: boolean;
}

export interface SamplePlatform {
  url: string;
  close(): Promise<void>;
}

/** Starts the sample platform, and the app beside it, on one port. */
export async function startSamplePlatform(options: SamplePlatformOptions): Promise<SamplePlatform> {
  const server = createServer((_request, reply) => reply.writeHead(404).end());
  await new Promise<void>((done) => server.listen(options.port, '127.0.0.1', done));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => new Promise((done) => server.close(() => done())),
  };
}
