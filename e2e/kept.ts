import { expect, type Page } from '@playwright/test';

/** Waits until the whole app is on the device, so that it can go on without a connection. */
export async function untilKept(page: Page): Promise<void> {
  const missing = () =>
    new Promise((resolve) => {
      const { controller } = navigator.serviceWorker;
      if (!controller) return resolve('no service worker');
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = ({ data }) => resolve(data.value);
      controller.postMessage({ type: 'missing', values: [] }, [port2]);
    });
  await expect.poll(() => page.evaluate(missing), { timeout: 60_000 }).toEqual([]);
}
