import { inject } from '@angular/core';
import { CommonUtilService } from '@src/services/common-util.service';
import { whileShown } from './while-shown';

/** What is done sooner needs no loader: it would only flicker. */
const SHORT = 300;

/** A limit that isn't reached: for work that is long but sure to end, such as packing a book. */
export const UNTIL_DONE = 24 * 60 * 60_000;

/** Covers the screen while `work` runs, for `limit` milliseconds at most: half a minute when absent. */
export async function withLoader<T>(commonUtil: CommonUtilService, work: Promise<T>, limit?: number): Promise<T> {
  let isDone = false;
  let loader: HTMLIonLoadingElement | undefined;
  const timer = setTimeout(async () => {
    const created = await commonUtil.getLoader(limit);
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

/**
 * For a page with selects: answers how it loads what they offer. A failure shows a toast, or the select would stay locked
 * without a reason. Call it while the page is created.
 */
export function choiceLoader(): (work: () => Promise<void>) => Promise<void> {
  const commonUtil = inject(CommonUtilService);
  const isShown = whileShown();
  return async (work) => {
    try {
      await withLoader(commonUtil, work());
    } catch (error) {
      console.error('A list to choose from was not loaded', error);
      if (isShown()) commonUtil.showToast('NO_DATA_FOUND');
    }
  };
}
