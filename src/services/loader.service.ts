import { inject, Injectable } from '@angular/core';
import { LoadingController } from '@ionic/angular/loading-controller';
import { backButton, BackPriority } from '@platform/back-button';
import { filter, merge } from 'rxjs';
import { NavigationService } from './navigation.service';
import { TextService } from './text.service';

/** What is done sooner needs no loader: it would only flicker. */
const SHORT = 300;
/** How long a loader stays when nobody closes it. */
export const THIRTY_SECONDS = 30_000;

/** A limit that isn't reached: for work that is long but sure to end, such as packing a book. */
export const UNTIL_DONE = 24 * 60 * 60_000;

/** Work that the user waits for. */
interface Wait {
  since: number;
  limit?: number;
  message?: string;
  /** Called when the user goes back. */
  leave?: () => void;
  loader?: HTMLIonLoadingElement;
  /** The loader has gone before the work has ended. */
  isUncovered?: boolean;
}

/**
 * Covers the screen while the user has to wait. The back button leads out of a wait, and a further tap on what still runs
 * covers the screen again.
 */
@Injectable({ providedIn: 'root' })
export class LoaderService {
  private readonly loaders = inject(LoadingController);
  private readonly navigation = inject(NavigationService);
  private readonly texts = inject(TextService);
  private readonly waits = new Set<Wait>();

  /**
   * Covers the screen while `work` runs, for `limit` milliseconds at most: half a minute when absent. Going back only
   * uncovers it: the caller gets the answer all the same.
   */
  withLoader<T>(work: Promise<T>, limit?: number): Promise<T> {
    return this.waitFor(work, { since: performance.now(), limit });
  }

  /** The same for what only leads on, such as to another page: when the user goes back, it answers nothing, at once. */
  untilBack<T>(work: Promise<T>, message?: string): Promise<T | undefined> {
    let leave!: () => void;
    const left = new Promise<undefined>((resolve) => (leave = () => resolve(undefined)));
    return this.waitFor(Promise.race([work, left]), { since: performance.now(), message, leave });
  }

  /** Covers the screen again if the loader of anything that has begun since then has gone before its work. */
  remind(since: number): void {
    for (const wait of this.waits) if (wait.isUncovered && wait.since >= since) void this.cover(wait);
  }

  /**
   * A loader for the caller to present and dismiss. It closes by itself after `duration` milliseconds, and when the user goes
   * back, unless `onBack` does something else then.
   */
  async getLoader(
    duration?: number,
    message?: string,
    onBack: (loader: HTMLIonLoadingElement) => unknown = (loader) => loader.dismiss(),
  ): Promise<HTMLIonLoadingElement> {
    const loader = await this.loaders.create({
      message,
      duration: duration || THIRTY_SECONDS,
      spinner: 'crescent',
      htmlAttributes: { 'aria-label': message ?? this.texts.translateMessage('LOADING') },
      cssClass: message ? 'custom-loader-message-class' : 'custom-loader-class',
    });
    loader.addEventListener('ionLoadingWillPresent', () => {
      const stop = backButton.subscribeWithPriority(BackPriority.OVERLAY, () => void onBack(loader));
      // While it fades, a second press is still meant for it.
      void loader.onDidDismiss().then(stop);
    });
    return loader;
  }

  private async waitFor<T>(work: Promise<T>, wait: Wait): Promise<T> {
    this.waits.add(wait);
    const timer = setTimeout(() => this.cover(wait), SHORT);
    const uncover = async () => {
      clearTimeout(timer);
      this.waits.delete(wait);
      await wait.loader?.dismiss();
    };
    // Neither the page below nor the next user has anything to wait for.
    const { leaving$, rebuilding$ } = this.navigation;
    const leaving = merge(leaving$.pipe(filter(() => this.navigation.isGoingBack)), rebuilding$).subscribe(uncover);
    try {
      return await work;
    } finally {
      leaving.unsubscribe();
      await uncover();
    }
  }

  private async cover(wait: Wait): Promise<void> {
    wait.isUncovered = false;
    const loader = await this.getLoader(wait.limit, wait.message, (shown) => {
      wait.leave?.();
      return shown.dismiss();
    });
    if (!this.waits.has(wait)) return loader.remove();
    wait.loader = loader;
    void loader.onWillDismiss().then(() => (wait.isUncovered = true));
    await loader.present();
    if (!this.waits.has(wait)) await loader.dismiss();
  }
}
