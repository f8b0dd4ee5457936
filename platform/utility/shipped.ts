/** Files that the app's server has beside the app. */
const BUILD_VALUES = '/build-config.json';
const ASSET_LIST = '/assets.json';

const read = new Map<string, Promise<string>>();

async function fetchText(address: string): Promise<string> {
  const response = await fetch(address);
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
 * stands for the server that the app comes from.
 */
export async function readBuildValues(): Promise<string> {
  return (await readOnce(BUILD_VALUES)).replaceAll('${origin}', location.origin);
}

export async function readBuildValue(key: string): Promise<string> {
  const values: Record<string, string> = JSON.parse(await readBuildValues());
  if (!Object.hasOwn(values, key)) throw new Error(`The app has no build value ${key}.`);
  return values[key];
}

/** Many files are looked for that only some builds of the app have: the list spares the requests. */
export async function readFromAssets(path: string): Promise<string> {
  const address = path.replace(/^(file:\/\/\/android_asset\/)?www\//, '/');
  const shipped: string[] = JSON.parse(await readOnce(ASSET_LIST));
  if (!shipped.includes(address)) throw new Error(`The file ${path} isn't part of the app.`);
  return fetchText(encodeURI(address));
}
