import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { createHash, X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { request } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { type BrowserContext, type BrowserContextOptions, chromium, type LaunchOptions } from '@playwright/test';
import { publish } from '../deploy/publish.mjs';
import { startServer } from '../tools/server.mjs';
import { findNginx, launchOptions } from '../tools/setup.mjs';
import { serve } from './loopback';
import { NameServer } from './name-server';

export const PARTNER = 'partner.example.org';
export const PARTNER_ADDRESS = '127.0.0.3';
const SETTINGS = {
  ...JSON.parse(readFileSync('sample-platform/app/build-config.json', 'utf8')),
  BASE_URL: 'https://platform.example.org',
  MERGE_ACCOUNT_BASE_URL: 'https://platform.example.org',
  APP_ORIGIN: 'https://app.example.org',
  APP_STORE_URL: 'https://app.example.org',
};
/** As the operator's guide has it. */
const CONTENT_HOST = 'content.example.net';

/** The list of the types that the server names. */
const TYPES = 'mime.types';
/** How fast the server sends, if it is slow. */
const PACE = 'pace.conf';

async function freePort(): Promise<number> {
  const { url, close } = await serve(() => undefined);
  await close();
  return Number(new URL(url).port);
}

/** Writes a new key into the folder, and a certificate that it has signed itself. */
export function writeCertificate(folder: string): void {
  const names = 'subjectAltName=DNS:*.example.org,DNS:*.example.net';
  const key = ['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes', '-keyout', 'privkey.pem'];
  const certificate = ['req', '-x509', '-days', '2', '-subj', '/CN=example.org', '-addext', names, ...key];
  execFileSync('openssl', [...certificate, '-out', 'fullchain.pem'], { cwd: folder, stdio: 'ignore' });
}

/** By this the browser trusts the site. Were it told to trust every certificate, it would keep nothing in its cache. */
const keyHash = (folder: string): string => {
  const { publicKey } = new X509Certificate(readFileSync(join(folder, 'fullchain.pem')));
  return createHash('sha256')
    .update(publicKey.export({ type: 'spki', format: 'der' }))
    .digest('base64');
};

/** The partner passes on what the platform answers. It has no patience with old protocols. */
const partnerSite = (port: number, folder: string) => `server {
  listen ${PARTNER_ADDRESS}:${port} ssl;
  server_name ${PARTNER};
  ssl_protocols TLSv1.3;
  if ($server_protocol = HTTP/1.0) {
    return 426;
  }
  ssl_certificate ${folder}/fullchain.pem;
  ssl_certificate_key ${folder}/privkey.pem;
  location / {
    proxy_pass http://127.0.0.1:9000;
    proxy_set_header Host platform.example.org;
    proxy_set_header X-Forwarded-Proto https;
  }
}`;

interface Places {
  folder: string;
  ports: [number, number];
  platform: string;
  names: string;
  contentHost: string;
}

/** The operator's sites as they stand in `deploy/`, with names, folders and ports of this machine. */
function configuration({ folder, ports, platform, names, contentHost }: Places): string {
  const { modules } = findNginx()!;
  const sites = ['quorvel', 'platform'].map((name) => readFileSync(`deploy/${name}.conf`, 'utf8'));
  const site = [...sites, partnerSite(ports[0], folder)]
    .join('\n')
    .replaceAll(/listen \[::\].*/g, '')
    .replaceAll('listen 443', `listen 127.0.0.1:${ports[0]}`)
    .replaceAll('listen 80', `listen 127.0.0.1:${ports[1]}`)
    .replaceAll(/\/etc\/letsencrypt\/live\/[\w.]+/g, folder)
    .replaceAll('/etc/ssl/certs/ca-certificates.crt', `${folder}/fullchain.pem`)
    .replaceAll('/srv/quorvel', folder)
    .replaceAll('https://$partner', `https://$partner:${ports[0]}`)
    .replaceAll('192.0.2.53', names)
    .replaceAll('http://127.0.0.1:9000', platform)
    .replaceAll(CONTENT_HOST, contentHost);
  const folders = ['client_body', 'proxy', 'fastcgi', 'uwsgi', 'scgi'].map((use) => `${use}_temp_path ${folder}/temp;`);
  return `load_module ${modules}/ngx_http_brotli_static_module.so;
daemon off;
master_process off;
pid ${folder}/nginx.pid;
error_log stderr crit;
events {}
http {
  include ${folder}/${TYPES};
  include ${folder}/${PACE}*;
  default_type application/octet-stream;
  log_format sent '$host $body_bytes_sent $request_uri';
  access_log ${folder}/access.log sent;
  ${folders.join('\n  ')}
  ${site}
}`;
}

/** The app behind a real web server, with names, certificate and hosts as an operator has them. */
export class Site {
  static async start({ contentHost = CONTENT_HOST } = {}): Promise<Site> {
    const folder = mkdtempSync(join(tmpdir(), 'site-'));
    const platform = await startServer({ port: 0, appRoot: undefined, testControls: true });
    const names = await NameServer.start();
    const ports: [number, number] = [await freePort(), await freePort()];
    writeCertificate(folder);
    const places = { folder, ports, platform: platform.url, names: names.address, contentHost };
    writeFileSync(join(folder, 'nginx.conf'), configuration(places));
    const settings = { ...SETTINGS, CONTENT_ORIGIN: `https://${contentHost}` };
    writeFileSync(join(folder, 'settings.json'), JSON.stringify(settings));
    names.addresses.set(PARTNER, PARTNER_ADDRESS);
    const site = new Site(folder, ports[0], names.addresses, async () => {
      site.server?.kill('SIGKILL');
      names.close();
      await platform.close();
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    });
    await site.serve();
    return site;
  }

  private server?: ChildProcess;

  private constructor(
    readonly folder: string,
    readonly port: number,
    /** Where the site finds other hosts. */
    readonly hosts: Map<string, string>,
    readonly close: () => Promise<void>,
  ) {}

  /** What the app's own files have taken on the line so far, in bytes. */
  sentFiles(): number {
    const log = readFileSync(join(this.folder, 'access.log'), 'utf8');
    const sent = [...log.matchAll(/^app\.example\.org (\d+) (?!\/quorvel\/api\/)/gm)];
    return sent.reduce((sum, [, size]) => sum + Number(size), 0);
  }

  /** Asks as a program without a browser does. */
  async ask(path: string, headers: Record<string, string> = {}, { host = 'app.example.org', method = 'GET' } = {}) {
    const ca = readFileSync(join(this.folder, 'fullchain.pem'));
    const place = { host: '127.0.0.1', port: this.port, servername: host, ca };
    const asked = request({ ...place, path, method, headers: { host, ...headers } }).end();
    const [reply] = (await once(asked, 'response')) as [IncomingMessage];
    reply.resume();
    return { status: reply.statusCode, headers: reply.headers };
  }

  /** Does what an operator does for each version. */
  publish(built = 'dist'): void {
    publish({ app: join(built, 'app'), contentOrigin: join(built, 'content-origin') }, this.folder);
  }

  /** Serves from now on, without the right type for files with the ending `untyped`. */
  async serve(untyped?: string): Promise<void> {
    const { program, types } = findNginx()!;
    const known = readFileSync(types, 'utf8');
    writeFileSync(join(this.folder, TYPES), untyped ? known.replace(` ${untyped};`, ' none;') : known);
    if (this.server?.kill()) await once(this.server, 'exit');
    this.server = spawn(program, ['-p', this.folder, '-c', 'nginx.conf', '-e', 'stderr'], {
      stdio: ['ignore', 'ignore', 'inherit'],
    });
    const isUp = () => fetch(`http://127.0.0.1:${this.port}`).then(Boolean, () => false);
    while (!(await isUp())) await setTimeout(50);
  }

  /** From now on, so many bytes of each answer come in a second. */
  slowDown(bytes: number): Promise<void> {
    writeFileSync(join(this.folder, PACE), `limit_rate ${bytes};`);
    return this.serve();
  }

  /** From now on the server takes each request and answers none. */
  hang(): void {
    this.server?.kill('SIGSTOP');
  }

  /**
   * A browser that finds the site under its names. It runs without the switches of the test runner, which turn off that each
   * site has a storage of its own.
   */
  async openPhone({
    args: more = [],
    ...options
  }: LaunchOptions & BrowserContextOptions = {}): Promise<BrowserContext> {
    const profile = join(this.folder, `phone-${Date.now()}`);
    mkdirSync(profile);
    const { executablePath, args } = launchOptions();
    return chromium.launchPersistentContext(profile, {
      executablePath,
      baseURL: 'https://app.example.org',
      viewport: { width: 390, height: 844 },
      isMobile: true,
      hasTouch: true,
      ...options,
      ignoreDefaultArgs: true,
      args: [
        ...args,
        ...more,
        '--headless',
        '--no-sandbox',
        '--remote-debugging-pipe',
        `--user-data-dir=${profile}`,
        `--ignore-certificate-errors-spki-list=${keyHash(this.folder)}`,
        `--host-resolver-rules=MAP *.example.org 127.0.0.1:${this.port}, MAP *.example.net 127.0.0.1:${this.port}`,
        'about:blank',
      ],
    });
  }
}
