import { expect } from '@playwright/test';
import { Screen } from './screen';

/** The page of one lesson. */
export class LessonScreen extends Screen {
  /** The one in front. */
  private get root() {
    return this.page.locator('app-content-details:not(.ion-page-hidden)');
  }

  get landmark() {
    return this.button('RATE');
  }

  get title() {
    return this.root.getByRole('heading', { level: 1 });
  }

  get progress() {
    return this.root.getByRole('progressbar', { name: this.app.text('DOWNLOADING_2') });
  }

  override button(key: string) {
    return this.root.getByRole('button', { name: this.app.text(key), exact: true });
  }

  /** A button of the popup that lies over the page. */
  answer(key: string) {
    return this.page.getByRole('dialog').getByRole('button', { name: this.app.text(key), exact: true });
  }

  /** Opens a lesson's page above the library. */
  async open(identifier: string): Promise<void> {
    await this.app.openAbove('/content-details', { content: { identifier } });
  }

  async play(): Promise<void> {
    await this.shown();
    await this.button('PLAY').click();
  }

  /** The first play on a phone with several users asks whose it is. */
  async playAs(user: string): Promise<void> {
    await this.play();
    await this.answer('CHANGE_USER').click();
    await this.app.users.submit('PLAY', user);
    // The toast with the user's name passes over the lesson's buttons.
    await this.app.player.control('Reload').click({ trial: true });
    await expect(this.page.locator('ion-toast')).toHaveCount(0);
  }

  /** After the player has closed: past the question for a rating, and back from this page. */
  async leaveAfterPlay(): Promise<void> {
    await this.app.player.closed();
    await this.answer('CLOSE').click();
    await expect(this.page.getByRole('dialog')).toHaveCount(0);
    await this.page.keyboard.press('Escape');
  }

  /** Orders it, and doesn't wait for it. */
  async download(tile: 'DOWNLOAD' | 'UPDATE' = 'DOWNLOAD'): Promise<void> {
    await this.shown();
    await this.button(tile).click();
    await this.answer(tile).click();
  }

  async delete(): Promise<void> {
    await this.button('DELETE').click();
    await this.answer('REMOVE').click();
  }
}
