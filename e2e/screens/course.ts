import { expect } from '@playwright/test';
import { Screen } from './screen';
import { LoginWindow } from './sign-in';

/** The page of one course. */
export class CourseScreen extends Screen {
  /** The one in front. */
  private get root() {
    return this.page.locator('app-enrolled-course-details-page:not(.ion-page-hidden)');
  }

  get landmark() {
    return this.button('TRAINING_MODULES');
  }

  get title() {
    return this.root.getByRole('heading', { level: 1 });
  }

  get completion() {
    return this.root.getByText(this.app.text('TRAINING_COMPLETED_SUCCESSFULLY'));
  }

  override button(key: string) {
    return this.root.getByRole('button', { name: this.app.text(key), exact: true });
  }

  /** A button of the popup that lies over the page. */
  answer(key: string) {
    return this.page.getByRole('dialog').getByRole('button', { name: this.app.text(key), exact: true });
  }

  percent(value: number) {
    return this.root.getByRole('progressbar', { name: `${value}%`, exact: true });
  }

  /** The name of a module that is done begins with its mark. */
  module(name: string) {
    return this.root.getByRole('heading', { level: 2 }).getByRole('button', { name });
  }

  /** The row of a lesson. */
  lesson(identifier: string) {
    return this.root.locator(`[id="${identifier}"]`);
  }

  async join(): Promise<void> {
    await this.shown();
    await this.button('JOIN_TRAINING').click();
  }

  /** From the prompt that a guest meets when she has chosen a batch. */
  async signIn(userName: string): Promise<void> {
    const opened = this.page.waitForEvent('popup');
    await this.answer('OVERLAY_SIGN_IN').click();
    await new LoginWindow(await opened).submit(userName);
  }

  async downloadAll(): Promise<void> {
    await this.button('DOWNLOAD').click();
    await this.answer('DOWNLOAD').click();
    await expect(this.button('DOWNLOAD')).toBeHidden({ timeout: 60_000 });
    await expect(this.root.locator('app-qv-download-popup')).toHaveCount(0);
  }

  /** Opens the lesson's page, and plays it from there. */
  async play(module: string, identifier: string): Promise<void> {
    await this.shown();
    if ((await this.module(module).getAttribute('aria-expanded')) === 'false') await this.module(module).click();
    await this.lesson(identifier).getByRole('button').click();
    await this.app.lesson.play();
  }

  /** After the player has closed: past the question for a rating, and the lesson's page. */
  async comeBack(): Promise<void> {
    const { lesson, player } = this.app;
    await player.closed();
    await lesson.answer('CLOSE').click();
    await expect(this.page.getByRole('dialog')).toHaveCount(0);
    await this.page.keyboard.press('Escape');
    await this.shown();
  }

  async leave(): Promise<void> {
    await this.button('MORE').click();
    await this.answer('UNENROLL_FROM_COURSE').click();
    await this.answer('CONFIRM').click();
    await expect(this.button('JOIN_TRAINING')).toBeVisible();
  }
}
