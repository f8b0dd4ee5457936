import { expect, type Locator } from '@playwright/test';
import { Screen } from './screen';
import { LoginWindow } from './sign-in';

export class SettingsScreen extends Screen {
  get landmark() {
    return this.page.locator('app-settings').getByRole('button', { name: this.app.text('DATA_SYNC') });
  }

  async open(): Promise<void> {
    await this.app.shell.openFromMenu(this.app.text('SETTINGS'));
    await this.shown();
  }

  /** Agrees to a merge; answers the window in which the second account signs in. */
  async startMerge(): Promise<LoginWindow> {
    await this.button('MERGE_ACCOUNT').click();
    return LoginWindow.openedBy(this.button('ACCOUNT_MERGE_CONFIRMATION_BTN_MERGE'));
  }
}

export class DataSyncScreen extends Screen {
  get landmark() {
    return this.button('SYNC_NOW');
  }

  get lastSync() {
    return this.page.getByText(this.app.text('LAST_SYNC'));
  }

  mode(key: 'OFF' | 'OVER_WIFI' | 'ALWAYS_ON') {
    return this.page.getByRole('radio', { name: this.app.text(key), exact: true });
  }

  async open(): Promise<void> {
    await this.app.settings.open();
    await this.app.settings.landmark.click();
    await this.shown();
  }

  /** From now on the line drops when the server has taken a packet, before its answer is back. */
  async loseAnswers(): Promise<void> {
    await this.page.route('**/data/v1/telemetry', async (route) => {
      await expect(await route.fetch()).toBeOK();
      await route.abort('internetdisconnected');
    });
  }

  /** After `loseAnswers`, which ends with it. */
  async syncWithoutAnswer(): Promise<void> {
    await this.landmark.click();
    await this.app.expectToast(this.app.text('DATA_SYNC_FAILURE'));
    await this.page.unrouteAll({ behavior: 'wait' });
  }
}

export class HelpScreen extends Screen {
  get landmark() {
    return this.page.locator('app-faq-help').getByRole('heading');
  }
}

export class NotificationScreen extends Screen {
  get landmark() {
    return this.page.locator('app-notification').getByRole('heading');
  }

  get rows() {
    return this.page.locator('app-notification ion-item-sliding');
  }

  /** Sends sample messages from the platform's page in another tab, each named by a part of its title. */
  async push(titles: string[], { isTapped = false } = {}): Promise<void> {
    const sender = await this.page.context().newPage();
    await sender.goto('/push');
    await sender.getByRole('checkbox').setChecked(isTapped);
    for (const name of titles) await sender.getByRole('button', { name }).click();
    await this.page.bringToFront();
  }

  /** Slides the row to the left, which shows its bin. */
  async slide(row: Locator): Promise<Locator> {
    const { x, y, width, height } = (await row.boundingBox())!;
    await this.page.mouse.move(x + width - 40, y + height / 2);
    await this.page.mouse.down();
    await this.page.mouse.move(x + width - 160, y + height / 2, { steps: 12 });
    await this.page.mouse.up();
    const bin = row.getByRole('button', { name: this.app.text('DELETE') });
    await expect(bin).toBeVisible();
    return bin;
  }
}
