/*
 * Moves between screens by the tab bar and the side menu, and has axe check each place it reaches.
 * `openFromMenu` goes through `openMenu`, so the open menu is checked as well as the screen behind
 * the entry. Unlike the check in `shown`, these run on every call.
 */
import { expect } from '@playwright/test';
import { Screen } from './screen';

/** What stands around the screens: header, side menu and tab bar. */
export class Shell extends Screen {
  get landmark() {
    return this.page.getByRole('tablist');
  }

  get exitQuestion() {
    return this.page.getByText('Do you want to leave the app?');
  }

  tab(name: string) {
    return this.page.getByRole('tab', { name });
  }

  title(name: string) {
    return this.page.locator('app-application-header').getByRole('heading', { name });
  }

  isMenuOpen(): Promise<boolean> {
    return this.page
      .locator('ion-menu')
      .evaluate((menu) => (menu as HTMLElement & { isOpen(): Promise<boolean> }).isOpen());
  }

  async openTab(name: string): Promise<void> {
    await this.tab(name).click();
    await expect(this.tab(name)).toHaveAttribute('aria-selected', 'true');
    await this.app.expectAccessible();
  }

  async openMenu(): Promise<void> {
    await this.page.getByRole('button', { name: this.app.text('HEADER_MENU') }).click();
    await expect.poll(() => this.isMenuOpen()).toBe(true);
    await this.app.expectAccessible();
  }

  async openFromMenu(entry: string): Promise<void> {
    await this.openMenu();
    await this.page.locator('.qv-side-menu').getByText(entry).click();
    await expect(this.button('BACK')).toBeVisible();
    // Ionic keeps this class on a page until it is ready to enter, and axe should not look before
    // that.
    await expect(this.page.locator('.ion-page-invisible')).toHaveCount(0);
    await this.app.expectAccessible();
  }
}
