/*
 * Takes a guest through sign-in: the card opens the platform's window as a popup, its form is
 * filled there, and the terms and the teacher's state and id are answered in the app's own page.
 * `LoginWindow` wraps the popup's page and is no `Screen`, so it has no `shown` and no axe check.
 */
import { expect, type Locator, type Page } from '@playwright/test';
import { PASSWORD } from '../../sample-platform/data/accounts';
import { Screen } from './screen';

/** The card that invites a guest to sign in, and the platform's window that it opens. */
export class SignInCard extends Screen {
  get landmark() {
    // Hidden copies of the card are left out, as a click on a locator with several matches fails.
    return this.page.locator('app-sign-in-card').getByRole('button').filter({ visible: true });
  }

  /** A fresh copy of a sample account; answers its user name. */
  async newAccount(like: string): Promise<string> {
    return (await (await this.page.request.post('/_test/accounts', { data: { like } })).json()).userName;
  }

  async openWindow(): Promise<LoginWindow> {
    await this.shown();
    return LoginWindow.openedBy(this.landmark);
  }

  async signIn(userName: string): Promise<void> {
    await (await this.openWindow()).submit(userName);
  }
}

export class LoginWindow {
  constructor(readonly page: Page) {}

  static async openedBy(button: Locator): Promise<LoginWindow> {
    // Waited for from before the click, or a popup that opens at once would be missed.
    const opened = button.page().waitForEvent('popup');
    await button.click();
    return new LoginWindow(await opened);
  }

  get userName() {
    return this.page.getByLabel('User name');
  }

  /**
   * Returns without waiting for the window to close, so the caller must wait for what the app
   * shows next.
   */
  async submit(userName: string, password = PASSWORD): Promise<void> {
    await this.userName.fill(userName);
    await this.page.getByLabel('Password').fill(password);
    // The app may close the window before the click has ended.
    await this.page.getByRole('button', { name: 'Sign in' }).click({ noWaitAfter: true });
  }
}

export class TermsScreen extends Screen {
  get landmark() {
    return this.page.getByRole('checkbox', { name: this.app.text('I_AGREE_TO_TNC') });
  }

  async accept(): Promise<void> {
    await this.shown();
    // The terms stand in a frame of their own; their heading proves that they have loaded before
    // the box is ticked.
    await expect(this.page.getByTitle('terms-and-condition').contentFrame().getByRole('heading')).toHaveText(
      'Terms of use',
    );
    await this.landmark.click();
    await this.button('CONTINUE').click();
  }
}

export class TeacherIdPopup extends Screen {
  get landmark() {
    return this.page.getByRole('dialog', { name: 'Your state' });
  }

  async confirm(state: string): Promise<void> {
    await this.shown();
    await this.button('YES').click();
    await this.button('SELECT_YOUR_STATE').click();
    await this.landmark.getByRole('button', { name: state }).click();
  }

  /**
   * Comes after `confirm`, which has waited for the popup.
   */
  async submit(id: string): Promise<void> {
    await this.landmark.getByLabel('Your teacher id').fill(id);
    await this.button('BTN_SUBMIT').click();
  }
}
