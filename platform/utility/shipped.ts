import { version, versionCode } from '../../package.json';
import { fetchUntilSilent } from '../http/silence';

/** Files that the app's server has beside the app. */
const BUILD_VALUES = '/build-config.json';
/** The platform's documents that lie beside the app: some sites have none. */
const DATA_LIST = '/assets/data/files.json';
/** Names the channel whose boards a first start without a connection offers. */
const DEFAULT_CHANNEL = 'system/system-setting-custodianOrgId.json';

const read = new Map<string, Promise<string>>();

async function fetchText(address: string): Promise<string> {
  const response = await fetchUntilSilent(address);
  if (!response.ok) throw new Error(`The app's file ${address} could not be loaded: ${response.status}.`);
  return response.text();
}

/** Reads a file once in a run, but again after a failure. */
function readOnce(address: string): Promise<string> {
  const text = read.get(address) ?? fetchText(address);
  read.set(address, text);
  text.catch(() => read.delete(address));
  return text;
}

/**
 * The app's build values: one JSON text. They lie beside the app, so that one build runs against any platform; "${origin}"
 * stands for the server that the app comes from. That may have the next version already, so the program itself says which one
 * it is. The file names the last version that looked there, and doesn't start without: phones may have it for long.
 */
export async function readBuildValues(): Promise<string> {
  const values = JSON.parse((await readOnce(BUILD_VALUES)).replaceAll('${origin}', location.origin));
  return JSON.stringify({ ...values, REAL_VERSION_NAME: version, VERSION_CODE: versionCode });
}

export async function readBuildValue(key: string): Promise<string> {
  const values: Record<string, string> = JSON.parse(await readBuildValues());
  if (!Object.hasOwn(values, key)) throw new Error(`The app has no build value ${key}.`);
  return values[key];
}

/** Reads one of the app's data files: its own, or an answer of the platform that was put beside it. */
export async function readFromAssets(path: string): Promise<string> {
  try {
    return await readData(path.replace(/^(file:\/\/\/android_asset\/)?www\//, '/'));
  } catch (cause) {
    throw new Error(`The file ${path} isn't part of the app.`, { cause });
  }
}

async function readData(address: string): Promise<string> {
  const [, name, isOfPlatform] = /^\/assets\/data\/((\w+\/)?[\w.-]+)$/.exec(address) ?? [];
  if (!name) throw new Error('This is no address of data.');
  if (!isOfPlatform) return fetchText(address);
  // Many are looked for that aren't there: the list spares the requests.
  const list: string[] = JSON.parse(await readOnce(DATA_LIST));
  if (list.includes(name)) return fetchText(address);
  const channel = name === DEFAULT_CHANNEL && (await readBuildValue('CHANNEL_ID'));
  if (!channel) throw new Error('The platform has no such data, or they were not fetched.');
  return JSON.stringify({ result: { response: { id: 'custodianOrgId', value: channel } } });
}
