import { files } from '../files';
import { SilenceTimer } from '../http/silence';
import { emptyOutbox } from '../sharing/outbox';

/** An app in a browser has no installation package: the build leaves one archive of its files beside it instead. */
const NAME = 'quorvel-app.zip';
const LONGEST_SILENCE = 30_000;

export async function readArchiveSize(): Promise<number> {
  const { headers } = await fetchArchive({ method: 'HEAD' });
  return Number(headers.get('Content-Length'));
}

export async function exportArchive(directory: string): Promise<string> {
  const silence = new SilenceTimer(LONGEST_SILENCE);
  const heard = new TransformStream<Uint8Array, Uint8Array>({
    transform(bytes, output) {
      silence.heard();
      output.enqueue(bytes);
    },
  });
  try {
    const { body } = await fetchArchive({ signal: silence.signal });
    const archive = await new Response(body!.pipeThrough(heard)).blob();
    const path = (directory || (await emptyOutbox())).replace(/\/?$/, `/${NAME}`);
    await files.write(path, archive);
    return path.replace(/^file:\/\//, '');
  } finally {
    silence.end();
  }
}

async function fetchArchive(options: RequestInit): Promise<Response> {
  const response = await fetch(`/${NAME}`, { ...options, cache: 'no-store' });
  if (!response.ok) throw new Error(`The archive of the app could not be loaded: ${response.status}.`);
  return response;
}
