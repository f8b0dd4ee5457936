import { test as base, type BrowserContext, expect } from '@playwright/test';
import { App } from './app';

interface Fixtures {
  /** Just installed, and not started yet. */
  app: App;
  /** In the library, as a teacher who has been through the first start. */
  guest: App;
  /** In the library, as a fresh copy of the sample teacher Meera Joshi. */
  signedIn: App;
  /** The guest, with `BOOK` and its lessons on the phone. */
  withBook: App;
  /** Another phone, on which the app is not started yet. */
  secondPhone: App;
  /** Errors that no page has caught. They fail every test, unless it takes them out. */
  pageErrors: string[];
}

export const BOOK = { id: 'sg-ganit8', name: 'गणित: कक्षा 8', lessons: ['parimey', 'madhya'] };

function noteErrors(context: BrowserContext, errors: string[]): void {
  context.on('weberror', (event) => errors.push(event.error().stack || String(event.error())));
}

export const test = base.extend<Fixtures>({
  pageErrors: [
    async ({ context }, use) => {
      const errors: string[] = [];
      noteErrors(context, errors);
      await use(errors);
      expect(errors, 'errors that no page has caught').toEqual([]);
    },
    { auto: true },
  ],
  app: ({ page }, use) => use(new App(page)),
  secondPhone: async ({ browser, baseURL, pageErrors }, use) => {
    const context = await browser.newContext({ baseURL });
    noteErrors(context, pageErrors);
    await use(new App(await context.newPage()));
    await context.close();
  },
  guest: async ({ app }, use) => use(await app.startAs({})),
  signedIn: async ({ app }, use) => use(await app.startAs({ account: 'meera.joshi' })),
  withBook: async ({ app }, use) => use(await app.startAs({ downloaded: [BOOK.id] })),
});

export { expect };
