import { type FileEntry, files } from '../files';
import { chunksOf } from '../http/chunks';
import { SilenceTimer } from '../http/silence';

const PATIENCE = 30_000;

/**
 * Fetches a small file from the web while the user waits, in place of what is at `target`. A server on another origin has
 * to allow the reading. Packages go through the download manager.
 */
export async function downloadFile(url: string, target: string): Promise<FileEntry> {
  if (!/^https?:/i.test(url)) throw new Error('Only web addresses are downloaded.');
  const silence = new SilenceTimer(PATIENCE);
  const chunks: Uint8Array[] = [];
  try {
    const reply = await fetch(url, { signal: silence.signal });
    if (!reply.ok) throw new Error(`The server answered with the status ${reply.status}.`);
    for await (const chunk of chunksOf(reply)) {
      silence.heard();
      chunks.push(chunk);
    }
  } finally {
    silence.end();
  }
  await files.write(target, new Blob(chunks as BlobPart[]));
  return files.resolve(target);
}
