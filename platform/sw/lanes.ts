import { inLanes } from '../files/in-lanes';

/** Of a browser's six connections to a server, two stay free for what the user does. */
const LANES = 4;

/** Fetches files side by side. One that can't be had holds up none of the others; the call fails when all had their turn. */
export async function inOwnLanes(addresses: string[], fetchFile: (address: string) => Promise<unknown>): Promise<void> {
  const failures: unknown[] = [];
  await inLanes(addresses, (address) => fetchFile(address).catch((error) => failures.push(error)), LANES);
  if (failures.length) throw failures[0];
}
