import { expect } from '@playwright/test';
import { Screen } from './screen';

/** The camera's picture, over the whole app. */
export class ScannerScreen extends Screen {
  get landmark() {
    return this.page.getByRole('dialog', { name: this.app.text('SCAN_QR_CODE') });
  }

  /** Before the app starts. Answers how to ask whether each camera that it has opened is still on. */
  async watchCameras(): Promise<() => Promise<boolean[]>> {
    await this.page.context().addInitScript(() => {
      const streams: MediaStream[] = [];
      const open = navigator.mediaDevices?.getUserMedia.bind(navigator.mediaDevices);
      Object.assign(navigator.mediaDevices ?? {}, {
        getUserMedia: (wanted: MediaStreamConstraints) => open(wanted).then((stream) => (streams.push(stream), stream)),
      });
      Object.assign(window, { camerasOn: () => streams.map(({ active }) => active) });
    });
    return () => this.page.evaluate('camerasOn()');
  }

  /** Closes the alert about a code that leads nowhere. */
  async dismiss(heading: string): Promise<void> {
    const alert = this.page.getByRole('dialog', { name: this.app.text(heading) });
    await alert.getByRole('button', { name: this.app.text('OKAY') }).click();
    await expect(alert).toHaveCount(0);
  }
}

/** The lessons of the unit that a code points at. */
export class ScanResultScreen extends Screen {
  get landmark() {
    return this.page.getByRole('heading', { name: this.app.text('RESULTS') });
  }

  get cards() {
    return this.page.getByRole('article');
  }

  card(name: string) {
    return this.page.getByRole('article', { name });
  }

  /** By the path above the card of this lesson. */
  async openBookAt(name: string): Promise<void> {
    await this.shown();
    await this.card(name).getByRole('button', { name: '>' }).click();
  }

  async play(name: string): Promise<void> {
    await this.shown();
    await this.card(name)
      .getByRole('button', { name: this.app.text('PLAY'), exact: true })
      .click();
  }
}
