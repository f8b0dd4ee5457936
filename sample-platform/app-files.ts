import { existsSync, readFileSync, statSync } from 'node:fs';
import { extname, join, normalize } from 'node:path';
import { gzipSync } from 'node:zlib';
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
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
  '.xml': 'application/xml; charset=utf-8',
};
const PACKED = /^(text|application)\/|svg/;
/** The build puts a hash into these names: a changed file has another name. */
const HASHED = /-[A-Z0-9]{8}\.\w+$/;

/** The files of the built app. Addresses without an ending are pages of the app, which its one page draws. */
export class AppFiles {
  private readonly kept = new Map<string, { changed: number; plain: FileReply; packed?: FileReply }>();

  constructor(private readonly root: string) {}

  find(path: string, acceptsGzip: boolean): Reply | undefined {
    const file = this.fileOf(decodeURIComponent(path));
    if (!file) return undefined;
    const changed = statSync(file).mtimeMs;
    let entry = this.kept.get(file);
    if (entry?.changed !== changed) this.kept.set(file, (entry = { changed, ...load(file) }));
    return (acceptsGzip && entry.packed) || entry.plain;
  }

  private fileOf(path: string): string | undefined {
    // The leading slash makes that no ".." leads out of the folder.
    const file = join(this.root, normalize(`/${path}`));
    if (existsSync(file) && statSync(file).isFile()) return file;
    const index = join(this.root, 'index.html');
    return !extname(path) && existsSync(index) ? index : undefined;
  }
}

function load(file: string): { plain: FileReply; packed?: FileReply } {
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  const bytes = readFileSync(file);
  const headers = { 'Cache-Control': HASHED.test(file) ? 'public, max-age=31536000, immutable' : 'no-cache' };
  const plain = new FileReply(bytes, type, headers);
  if (!PACKED.test(type) || bytes.length < 1024) return { plain };
  const ready = existsSync(`${file}.gz`) ? readFileSync(`${file}.gz`) : gzipSync(bytes);
  return {
    plain,
    packed: new FileReply(ready, type, { ...headers, 'Content-Encoding': 'gzip', Vary: 'Accept-Encoding' }),
  };
}
