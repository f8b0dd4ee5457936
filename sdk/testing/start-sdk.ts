import { loadDevice } from '@platform/device';
import { afterAll } from 'vitest';
import { QuorvelSdk } from '../quorvel-sdk';
import { configFor } from './config';
import { shutDown } from './phone';

let running: QuorvelSdk | undefined;
afterAll(stopSdk);

/**
 * Starts the SDK as the app does, with the sample platform at `host`. A database that isn't named is a new one.
 * A phone runs one SDK at a time: the one before is stopped, and the last one when the test file ends.
 */
export async function startSdk(host: string, dbName = `sdk-${crypto.randomUUID()}.db`): Promise<QuorvelSdk> {
  await stopSdk();
  await loadDevice();
  const sdk = new QuorvelSdk();
  await sdk.init(configFor(host, { dbConfig: { dbName } }));
  return (running = sdk);
}

/** Stops the SDK that `startSdk` has started. What it has stored stays. */
export async function stopSdk(): Promise<void> {
  const sdk = running;
  running = undefined;
  if (sdk) await shutDown(sdk);
}
