import { customTabs, openBrowser, type BrowserWindow } from '@platform/browser';
import { WindowClosedError } from '@platform/browser/types';
import { captureFrom, type Capture, type Values } from './return-rules';
import { InterruptError, NoInappbrowserSessionAssertionFailError, type WebviewReturnRule } from './types';

export interface WebviewPage {
  host: string;
  path: string;
  params: Values;
}

/** Drives the window in which the platform's sign-in pages run: one at a time. */
export class WebviewRunner {
  private inAppBrowser?: BrowserWindow;

  constructor(private readonly phone = { openBrowser, customTabs }) {}

  static buildUrl({ host, path, params }: WebviewPage): string {
    const query = new URLSearchParams(params).toString().replaceAll('+', '%20');
    return `${host}${path}?${query}`;
  }

  launchWebview(page: WebviewPage): void {
    const options = 'zoom=no,clearcache=yes,clearsessioncache=yes,cleardata=yes';
    const browser = this.phone.openBrowser(WebviewRunner.buildUrl(page), '_blank', options);
    browser.onExit(() => (this.inAppBrowser = undefined));
    this.inAppBrowser = browser;
  }

  redirectTo(page: WebviewPage): void {
    this.browser.navigate(WebviewRunner.buildUrl(page));
  }

  closeWebview(): void {
    this.browser.close();
    this.inAppBrowser = undefined;
  }

  /** Whether the window tells of pages at this origin: a way that ends on another one never comes to an end here. */
  tellsOf(host: string): boolean {
    return this.browser.tellsOf(host);
  }

  /** Waits for the first page that fulfils one of the rules. Fails with `InterruptError` when the user closes the window. */
  capture(rules: WebviewReturnRule[]): Promise<Capture> {
    const browser = this.browser;
    return new Promise<Capture>((resolve, reject) => {
      const stopLoads = browser.onLoadStart((address) => {
        const capture = captureFrom(address, rules);
        if (capture) end(() => resolve(capture));
      });
      const stopExit = browser.onExit(() => end(() => reject(new InterruptError('The sign-in window was closed'))));
      const end = (settle: () => void) => {
        stopLoads();
        stopExit();
        settle();
      };
    });
  }

  /**
   * Opens an address outside the app's own window. Answers the query of the address that ended the flow; fails with
   * `InterruptError` when the user closes the tab.
   */
  async launchCustomTab(address: string): Promise<Values> {
    const { customTabs } = this.phone;
    const returned = (await customTabs.isAvailable())
      ? customTabs.launch(address)
      : customTabs.launchInBrowser(address);
    const query = await returned.catch((error) => {
      throw error instanceof WindowClosedError ? new InterruptError(error.message) : error;
    });
    return Object.fromEntries(new URLSearchParams(query));
  }

  private get browser(): BrowserWindow {
    if (!this.inAppBrowser) throw new NoInappbrowserSessionAssertionFailError('InAppBrowser Session not found');
    return this.inAppBrowser;
  }
}
