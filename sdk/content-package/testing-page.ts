import { afterAll, vi } from 'vitest';
import type { SdkConfig } from '../config';
import type * as testing from './testing';

let frame: HTMLIFrameElement;
afterAll(() => frame?.remove());

/** Starts the device on a page of its own, which `prepare` may arrange before; a page that is there is killed. */
export async function startPage(sdkConfig: SdkConfig, name: string, prepare?: (page: Window) => void) {
  frame?.remove();
  frame = document.createElement('iframe');
  const module = new URL('./testing.ts', import.meta.url).href;
  // Vitest sends every `import()` through a helper, which only its own page has.
  frame.srcdoc = `<script type="module">
    import * as testing from '${module}';
    window.__vitest_browser_runner__ = { wrapDynamicImport: (load) => load() };
    window.testing = testing;
  </script>`;
  document.body.append(frame);
  const page = frame.contentWindow as Window & { testing?: typeof testing };
  // What a former page still does must not take the next one away.
  const kill = frame.remove.bind(frame);
  const { Device, ...phone } = await vi.waitUntil(() => page.testing);
  prepare?.(page);
  const startDevice = () => Device.start(sdkConfig, name);
  const device = await startDevice();

  /** Kills the page when it is about to do this with arguments that `isMeant` accepts. */
  const killAt = <T extends object>(owner: T, operation: keyof T, isMeant = (..._args: never[]) => true) =>
    new Promise<void>((resolve) => {
      const original = (owner[operation] as (...args: never[]) => unknown).bind(owner);
      owner[operation] = ((...args: never[]) => {
        if (!isMeant(...args)) return original(...args);
        kill();
        resolve();
        return new Promise(() => undefined);
      }) as never;
    });
  return { device, startDevice, killAt, window: page as Window & typeof globalThis, ...phone };
}
export type Page = Awaited<ReturnType<typeof startPage>>;
