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
