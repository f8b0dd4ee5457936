import type { Locator } from '@playwright/test';
import { Screen } from './screen';

/** The profile tab of a signed-in user. */
export class ProfileScreen extends Screen {
  get landmark() {
    return this.page.locator('app-profile').getByRole('heading', { level: 1 });
  }

  /** The block under the heading of this key. */
  block(key: string): Locator {
    return this.page.getByRole('region', { name: this.app.text(key) });
  }

  async open(): Promise<void> {
    await this.app.shell.tab(this.app.text('PROFILE_BNAV')).click();
    await this.shown();
  }

  /** Downloads the only certificate, and answers the file as a text. */
  async certificate(): Promise<string> {
    return (await this.saveBy(this.button('DOWNLOAD'))).bytes.toString('latin1');
  }

  async edit(key: string): Promise<void> {
    await this.block(key).getByRole('button').click();
  }

  /** Opens the select with the label of this key on the screen that `edit` has opened, and taps an entry. */
  async choose(key: string, name: string): Promise<void> {
    await this.page.locator('ion-select:not(.select-disabled)', { has: this.select(key) }).click();
    await this.pick(name);
  }
}
