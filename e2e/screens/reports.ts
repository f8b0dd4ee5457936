import { expect } from '@playwright/test';
import { parse } from 'csv-parse/sync';
import type { App } from '../app';
import { LessonStage } from './lesson-stage';
import { Screen } from './screen';

export const LEAF_QUIZ = { id: 'leaf-quiz', name: 'Leaves, Roots and Seeds' };

/** Answers the five questions of the quiz that is playing, unless told otherwise for 12.5 of 15 marks, and waits for its end page. */
export async function answerLeafQuiz(
  { player }: App,
  answers = ['Leaf', 'Water', 'Air', 'Thorn', 'Oxygen'],
): Promise<void> {
  const stage = new LessonStage(player);
  for (const answer of answers) {
    await stage.tap(answer);
    await player.control(/^Submit$/i).click();
  }
  await expect(player.endPage).toBeVisible();
}

/** The users and groups that have reports, and the list of contents behind each. */
export class ReportsScreen extends Screen {
  get landmark() {
    return this.page.locator('app-reports').getByRole('button', { name: this.app.text('GROUPS'), exact: true });
  }

  /** A line of the list of contents. */
  content(name: string) {
    return this.page.locator('app-report-list').getByRole('button', { name });
  }

  /** By its address: no menu leads there. */
  async open(): Promise<void> {
    await this.app.start('/reports');
    await this.shown();
  }

  async openUser(name: string): Promise<void> {
    await this.shown();
    await this.page.locator('app-reports').getByRole('button', { name }).click();
  }

  async openGroup(name: string): Promise<void> {
    await this.shown();
    await this.landmark.click();
    await this.openUser(name);
  }
}

/** The report of a user or a group on one content. */
export class ReportScreen extends Screen {
  /** The one in front. */
  private get root() {
    return this.page.locator(':is(app-user-report, app-group-report-list):not(.ion-page-hidden)');
  }

  get landmark() {
    return this.root.locator('tbody tr').first();
  }

  /** Score and time. */
  get figures() {
    return this.root.locator('app-result-card b');
  }

  get popup() {
    return this.page.getByRole('dialog');
  }

  /** The texts of the table, or of the one in the popup. */
  rows(place = this.root): Promise<string[][]> {
    return place
      .locator('tbody tr')
      .evaluateAll((rows) => rows.map((row) => [...row.children].map((cell) => cell.textContent.trim())));
  }

  async tap(name: string): Promise<void> {
    await this.root.getByRole('button', { name, exact: true }).click();
  }

  async closePopup(): Promise<void> {
    await this.popup.getByRole('button', { name: this.app.text('CLOSE') }).click();
    await expect(this.page.locator('ion-popover')).toHaveCount(0);
  }

  /** Downloads the file, and reads it with a library that knows nothing of the app. Empty lines are left out. */
  async download() {
    const button = this.root.getByRole('button', { name: this.app.text('DOWNLOAD'), exact: true });
    const { name, bytes } = await this.saveBy(button);
    const lines: string[][] = parse(bytes, { bom: true, relax_column_count: true, skip_empty_lines: true });
    return { name, bytes, lines };
  }
}
