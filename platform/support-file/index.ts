import { versionCode } from '../app-version';
import { files } from '../files';

/** Some thousand starts; then the file begins anew. */
const MOST_BYTES = 64 * 1024;

/** Notes this start of the app in the file that goes with a request for support. Answers the file's path. */
export async function makeEntryInQuorvelSupportFile(): Promise<string> {
  const { nativeURL } = await files.getFile(files.externalDataDirectory, 'quorvel-support.txt', { create: true });
  const { size } = await files.getMetadata(nativeURL);
  const entry = `${new Date().toISOString()} version ${await versionCode()}\n`;
  await files.write(nativeURL, entry, { append: size < MOST_BYTES });
  return nativeURL;
}
