import { expect } from '@playwright/test';
import { ContentScreen } from './screen';

/** The page of one lesson. */
export class LessonScreen extends ContentScreen {
  protected readonly tag = 'app-content-details';

  get landmark() {
    return this.button('RATE');
  }

  get progress() {
    return this.root.getByRole('progressbar', { name: this.app.text('DOWNLOADING_2') });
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
