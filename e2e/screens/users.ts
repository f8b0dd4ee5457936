import { expect, type Locator } from '@playwright/test';
import { Screen } from './screen';

/** A screen that lists users or groups. */
abstract class ListScreen extends Screen {
  /** The page's element. */
  protected abstract readonly tag: string;

  protected get root() {
    return this.page.locator(this.tag);
  }

  get landmark() {
    return this.root.locator('ion-content');
  }

  get names() {
    return this.root.locator('app-user-row .name');
  }

  override button(key: string) {
    return this.root.getByRole('button', { name: this.app.text(key), exact: true });
  }

  /** Selects, ticks or opens it. */
  row(name: string): Locator {
    const named = { name: new RegExp(`^${name} `) };
    return this.root.getByRole('button', named).or(this.root.getByRole('checkbox', named));
  }

  /** Taps these rows, and then the button at the foot. */
  async submit(key: string, ...names: string[]): Promise<void> {
    await this.shown();
    for (const name of names) await this.row(name).click();
    await this.root
      .locator('ion-footer')
      .getByRole('button', { name: this.app.text(key).replace('{{%s}}', `(${names.length})`) })
      .click();
  }

  /** Taps an entry in the menu of a row, or else in that of the page. */
  async fromMenu(key: string, name?: string): Promise<void> {
    await this.shown();
    const more = this.app.text('MORE');
    await this.root.getByRole('button', { name: name ? `${more}: ${name}` : more, exact: true }).click();
    await this.answer(key);
  }

  /** Taps a button of the menu or question that is open. */
  async answer(key: string): Promise<void> {
    const button = this.page.getByRole('dialog').getByRole('button', { name: this.app.text(key), exact: true });
    await button.click();
    await expect(button).toHaveCount(0);
  }
}

/** The users and groups of the device, and the forms that open from there. */
export class UsersScreen extends ListScreen {
  protected readonly tag = 'app-user-and-groups';

  /** By its address: no menu leads there. */
  async open(): Promise<void> {
    await this.app.start('/user-and-groups');
    await this.shown();
  }

  async openGroup(name: string): Promise<void> {
    await this.shown();
    await this.button('GROUPS').click();
    await this.row(name).click();
  }

  async createGroup(name: string, ...members: string[]): Promise<void> {
    await this.button('GROUPS').click();
    await this.submit('CREATE_NEW_GROUP');
    await this.app.groupForm.submit('NEXT', name);
    await this.app.members.submit('CREATE_GROUP', ...members);
    await expect(this.row(name)).toBeVisible();
  }

  /** A pupil of class 8, whose board, medium and class are chosen one by one. */
  async createFirstPupil(name: string): Promise<void> {
    const { profile } = this.app;
    await this.submit('CREATE_NEW_USER');
    await this.answer('CANCEL');
    await this.page.getByRole('textbox').fill(name);
    await profile.choose('BOARD', 'Vasantpur State Board');
    await profile.choose('MEDIUM_OF_INSTRUCTION', 'English');
    await profile.choose('CLASS', 'Class 8');
    await profile.button('SAVE').click();
  }

  /** A pupil in the class of the user who was made last. */
  async createPupil(name: string): Promise<void> {
    await this.submit('CREATE_NEW_USER');
    await this.answer('OKAY');
    const form = this.page.locator('app-guest-edit');
    await form.getByRole('textbox').fill(name);
    await form.getByRole('button', { name: this.app.text('SAVE') }).click();
    await expect(form).toHaveCount(0);
  }
}

/** The name, board and class of a group. */
export class GroupFormScreen extends Screen {
  get landmark() {
    return this.page.getByRole('textbox', { name: this.app.text('GROUP_NAME') });
  }

  async submit(key: 'NEXT' | 'SAVE', name: string): Promise<void> {
    await this.shown();
    await this.landmark.fill(name);
    await this.button(key).click();
  }
}

export class GroupScreen extends ListScreen {
  protected readonly tag = 'app-group-details';

  get title() {
    return this.root.getByRole('heading', { level: 1 });
  }
}

/** The choice of a group's members: the first ones, those to add or those to remove. */
export class MembersScreen extends ListScreen {
  protected readonly tag = ':is(app-group-members, app-add-or-remove-group-user)';
}

export class ShareUsersScreen extends ListScreen {
  protected readonly tag = 'app-share-user-and-groups';

  /** Shares these users and groups into the browser's downloads. */
  async save(...names: string[]): Promise<{ name: string; bytes: Buffer }> {
    await this.submit('SHARE', ...names);
    return this.saveBy(this.page.getByRole('button', { name: this.app.text('SAVE_FILE_ON_DEVICE') }));
  }
}
