import { Screen } from './screen';

export class SearchScreen extends Screen {
  private get root() {
    return this.page.locator('app-search');
  }

  get landmark() {
    return this.root.getByRole('searchbox');
  }

  get hits() {
    return this.root.locator('.hit');
  }

  /** The line above the results, or the notice that there are none. */
  get status() {
    return this.root.getByRole('status');
  }

  get suggestions() {
    return this.rowsOf('SEARCH_SUGGESTIONS');
  }

  get history() {
    return this.rowsOf('RECENT_SEARCHES');
  }

  /** From the tab in front. */
  async open(): Promise<void> {
    await this.page
      .locator('app-application-header')
      .getByRole('button', { name: this.app.text('HEADER_SEARCH') })
      .click();
    await this.shown();
  }

  /** Doesn't wait for the answer. */
  async search(words: string): Promise<void> {
    await this.landmark.fill(words);
    await this.landmark.press('Enter');
  }

  private rowsOf(key: string) {
    return this.root.getByRole('list', { name: this.app.text(key) }).getByRole('listitem');
  }
}

/** The facets of a search. */
export class FiltersScreen extends Screen {
  get landmark() {
    return this.button('APPLY_FILTER');
  }

  box(name: string) {
    return this.page.getByRole('checkbox', { name, exact: true });
  }

  async open(): Promise<void> {
    await this.button('FILTER').click();
    await this.shown();
  }

  /** Ticks these values of the facet with the label of this key. */
  async tick(key: string, ...names: string[]): Promise<void> {
    await this.select(key).click();
    for (const name of names) await this.box(name).check();
    await this.button('CONFIRM').click();
    await this.page.locator('ion-popover').waitFor({ state: 'detached' });
  }

  async apply(): Promise<void> {
    await this.landmark.click();
    await this.app.search.shown();
  }
}
