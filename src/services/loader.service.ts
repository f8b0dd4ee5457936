import { inject, Injectable } from '@angular/core';
import { LoadingController } from '@ionic/angular/loading-controller';
import { TextService } from './text.service';

/** What is done sooner needs no loader: it would only flicker. */
const SHORT = 300;
const THIRTY_SECONDS = 30_000;

/** A limit that isn't reached: for work that is long but sure to end, such as packing a book. */
export const UNTIL_DONE = 24 * 60 * 60_000;

/** Covers the screen while the user has to wait. */
@Injectable({ providedIn: 'root' })
export class LoaderService {
  private readonly loaders = inject(LoadingController);
  private readonly texts = inject(TextService);

  /** Covers the screen while `work` runs, for `limit` milliseconds at most: half a minute when absent. */
  async withLoader<T>(work: Promise<T>, limit?: number): Promise<T> {
    let isDone = false;
    let loader: HTMLIonLoadingElement | undefined;
    const timer = setTimeout(async () => {
      const created = await this.getLoader(limit);
      if (isDone) return created.remove();
      loader = created;
      await loader.present();
      if (isDone) await loader.dismiss();
    }, SHORT);
    try {
      return await work;
    } finally {
      isDone = true;
      clearTimeout(timer);
      await loader?.dismiss();
    }
  }

  /** A loader for the caller to present and dismiss; it closes by itself after `duration` milliseconds. */
  getLoader(duration?: number, message?: string): Promise<HTMLIonLoadingElement> {
    return this.loaders.create({
      message,
      duration: duration || THIRTY_SECONDS,
      spinner: 'crescent',
      htmlAttributes: { 'aria-label': message ?? this.texts.translateMessage('LOADING') },
      cssClass: message ? 'custom-loader-message-class' : 'custom-loader-class',
    });
  }
}
