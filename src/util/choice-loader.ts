import { inject } from '@angular/core';
import { LoaderService } from '@src/services/loader.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { whileShown } from './while-shown';

/**
 * For a page with selects: answers how it loads what they offer, which answers whether that worked. A failure shows a toast,
 * or the select would stay locked without a reason; without `failure`, its text tells of the connection. Call it while the
 * page is created.
 */
export function choiceLoader(failure?: TextKey): (work: () => Promise<void>) => Promise<boolean> {
  const loaders = inject(LoaderService);
  const network = inject(NetworkService);
  const toasts = inject(ToastService);
  const isShown = whileShown();
  return async (work) => {
    try {
      await loaders.withLoader(work());
      return true;
    } catch (error) {
      console.error('A list to choose from was not loaded', error);
      const { isNetworkAvailable } = network.networkInfo();
      const text = failure ?? (isNetworkAvailable ? 'NO_DATA_FOUND' : 'NEED_INTERNET_TO_CHANGE');
      if (isShown()) toasts.showToast(text);
      return false;
    }
  };
}
