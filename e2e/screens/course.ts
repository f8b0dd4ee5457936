import { expect } from '@playwright/test';
import type { UpdateContentStateRequest } from '../../sdk';
import type { Assessment } from '../../sdk/course/course-requests';
import { ContentScreen } from './screen';
import { LoginWindow } from './sign-in';

/** The page of one course. */
export class CourseScreen extends ContentScreen {
  protected readonly tag = 'app-enrolled-course-details-page';

  get landmark() {
    return this.button('TRAINING_MODULES');
  }

  get completion() {
    return this.root.getByText(this.app.text('TRAINING_COMPLETED_SUCCESSFULLY'));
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
    const login = await LoginWindow.openedBy(this.answer('OVERLAY_SIGN_IN'));
    await login.submit(userName);
  }

  async downloadAll(): Promise<void> {
    await this.button('DOWNLOAD').click();
    // The button alone doesn't tell: it counts as hidden while the question still lies over the page.
    const progress = this.root.locator('app-qv-download-popup');
    // Waited for from before the tap: on a busy machine a small course could be there at the next look.
    await Promise.all([progress.waitFor({ state: 'attached' }), this.answer('DOWNLOAD').click()]);
    await expect(progress).toHaveCount(0, { timeout: 60_000 });
    await expect(this.button('DOWNLOAD')).toBeHidden();
  }

  /** Opens the lesson's page, and plays it from there. */
  async play(module: string, identifier: string): Promise<void> {
    await this.shown();
    if ((await this.module(module).getAttribute('aria-expanded')) === 'false') await this.module(module).click();
    await this.lesson(identifier).getByRole('button').click();
    await this.app.lesson.play();
  }

  /** Reads a PDF of a single page to its end, and comes back. */
  async readSheet(): Promise<void> {
    const { player } = this.app;
    await expect(player.frame.locator('.page canvas').first()).toBeVisible();
    await player.control('Next').click();
    await this.leaveEndPage();
  }

  /** Up to this second, and comes back by the player's menu. */
  async watchFilm(second: number): Promise<void> {
    await this.app.player.watchUntil(second);
    await this.app.player.exit();
    await this.comeBack();
  }

  async leaveEndPage(): Promise<void> {
    await this.app.player.endPage.getByRole('button', { name: 'Exit' }).click();
    await this.comeBack();
  }

  /** After the player has closed. */
  async comeBack(): Promise<void> {
    await this.app.lesson.leaveAfterPlay();
    await this.shown();
  }

  /** To the tab of the courses. */
  async back(): Promise<void> {
    await this.page.keyboard.press('Escape');
    await this.app.courses.shown();
  }

  /** The progress and the answers that the platform accepts from now on. */
  watchPlatform() {
    const received = { states: [] as UpdateContentStateRequest[], attempts: [] as Assessment[] };
    this.page.context().on('response', (response) => {
      if (!response.url().endsWith('/content/state/update') || !response.ok()) return;
      const { contents = [], assessments = [] } = response.request().postDataJSON().request;
      received.states.push(...contents);
      received.attempts.push(...assessments);
    });
    return received;
  }

  async leave(): Promise<void> {
    await this.button('MORE').click();
    await this.answer('UNENROLL_FROM_COURSE').click();
    await this.answer('CONFIRM').click();
    await expect(this.button('JOIN_TRAINING')).toBeVisible();
  }
}
