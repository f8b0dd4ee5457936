import { expect, type Locator } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import type { App } from '../app';

/** What a user sees of one screen and can do there. Its actions begin with `shown`, so axe sees every screen of a road. */
export abstract class Screen {
  /** What only this screen shows. */
  abstract readonly landmark: Locator;
  private isChecked = false;

  constructor(protected readonly app: App) {}

  protected get page() {
    return this.app.page;
  }

  /** Waits until the screen is in front. The first time in a test, it is checked with axe. */
  async shown(): Promise<void> {
    await expect(this.landmark).toBeVisible();
    await expect(this.page.locator('.ion-page-invisible')).toHaveCount(0);
    if (!this.isChecked) await this.app.expectAccessible();
    this.isChecked = true;
  }

  /** The button with the text of this key. */
  button(key: string): Locator {
    return this.page.getByRole('button', { name: this.app.text(key), exact: true });
  }

  /** Taps a button that puts a file into the browser's downloads, and answers that file. */
  protected async saveBy(button: Locator): Promise<{ name: string; bytes: Buffer }> {
    const [file] = await Promise.all([this.page.waitForEvent('download'), button.click()]);
    return { name: file.suggestedFilename(), bytes: await readFile(await file.path()) };
  }

  /** The select with the label of this key; its name goes on with what is chosen. */
  select(key: string): Locator {
    return this.page.getByRole('button', { name: new RegExp(`^${this.app.text(key)}`) });
  }

  /** The list of a select that is open. */
  get list(): Locator {
    return this.page.getByRole('alertdialog');
  }

  /** An entry of that list, or else its first. A name ends with a mark that keeps it in order on a page written from the right. */
  entry(name?: string): Locator {
    const named = name ? { name: `${name}\u200e`, exact: true } : {};
    return this.list.getByRole('radio', named).or(this.list.getByRole('checkbox', named)).first();
  }

  get confirmList(): Locator {
    return this.list.getByRole('button', { name: this.app.text('BTN_SUBMIT'), exact: true });
  }

  async pick(name?: string): Promise<void> {
    await this.entry(name).click();
    const list = await this.list.elementHandle();
    await this.confirmList.click();
    // The list of the next select may open by itself.
    await list?.waitForElementState('hidden');
  }
}

/** The page of one lesson or course. Pages of others may lie below it. */
export abstract class ContentScreen extends Screen {
  /** The page's element. */
  protected abstract readonly tag: string;

  protected get root(): Locator {
    return this.page.locator(`${this.tag}:not(.ion-page-hidden)`);
  }

  get title(): Locator {
    return this.root.getByRole('heading', { level: 1 });
  }

  override button(key: string): Locator {
    return this.root.getByRole('button', { name: this.app.text(key), exact: true });
  }

  /** A button of the popup that lies over the page. */
  answer(key: string): Locator {
    return this.page.getByRole('dialog').getByRole('button', { name: this.app.text(key), exact: true });
  }
}
