import { readBuildValue } from '../utility/shipped';
import { Loader } from './frame';
import { HOLDER, keyOf, openKept, readKept, STEP, type StorageOwner } from './kept-storage';

/** Put in by the build: the name of the loader that belongs to this version of the app. */
declare const __CONTENT_ORIGIN__: string;

/** The second origin, on which one lesson plays at a time. Whoever uses it holds the lock `TURN`. */
export class ContentStage {
  /** As long as a page of the origin lives, a service worker that a lesson has removed can be put back. */
  private loader?: Loader;
  /** Nothing of a lesson is there. Unknown at first: the last run of the app may have been cut off in a play. */
  isClean = false;

  /**
   * Gives the origin to a lesson, which finds no storage of another, and answers what the addresses of its pages begin with.
   * They are asked for on `files`, as if they lay at the root.
   * The lesson finds again what it had in its local storage for this owner; without one it begins and ends with nothing.
   */
  async begin(files: MessagePort, owner?: StorageOwner): Promise<string> {
    // A player may be closed while its lesson is still being prepared: what comes next waits for that.
    return navigator.locks.request(STEP, async () => {
      this.isClean = false;
      const loader = await this.handOver(owner);
      await loader.order('serve', undefined, files);
      return loader.home;
    });
  }

  /** Leaves nothing of the last lesson, and no page of the origin. */
  async clear(): Promise<void> {
    return navigator.locks.request(STEP, async () => {
      if (this.isClean) return;
      (await this.handOver()).close();
      this.loader = undefined;
      this.isClean = true;
    });
  }

  /** Puts what another version of the app needs there on the phone. This one's stays as it is. */
  async prepareFor(version: string): Promise<void> {
    if (version !== __CONTENT_ORIGIN__) (await Loader.open(await readOrigin(), version)).close();
  }

  /**
   * An endless loop in a lesson stops the loader too, since they share a process. That ends when its last page is taken away,
   * and with it all else that a lesson may hold. So what fails is tried once more with a new loader.
   */
  private async handOver(owner?: StorageOwner): Promise<Loader> {
    const origin = await readOrigin();
    const attempt = async () => {
      this.loader ??= await Loader.open(origin, __CONTENT_ORIGIN__);
      await exchangeStorage(this.loader, owner);
      return this.loader;
    };
    return attempt().catch((error) => {
      if (!this.loader) throw error;
      this.loader.close();
      this.loader = undefined;
      return attempt();
    });
  }
}

async function readOrigin(): Promise<string> {
  const { origin } = new URL(await readBuildValue('CONTENT_ORIGIN'));
  if (origin === location.origin) throw new Error("Foreign code can't run on the app's own origin.");
  return origin;
}

/**
 * What the lesson before has stored is kept on the app's side meanwhile. In this order nothing is lost, and nothing given to
 * another, wherever the app is closed.
 */
async function exchangeStorage(loader: Loader, owner?: StorageOwner): Promise<void> {
  const kept = openKept();
  const holder = await kept.getString(HOLDER, '');
  const entries = holder && (await loader.order('readStorage'));
  if (entries) await kept.putString(holder, JSON.stringify(entries));
  await kept.putString(HOLDER, '');
  await loader.order('reset', owner ? await readKept(kept, owner) : {});
  await kept.putString(HOLDER, owner ? keyOf(owner) : '');
}
