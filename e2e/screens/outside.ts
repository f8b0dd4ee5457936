import { expect } from '@playwright/test';
import { Screen } from './screen';

/** The popover for a package from another app, and the ways on which links and files come from outside. */
export class Outside extends Screen {
  get landmark() {
    return this.page.getByRole('dialog', { name: this.app.text('LOAD_FILE') });
  }

  async load(): Promise<void> {
    await this.shown();
    await this.button('LOAD').click();
  }

  /** Tells the app that it was installed, and waits until it has asked for what that makes it keep. */
  async install(): Promise<void> {
    const hasAsked = async () => {
      dispatchEvent(new Event('appinstalled'));
      return !!(await caches.match('/player-on-demand')) && !!(await caches.match('/scanner'));
    };
    await expect.poll(() => this.page.evaluate(hasAsked), { timeout: 60_000 }).toBe(true);
  }

  /** The bytes of a file that the sample platform offers. */
  async sample(name: string): Promise<number[]> {
    return [...(await (await this.page.request.get(`/samples/${name}`)).body())];
  }

  async drop(name: string, bytes: number[]): Promise<void> {
    const dataTransfer = await this.page.evaluateHandle(carrying, { name, bytes });
    const isTaken = (dataTransfer: DataTransfer) =>
      !dispatchEvent(new DragEvent('drop', { dataTransfer, cancelable: true }));
    // The app listens from a moment after its first screen on.
    await expect.poll(() => dataTransfer.evaluate(isTaken)).toBe(true);
  }

  /** Posts a file to the manifest's share target, as the phone does for another app. The app starts anew with it. */
  async share(name: string, bytes: number[]): Promise<void> {
    const transfer = await this.page.evaluateHandle(carrying, { name, bytes });
    const started = this.page.waitForEvent('load');
    await transfer.evaluate(async ({ files }) => {
      const { href } = document.querySelector<HTMLLinkElement>('link[rel=manifest]')!;
      const { params, ...target } = (await (await fetch(href)).json()).share_target;
      const form = Object.assign(document.createElement('form'), target);
      form.append(Object.assign(document.createElement('input'), { type: 'file', name: params.files[0].name, files }));
      document.body.append(form);
      form.submit();
    });
    await started;
  }

  /** Opens an address in a second tab, which hands it to the app and says so. */
  async openInSecondTab(address: string): Promise<void> {
    const tab = await this.page.context().newPage();
    await tab.goto(address);
    await expect(tab.getByRole('alert')).toContainText(this.app.text('OPENED_ELSEWHERE'));
    await tab.close();
  }

  /** The folders of the received files that the device still holds. */
  copies(): Promise<string[]> {
    return this.page.evaluate(async () => {
      let folder = await navigator.storage.getDirectory();
      for (const name of ['device', 'internal', 'cache', 'inbox']) folder = await folder.getDirectoryHandle(name);
      const names = [];
      for await (const name of folder.keys()) names.push(name);
      return names;
    });
  }
}

function carrying({ name, bytes }: { name: string; bytes: number[] }): DataTransfer {
  const transfer = new DataTransfer();
  transfer.items.add(new File([new Uint8Array(bytes)], name, { type: 'application/octet-stream' }));
  return transfer;
}
