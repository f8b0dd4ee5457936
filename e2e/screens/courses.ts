/*
 * Finds and operates the tab of courses, the page of a course's batches and the popup for a batch
 * that has ended. Sections and buttons are mostly found by the app's own texts, and joining or
 * choosing a batch first waits for its screen.
 */
import { expect } from '@playwright/test';
import { Screen } from './screen';

export class CoursesScreen extends Screen {
  get landmark() {
    return this.page.locator('app-courses qv-course-cards-hlist').first();
  }

  /** The row of cards with this title. */
  row(title: string) {
    return this.page.locator('app-courses').getByRole('group', { name: title });
  }

  /**
   * Looks only inside the named row, so the same course in another row doesn't make the match
   * ambiguous.
   */
  card(section: string, name: string) {
    return this.row(section).getByRole('button', { name });
  }

  myCourse(name: string) {
    return this.card(this.app.text('COURSES_IN_PROGRESS'), name);
  }

  /** From any tab. */
  async openTab(): Promise<void> {
    await this.app.shell.openTab(this.app.text('COURSES_BNAV'));
    await this.shown();
  }
}

/** The page with the open batches of a course. */
export class BatchesScreen extends Screen {
  get landmark() {
    return this.page.getByRole('heading', { name: this.app.text('BATCHES_FOR_THIS_COURSE') });
  }

  async join(batch: string): Promise<void> {
    await this.shown();
    await this.page.getByRole('button', { name: `${this.app.text('ENROLL')}: ${batch}` }).click();
  }
}

/** The popup for a user whose batch has ended. */
export class BatchPopup extends Screen {
  get landmark() {
    return this.page.getByRole('dialog', { name: this.app.text('VIEW_ALL_BATCHES') });
  }

  async choose(action: 'ENROLL' | 'RESUME', batch: string): Promise<void> {
    await this.shown();
    await this.landmark.getByRole('button', { name: `${this.app.text(action)}: ${batch}` }).click();
    // Returns only when the popup is gone, so callers can go on with the page below.
    await expect(this.landmark).toBeHidden({ timeout: 20_000 });
  }
}
