/*
 * Operates the downloads tab, the list of downloads in progress and the choice of where content is
 * stored. Deleting, cancelling and moving each take two taps, one to ask and one to confirm, and
 * none of them waits for the outcome, so a test has to check that itself.
 */
import { Screen } from './screen';

export class DownloadsScreen extends Screen {
  get landmark() {
    return this.page.locator('app-downloads-header');
  }

  get cards() {
    return this.page.locator('app-downloads-tab').getByRole('group');
  }

  get selectionBar() {
    return this.page.getByRole('dialog', { name: this.app.text('ITEMS_SELECTED') });
  }

  card(name: string) {
    // Matches any card that contains the text, so a name that is part of another finds both.
    return this.cards.filter({ hasText: name });
  }

  async visit(): Promise<void> {
    await this.app.shell.tab(this.app.text('DOWNLOAD_BNAV')).click();
    await this.shown();
  }

  /** From any tab. */
  async open(name: string): Promise<void> {
    await this.visit();
    await this.card(name).getByRole('button', { name }).click();
  }

  async delete(name: string): Promise<void> {
    await this.card(name)
      .getByRole('button', { name: this.app.text('DELETE') })
      .click();
    await this.button('REMOVE').click();
  }
}

export class ActiveDownloadsScreen extends Screen {
  get landmark() {
    return this.page.getByRole('heading', { name: this.app.text('ACTIVE_DOWNLOADS') });
  }

  get rows() {
    return this.page.locator('app-active-downloads').getByRole('group');
  }

  async cancel(index: number): Promise<void> {
    // Counts from 0, and relies on the row having a single button.
    await this.rows.nth(index).getByRole('button').click();
    await this.button('CANCEL_DOWNLOAD').click();
  }
}

export class StorageScreen extends Screen {
  get landmark() {
    return this.page.getByRole('heading', { name: this.app.text('STORAGE_SETTINGS') });
  }

  option(place: 'PHONE' | 'SD_CARD') {
    return this.page.getByRole('radio', { name: this.app.text(place) });
  }

  async moveTo(place: 'PHONE' | 'SD_CARD'): Promise<void> {
    await this.shown();
    await this.option(place).click();
    await this.button('MOVE').click();
  }
}
