/*
 * Walks through the screens of the first start: language, role, permission, class and district.
 * Each step waits for its own screen before it acts, so a test can call them one after another,
 * and the defaults give the shortest way through.
 */
import { expect } from '@playwright/test';
import { Screen } from './screen';

export class LanguageScreen extends Screen {
  get landmark() {
    return this.option('English');
  }

  option(name: string) {
    return this.page.getByRole('radio', { name });
  }

  /** Only previews it. */
  async tap(name: string, code: string): Promise<void> {
    await this.shown();
    await this.option(name).click();
    // Name and code aren't checked against each other, so callers have to pass a matching pair.
    this.app.language = code;
  }

  async choose(name = 'English', code = 'en'): Promise<void> {
    await this.tap(name, code);
    await this.button('CONTINUE').click();
  }
}

export class RoleScreen extends Screen {
  get landmark() {
    return this.option('SGT');
  }

  get continue() {
    // Takes whatever button the page has, so it relies on there being just one.
    return this.page.locator('page-user-type-selection').getByRole('button');
  }

  option(name: string) {
    return this.page.getByRole('radio', { name });
  }

  async tap(role: string): Promise<void> {
    await this.shown();
    // The exact text keeps out roles whose names merely contain this one.
    await this.page.getByText(role, { exact: true }).click();
  }

  async choose(role = 'SGT'): Promise<void> {
    await this.tap(role);
    await this.continue.click();
  }
}

export class PermissionScreen extends Screen {
  get landmark() {
    return this.button('GRANT_ACCESS');
  }

  async skip(): Promise<void> {
    await this.shown();
    await this.button('NOT_NOW').click();
  }
}

/** Board, medium and class. It begins with the offer to scan a code instead. */
export class ClassScreen extends Screen {
  get landmark() {
    return this.button('SCAN_TAP');
  }

  /** What isn't named is the first of its list. */
  async choose(board?: string, medium?: string, grade?: string): Promise<void> {
    // The board comes first and by itself, because its list is opened directly, while CONTINUE
    // opens the other two.
    await this.chooseBoard(board);
    await this.chooseTheRest(medium, grade);
  }

  async chooseBoard(board?: string): Promise<void> {
    await this.shown();
    await this.select('BOARD').click();
    await this.pick(board);
    await this.app.expectAccessible();
  }

  async chooseTheRest(medium?: string, grade?: string): Promise<void> {
    for (const [label, name] of [
      ['MEDIUM', medium],
      ['CLASS', grade],
    ] as const) {
      // A list may not be ready until the choice before it is made. In all CONTINUE is tapped
      // three times: for the medium, for the class, and to leave the screen.
      await expect(this.select(label)).toBeEnabled();
      // Each tap leads to what is still to be chosen.
      await this.button('CONTINUE').click();
      await this.pick(name);
    }
    await this.button('CONTINUE').click();
  }
}

export class DistrictScreen extends Screen {
  get landmark() {
    return this.page.getByRole('heading', { name: this.app.text('YOUR_LOCATION') });
  }

  async chooseState(name: string): Promise<void> {
    await this.shown();
    await expect(this.select('STATE')).toBeEnabled();
    await this.page.locator('app-district-mapping ion-select').first().click();
    await this.pick(name);
  }

  async choose(state: string, district: string): Promise<void> {
    // Only chooses; submit() is a separate step, and also works for tests that choose nothing
    // here.
    await this.chooseState(state);
    // The districts open by themselves.
    await this.pick(district);
  }

  async submit(): Promise<void> {
    await this.shown();
    await this.button('BTN_SUBMIT').click();
  }
}
