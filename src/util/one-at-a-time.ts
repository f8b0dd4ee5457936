import { inject } from '@angular/core';
import { LoaderService } from '@src/services/loader.service';

/** For the end of work that is done at once, such as saving a file: a double tap would do it twice. */
export const doubleTapOver = () => new Promise<void>((resolve) => setTimeout(resolve, 500));

/**
 * Makes `work` deaf while it runs: a second tap on a button neither saves nor opens anything twice, but shows the loader of
 * what still runs, if that was taken away. Call it while the component or service is created.
 */
export function oneAtATime<Args extends unknown[]>(work: (...args: Args) => Promise<unknown>) {
  const loaders = inject(LoaderService);
  let since: number | undefined;
  return async (...args: Args): Promise<void> => {
    if (since !== undefined) return loaders.remind(since);
    since = performance.now();
    try {
      await work(...args);
    } finally {
      since = undefined;
    }
  };
}
