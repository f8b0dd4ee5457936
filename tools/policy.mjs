// What the app's page may load and run. It stands in the page itself, so it holds on every server.
import { createHash } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';

/** The platform's servers, and those on the machine itself that `npm start` runs. */
const SERVERS = "'self' https: http://127.0.0.1:* http://localhost:*";
const INLINE = /<script>([^]*?)<\/script>|\son\w+="([^"]*)"/g;

/** Only the scripts that stand in the page now can run there. */
export async function writePolicy(folder) {
  const path = `${folder}/index.html`;
  const page = await readFile(path, 'utf8');
  const hashes = [...page.matchAll(INLINE)].map(([, script, handler]) => {
    const digest = createHash('sha256')
      .update(script ?? handler)
      .digest('base64');
    return `'sha256-${digest}'`;
  });
  const policy = [
    "default-src 'self'",
    `script-src 'self' 'wasm-unsafe-eval' 'unsafe-hashes' ${hashes.join(' ')}`,
    "style-src 'self' 'unsafe-inline'",
    `img-src ${SERVERS} data: blob:`,
    `media-src ${SERVERS} data: blob:`,
    "font-src 'self' data:",
    `connect-src ${SERVERS} data: blob:`,
    `frame-src ${SERVERS}`,
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'self'",
    "form-action 'self'",
    // Old contents have addresses from before their server had a certificate. Those on the machine itself stay as they are.
    'upgrade-insecure-requests',
  ].join('; ');
  const charset = '<meta charset="utf-8">';
  if (!page.includes(charset)) throw new Error('The page has no place for its policy.');
  const tag = `<meta http-equiv="Content-Security-Policy" content="${policy}">`;
  await writeFile(path, page.replace(charset, `${charset}\n    ${tag}`));
}
