import { inLanes } from '../files/in-lanes';

/** Of a browser's six connections to a server, two stay free for what the user does. */
const LANES = 4;
/** So long after a tap, in milliseconds, the line belongs to what the user has asked for by it. */
const HEAD_START = 3000;

/** What is on its way or waits for a lane, by its address: the groups of files overlap. */
const underWay = new Map<string, Promise<unknown>>();
const waiting: (() => void)[] = [];
let busy = 0;
let lastTap = -Infinity;

// Never heard in a service worker, which has no user.
addEventListener(
  'click',
  () => {
    lastTap = performance.now();
    setTimeout(startNext, HEAD_START);
  },
  { capture: true },
);

/**
 * Fetches files that are kept for later. All calls share the lanes, and take turns. A file that can't be had holds up none of
 * the others; the call fails when all had their turn.
 */
export async function inSharedLanes(
  addresses: string[],
  fetchFile: (address: string) => Promise<unknown>,
): Promise<void> {
  const failures: unknown[] = [];
  const fetchOnce = (address: string) => {
    const file = underWay.get(address) ?? inLane(() => fetchFile(address)).finally(() => underWay.delete(address));
    underWay.set(address, file);
    return file.catch((error) => failures.push(error));
  };
  await inLanes(addresses, fetchOnce, LANES);
  if (failures.length) throw failures[0];
}

async function inLane(work: () => Promise<unknown>): Promise<void> {
  await new Promise<void>((start) => {
    waiting.push(start);
    startNext();
  });
  try {
    await work();
  } finally {
    busy--;
    startNext();
  }
}

/** One lane goes on after a tap: who taps all the time gets the files, too. */
function startNext(): void {
  const lanes = performance.now() - lastTap < HEAD_START ? 1 : LANES;
  for (; busy < lanes && waiting.length; busy++) waiting.shift()!();
}
