import { existsSync, readFileSync, statSync } from 'node:fs';
import { extname, join, normalize } from 'node:path';
import { brotliCompressSync, constants, gzipSync } from 'node:zlib';
import { FileReply, type Reply } from './http';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
  '.xml': 'application/xml; charset=utf-8',
  '.zip': 'application/zip',
};
const PACKED = /^(text|application)\/(?!zip)|svg/;
/** The build puts a hash into these names: a changed file has another name. */
const HASHED = /-[A-Z0-9]{8}\.\w+$|chunk-[\w-]{8}\.js$/;
/** What all of them say, as in the site of `deploy/`. */
export const APP_HEADERS = {
  'Content-Security-Policy': "frame-ancestors 'self'",
  'Cross-Origin-Opener-Policy': 'same-origin-allow-popups',
  'X-Content-Type-Options': 'nosniff',
};

/** The better one first. The build leaves copies, compressed with more patience. */
const ENCODINGS = {
  br: (file: string, bytes: Uint8Array) =>
    existsSync(`${file}.br`)
      ? readFileSync(`${file}.br`)
      : brotliCompressSync(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } }),
  gzip: (_file: string, bytes: Uint8Array) => gzipSync(bytes),
};
type Encoding = keyof typeof ENCODINGS;

/** The files of the built app. Addresses without an ending are pages of the app, which its one page draws. */
export class AppFiles {
  private readonly kept = new Map<string, { changed: number; reply: FileReply }>();

  /** Of two folders with the same file, the first one counts. */
  constructor(private readonly roots: string[]) {}

  find(path: string, acceptEncoding: string): Reply | undefined {
    const file = this.fileOf(decodeURIComponent(path));
    if (!file) return undefined;
    const changed = statSync(file).mtimeMs;
    const encoding = (Object.keys(ENCODINGS) as Encoding[]).find((name) => acceptEncoding.includes(name));
    const key = `${encoding} ${file}`;
    let entry = this.kept.get(key);
    if (entry?.changed !== changed) this.kept.set(key, (entry = { changed, reply: load(file, encoding) }));
    return entry.reply;
  }

  private fileOf(path: string): string | undefined {
    // The leading slash makes that no ".." leads out of the folder.
    const address = join(normalize(`/${path}`), path.endsWith('/') ? 'index.html' : '');
    const found = this.existing(address) ?? this.existing(`${address}.html`);
    return found ?? (extname(path) ? undefined : this.existing('index.html'));
  }

  private existing(address: string): string | undefined {
    return this.roots.map((root) => join(root, address)).find((file) => existsSync(file) && statSync(file).isFile());
  }
}

function load(file: string, encoding?: Encoding): FileReply {
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  const bytes = readFileSync(file);
  const headers = { ...APP_HEADERS, 'Cache-Control': HASHED.test(file) ? 'max-age=86400' : 'no-cache' };
  if (!encoding || !PACKED.test(type) || bytes.length < 1024) return new FileReply(bytes, type, headers);
  const packed = ENCODINGS[encoding](file, bytes);
  return new FileReply(packed, type, { ...headers, 'Content-Encoding': encoding, Vary: 'Accept-Encoding' });
}
