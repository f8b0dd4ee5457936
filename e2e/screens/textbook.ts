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

  async downloadAll(): Promise<void> {
    await this.shown();
    const name = { name: this.app.text('DOWNLOAD'), exact: true };
    await this.root.getByRole('button', name).click();
    await this.page.getByRole('dialog').getByRole('button', name).click();
  }
}
