import { execFileSync, spawn } from 'node:child_process';
import { createHash, X509Certificate } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium } from '@playwright/test';
import { publish } from '../deploy/publish.mjs';
import { startServer } from '../tools/pages.mjs';
import { findNginx, launchOptions } from '../tools/setup.mjs';

const BUILT = { app: 'dist/app', contentOrigin: 'dist/content-origin' };
const SETTINGS = {
  ...JSON.parse(readFileSync('sample-platform/app/build-config.json', 'utf8')),
  BASE_URL: 'https://platform.example.org',
  MERGE_ACCOUNT_BASE_URL: 'https://platform.example.org',
  CONTENT_ORIGIN: 'https://content.example.org',
};

async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const { port } = server.address() as AddressInfo;
  await new Promise((closed) => server.close(closed));
  return port;
}

/** By this the browser trusts the site. Were it told to trust every certificate, it would keep nothing in its cache. */
const keyHash = (folder: string): string => {
  const { publicKey } = new X509Certificate(readFileSync(join(folder, 'fullchain.pem')));
  return createHash('sha256')
    .update(publicKey.export({ type: 'spki', format: 'der' }))
    .digest('base64');
};

/** The sample platform on a host of its own, as a real one is. */
const platformSite = (port: number, url: string, folder: string) => `server {
  listen 127.0.0.1:${port} ssl http2;
  server_name platform.example.org;
  ssl_certificate ${folder}/fullchain.pem;
  ssl_certificate_key ${folder}/privkey.pem;
  location / {
    proxy_pass ${url};
    proxy_set_header Host $host;
    proxy_set_header X-Forwarded-Proto https;
  }
}`;

/** The operator's site as it stands in `deploy/`, with names, folders and ports of this machine. */
function configuration(folder: string, ports: [number, number], platformUrl: string): string {
  const { modules, types } = findNginx()!;
  const site = readFileSync('deploy/quorvel.conf', 'utf8')
    .replaceAll(/listen \[::\].*/g, '')
    .replaceAll('listen 443', `listen 127.0.0.1:${ports[0]}`)
    .replaceAll('listen 80', `listen 127.0.0.1:${ports[1]}`)
    .replaceAll('/etc/letsencrypt/live/app.example.org', folder)
    .replaceAll('/srv/quorvel', folder)
    .replaceAll('https://partner.example.org', platformUrl);
  const folders = ['client_body', 'proxy', 'fastcgi', 'uwsgi', 'scgi'].map((use) => `${use}_temp_path ${folder}/temp;`);
  return `load_module ${modules}/ngx_http_brotli_static_module.so;
daemon off;
master_process off;
pid ${folder}/nginx.pid;
error_log stderr error;
events {}
http {
  include ${types};
  default_type application/octet-stream;
  access_log ${folder}/access.log;
  ${folders.join('\n  ')}
  ${site}
  ${platformSite(ports[0], platformUrl, folder)}
}`;
}

/** The app behind a real web server, with names, certificate and hosts as an operator has them. */
export class Site {
  static async start(): Promise<Site> {
    const folder = mkdtempSync(join(tmpdir(), 'site-'));
    const platform = await startServer({ port: 0, appRoot: undefined, testControls: true });
    const ports: [number, number] = [await freePort(), await freePort()];
    const names = 'subjectAltName=DNS:*.example.org,DNS:*.example.net';
    const key = ['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes', '-keyout', 'privkey.pem'];
    const certificate = ['req', '-x509', '-days', '2', '-subj', '/CN=example.org', '-addext', names, ...key];
    execFileSync('openssl', [...certificate, '-out', 'fullchain.pem'], { cwd: folder, stdio: 'ignore' });
    writeFileSync(join(folder, 'nginx.conf'), configuration(folder, ports, platform.url));
    writeFileSync(join(folder, 'settings.json'), JSON.stringify(SETTINGS));
    const server = spawn(findNginx()!.program, ['-p', folder, '-c', 'nginx.conf', '-e', 'stderr'], {
      stdio: ['ignore', 'ignore', 'inherit'],
    });
    return new Site(folder, ports[0], async () => {
      server.kill();
      await platform.close();
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    });
  }

  private constructor(
    readonly folder: string,
    readonly port: number,
    readonly close: () => Promise<void>,
  ) {}

  /** Does what an operator does for each version. */
  publish(app = BUILT.app): void {
    publish({ ...BUILT, app }, this.folder);
  }

  /**
   * A browser that finds the site under its names. It runs without the switches of the test runner, which turn off that each
   * site has a storage of its own.
   */
  async openPhone(options = {}): Promise<BrowserContext> {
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
