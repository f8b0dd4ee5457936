import { expect } from '@playwright/test';
import { Screen } from './screen';

export class TextbookScreen extends Screen {
  /** The one in front. */
  private get root() {
    return this.page.locator('app-collection-detail-qrx:not(.ion-page-hidden)');
  }

  get landmark() {
    return this.root.getByRole('group', { name: this.app.text('KIND_OF_CONTENT') });
  }

  get progress() {
    return this.root.getByRole('progressbar', { name: this.app.text('DOWNLOADING_2') });
  }

  unit(name: string) {
    return this.root.getByRole('button', { name, exact: true });
  }

  /** The row of a lesson. */
  lesson(identifier: string) {
    return this.root.locator(`[id="${identifier}"]`);
  }

  async play(identifier: string): Promise<void> {
    await this.shown();
    await this.lesson(identifier)
      .getByRole('button', { name: `${this.app.text('PLAY')}:` })
      .click();
  }

  /** Plays a lesson of a unit for as long as `work` takes, and comes back to the book. */
  async use(unit: string, identifier: string, work: () => Promise<void>): Promise<void> {
    await this.shown();
    if ((await this.unit(unit).getAttribute('aria-expanded')) === 'false') await this.unit(unit).click();
    await this.play(identifier);
    await work();
    await this.app.player.exit();
    await this.app.lesson.leaveAfterPlay();
    await this.shown();
  }

  /** Shares the book into the browser's downloads. */
  async saveAsFile(): Promise<{ name: string; bytes: Buffer }> {
    await this.shown();
    await this.root.getByRole('button', { name: this.app.text('SHARE') }).click();
    await this.page.getByRole('radio', { name: this.app.text('SAVE_FILE_ON_DEVICE') }).check();
    return this.saveBy(this.button('SAVE'));
  }

  /** Waits for the end of `downloadAll`. */
  async downloaded(): Promise<void> {
    await expect(this.progress).toBeHidden({ timeout: 180_000 });
  }

  async downloadAll(): Promise<void> {
    await this.shown();
    const name = { name: this.app.text('DOWNLOAD'), exact: true };
    await this.root.getByRole('button', name).click();
    // Waited for from before the tap: on a busy machine a small book could be there at the next look.
    await Promise.all([this.progress.waitFor(), this.page.getByRole('dialog').getByRole('button', name).click()]);
  }
}
