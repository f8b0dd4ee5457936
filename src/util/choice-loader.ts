import { inject } from '@angular/core';
import { LoaderService } from '@src/services/loader.service';
import { ToastService } from '@src/services/toast.service';
import { whileShown } from './while-shown';

/**
 * For a page with selects: answers how it loads what they offer. A failure shows a toast, or the select would stay locked
 * without a reason. Call it while the page is created.
 */
export function choiceLoader(): (work: () => Promise<void>) => Promise<void> {
  const loaders = inject(LoaderService);
  const toasts = inject(ToastService);
  const isShown = whileShown();
  return async (work) => {
    try {
      await loaders.withLoader(work());
    } catch (error) {
      console.error('A list to choose from was not loaded', error);
      if (isShown()) toasts.showToast('NO_DATA_FOUND');
    }
  };
}
