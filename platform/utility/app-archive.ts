import { files } from '../files';
import { fetchUntilSilent } from '../http/silence';
import { emptyOutbox } from '../sharing/outbox';

/** An app in a browser has no installation package: the build leaves one archive of its files beside it instead. */
const NAME = 'quorvel-app.zip';

export async function readArchiveSize(): Promise<number> {
  const { headers } = await fetchArchive({ method: 'HEAD' });
  return Number(headers.get('Content-Length'));
}

export async function exportArchive(directory: string): Promise<string> {
  const archive = await (await fetchArchive()).blob();
  const path = (directory || (await emptyOutbox())).replace(/\/?$/, `/${NAME}`);
  await files.write(path, archive);
  return path.replace(/^file:\/\//, '');
}

async function fetchArchive(options?: RequestInit): Promise<Response> {
  const response = await fetchUntilSilent(`/${NAME}`, { ...options, cache: 'no-store' });
  if (!response.ok) throw new Error(`The archive of the app could not be loaded: ${response.status}.`);
  return response;
}
