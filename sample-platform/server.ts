/*
 * Runs two HTTP servers that share one request handler, one route table and one set of state
 * objects; the port that took a request decides which origin it is for. The handler deals with the
 * connection first: headers for other origins, the address, faults set by tests, and the speed of
 * sending. In between, an inner function turns the request into a reply: a route comes first, then
 * a file of the app, and a route's handler runs after the body is read and the access checked.
 * What is thrown during these steps becomes a refusal in the usual envelope.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import { Credentials } from './access';
import { Accounts } from './accounts';
import { AppFiles } from './app-files';
import { bare } from './bare';
import { buildValuesRoute, listen, loaderFile, originAt, OWN_FILES } from './content-origin';
import { Controls } from './controls';
import { envelope, parseJson, readBody, Refusal, Reply, router, type Call, type Json } from './http';
import { Content, contentRoutes } from './routes/content';
import { courseRoutes } from './routes/courses';
import { Devices, deviceRoutes } from './routes/devices';
import { gatewayRoutes } from './routes/gateway';
import { middlewareRoutes } from './routes/middleware';
import { Pages, pageRoutes } from './routes/pages';
import { previewRoutes } from './routes/preview';
import { sampleRoutes } from './routes/samples';
import { pushRoutes } from './routes/push';
import { settingsRoutes } from './routes/settings';
import { signInRoutes } from './routes/sign-in';
import { siteRoutes } from './routes/site';
import { userRoutes } from './routes/users';
import { isOfVideoService, videoServiceRoutes } from './routes/video-service';
import { allowOtherOrigins, send } from './send';

/** For people, packages come as over a mobile line: on loopback no download would be seen to move. */
const MOBILE_LINE = { bytesPerSecond: 400_000 };

export interface SamplePlatformOptions {
  /** 0 takes any free port. */
  port: number;
  /** Folder of the built app, served beside the API. */
  appRoot?: string;
  /** Folder of the built files of the second origin. */
  contentRoot?: string;
  /** Offers the controls that only tests need. */
  testControls?: boolean;
  /** Leaves out of its answers all that a platform may leave out. */
  bare?: boolean;
}

export interface SamplePlatform {
  url: string;
  close(): Promise<void>;
}

/** Starts the sample platform, and the app beside it, on one port; the second origin gets the next one, or any that is free. */
export async function startSamplePlatform(options: SamplePlatformOptions): Promise<SamplePlatform> {
  // Each start makes its own instances. Several route groups get the same one, such as content for
  // courses, middleware and preview, so a change made through one group is seen by the others.
  const controls = new Controls();
  const credentials = new Credentials();
  const accounts = new Accounts();
  const devices = new Devices();
  const content = new Content(controls);
  const pages = new Pages(content);
  // Nobody has put the data of a bare platform beside its app.
  const app = options.appRoot
    ? new AppFiles(options.bare ? [options.appRoot] : [OWN_FILES, options.appRoot])
    : undefined;
  const find = router([
    ...gatewayRoutes(credentials),
    ...settingsRoutes,
    ...deviceRoutes(devices),
    ...contentRoutes(content),
    ...courseRoutes(content, accounts, credentials, options.testControls),
    ...pageRoutes(pages),
    ...middlewareRoutes(content, pages, accounts),
    ...userRoutes(accounts, credentials),
    ...signInRoutes(accounts, credentials),
    ...siteRoutes,
    ...pushRoutes,
    ...sampleRoutes,
    ...previewRoutes(content, devices),
    ...videoServiceRoutes(!!options.testControls),
    ...(options.appRoot ? [buildValuesRoute(options.appRoot)] : []),
    ...(options.testControls ? controls.routes(credentials, accounts, devices) : []),
  ]);

  // Filled in once the servers listen. The functions below read the object at each request, so
  // they must not copy the numbers while they are still 0.
  const ports = { app: 0, content: 0 };

  const answer = async (request: IncomingMessage, url: URL): Promise<Reply> => {
    const method = request.method === 'HEAD' ? 'GET' : (request.method ?? 'GET');
    const header = (name: string) => String(request.headers[name] ?? '');
    const device = header('x-device-id');
    const now = controls.now(device);
    // Worked out before the try, like the time, because the envelope of a refusal needs both.
    const id = apiId(url);
    // Both servers run this same function, so the socket's own port has to tell them apart.
    const isForLessons = request.socket.localPort === ports.content;
    // The second origin answers just the video service's paths from the routes; other paths end
    // here, before the route table is asked.
    if (isForLessons && !isOfVideoService(url.pathname))
      return loaderFile(options.contentRoot, url.pathname, originAt(url, ports.app));
    try {
      const found = find(method, url.pathname);
      // A file is looked for when no route matches, so a route wins over a file of the same path.
      // HEAD counts as GET here.
      const file = found || method !== 'GET' ? undefined : app?.find(url.pathname, header('accept-encoding'));
      if (file) return file;
      if (!found) throw new Refusal(404, 'RESOURCE_NOT_FOUND', `Nothing answers ${method} ${url.pathname}.`);
      const body = await readBody(request);
      // A form becomes the same kind of object as a JSON body, so handlers read both alike.
      const json = header('content-type').includes('urlencoded') ? formOf(body) : parseJson(body);
      const call: Call = {
        ...{ method, url, header, json, device, now },
        params: found.params,
        request: json['request'] ?? {},
        userId: '',
        origin: url.origin,
        contentOrigin: isForLessons ? url.origin : originAt(url, ports.content),
      };
      const [pattern, access, handler] = found.route;
      // Has to come before the handler: a reply from the check ends the request, and the handler
      // has no effect then.
      const refused = credentials.check(access, call);
      if (refused) return refused;
      const result = await handler(call);
      // A handler that needs its own status or headers returns a Reply; plain data is wrapped with
      // status 200.
      const reply = result instanceof Reply ? result : new Reply(200, envelope(id, now, result as Json));
      // Only what a handler returned is reduced for a bare platform; files, failed access checks
      // and thrown refusals leave as they are.
      return options.bare ? bare(pattern, call, reply) : reply;
    } catch (error) {
      const refusal = refusalOf(error);
      return new Reply(refusal.status, envelope(id, now, refusal.result, refusal));
    }
  };

  const serve = async (request: IncomingMessage, response: ServerResponse) => {
    allowOtherOrigins(request, response);
    // All pages of an origin have to ask for a process of its own.
    if (request.socket.localPort === ports.content) response.setHeader('Origin-Agent-Cluster', '?1');
    // A preflight ends here, after the headers for other origins are set and before a fault could
    // be used up by it.
    if (request.method === 'OPTIONS') return void response.writeHead(204).end();
    // A server in front of this one may speak https.
    const protocol = request.headers['x-forwarded-proto'] === 'https' ? 'https' : 'http';
    const address = `${protocol}://${request.headers.host ?? 'localhost'}${request.url}`;
    // Checked first because the constructor would throw on such an address, outside the try that
    // makes refusals.
    if (!URL.canParse(address)) return void response.writeHead(400).end();
    const url = new URL(address);
    // A fault with a status replaces the answer, so no handler runs; one with just a delay still
    // gets the real answer afterwards.
    const fault = controls.takeFault(
      request.method ?? 'GET',
      url.pathname,
      String(request.headers['x-device-id'] ?? ''),
    );
    if (fault?.delay) await sleep(fault.delay);
    if (fault?.drop) return void request.socket.destroy();
    const reply = fault?.status ? new Reply(fault.status, fault.body, fault.headers) : await answer(request, url);
    // At 400,000 bytes per second a package of 2,000,000 bytes takes about five seconds. With test
    // controls the fault is handed on instead.
    const isPaced = !options.testControls && url.pathname.startsWith('/packages/');
    await send(reply, request, response, isPaced ? MOBILE_LINE : fault);
  };
  const [first, second] = [createServer(serve), createServer(serve)];
  ports.app = await listen(first, options.port);
  // Port 8080 leads to 8081, or to a free port if that can't be had; port 0 stays 0, so the system
  // chooses both.
  ports.content = await listen(second, options.port && options.port + 1).catch(() => listen(second, 0));
  return {
    url: `http://127.0.0.1:${ports.app}`,
    close: async () => void (await Promise.all([first, second].map(close))),
  };
}

const close = (server: Server) =>
  new Promise((done) => {
    // Closing alone waits for open connections, so these are ended too. An error given to the
    // callback resolves the promise as well, so closing a stopped server doesn't reject.
    server.close(done);
    server.closeAllConnections();
  });

/**
 * A URIError comes from decoding a malformed escape such as "%E0%". Other errors are logged here,
 * and the caller learns no details.
 */
function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  if (error instanceof URIError) return new Refusal(400, 'INVALID_REQUEST', 'The address can not be read.');
  console.error(error);
  return new Refusal(500, 'INTERNAL_ERROR', 'The server failed.');
}

/**
 * Where a name comes twice the last value wins: "a=1&a=2" gives { a: '2' }.
 */
const formOf = (body: Buffer): Json => Object.fromEntries(new URLSearchParams(body.toString()));

/** "/api/user/v2/read/1" is the call "api.user.read". */
const apiId = (url: URL): string =>
  url.pathname
    .split('/')
    .filter((part) => part && !/^v\d+$/.test(part))
    .slice(0, 3)
    .join('.');
