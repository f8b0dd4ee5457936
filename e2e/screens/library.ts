/*
 * Opens a book from the explore page by its name, once the search box is visible and the screen
 * has had its axe check.
 */
import { Screen } from './screen';

export class LibraryScreen extends Screen {
  get landmark() {
    return this.page.locator('app-explore-books').getByRole('searchbox');
  }

  get offlineNotice() {
    return this.page.getByRole('heading', { name: this.app.text('NO_INTERNET_TITLE') });
  }

  hit(name: string) {
    return this.page.locator('app-explore-books').getByRole('button', { name });
  }

  async open(name: string): Promise<void> {
    await this.shown();
    await this.hit(name).click();
  }
}
