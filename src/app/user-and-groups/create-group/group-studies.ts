import { computed, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { FrameworkCategoryCode, type Group } from '@sdk';
import { FRAMEWORK_UTIL_SERVICE } from '@src/config/sdk-tokens';
import type { Choice } from '@src/util/framework-cascade';
import { readSuggestedFrameworks, readTerms } from '@src/util/framework-categories';
import { newestOnly } from '@src/util/newest-only';

type Studies = Required<Pick<Group, 'syllabus' | 'grade' | 'gradeValue'>>;

/**
 * The board and class of a group, with the lists to choose them from. What is stored stays until the user changes it,
 * whatever becomes of the lists. Make it while the page is created.
 */
export class GroupStudies {
  private readonly frameworkUtil = inject(FRAMEWORK_UTIL_SERVICE);
  private readonly translate = inject(TranslateService);
  private readonly beginTurn = newestOnly();
  private readonly classList = signal<readonly Choice[]>([]);

  readonly syllabusList = signal<readonly Choice[]>([]);
  readonly chosen = signal<Studies>({ syllabus: [], grade: [], gradeValue: {} });
  /** All classes of the group as the code of one option. */
  readonly classCode = computed(() => this.chosen().grade.join());
  /** The list, after the stored classes if those are none of its options: a group from another phone may have several. */
  readonly classOptions = computed(() => {
    const { grade, gradeValue } = this.chosen();
    const own = { code: this.classCode(), name: grade.map((code) => gradeValue[code] || code).join(', ') };
    const isListed = !own.code || this.classList().some(({ code }) => code === own.code);
    return isListed ? this.classList() : [own, ...this.classList()];
  });

  constructor(stored?: Group) {
    if (!stored) return;
    const { syllabus = [], grade = [], gradeValue } = stored;
    this.chosen.set({ syllabus: syllabus.filter(Boolean), grade: grade.filter(Boolean), gradeValue });
  }

  async getSyllabusDetails(): Promise<void> {
    const frameworks = await readSuggestedFrameworks(this.frameworkUtil, { language: this.language });
    this.syllabusList.set(frameworks.map(({ identifier, name }) => ({ code: identifier, name })));
  }

  /** Brings the classes of the chosen board. An answer or a failure that a later choice has overtaken is dropped. */
  async getClassList(): Promise<void> {
    const isOutdated = this.beginTurn();
    const [frameworkId] = this.chosen().syllabus;
    if (!frameworkId) return;
    const request = { frameworkId, currentCategoryCode: FrameworkCategoryCode.GRADE_LEVEL, language: this.language };
    try {
      const terms = await readTerms(this.frameworkUtil, request);
      if (!isOutdated()) this.classList.set(terms);
    } catch (error) {
      if (!isOutdated()) throw error;
    }
  }

  /** When its classes can't be had, it fails and the choice is undone, so that it can be made again. */
  async chooseBoard(syllabus: string[]): Promise<void> {
    const [chosen, classList] = [this.chosen(), this.classList()];
    this.chosen.set({ syllabus, grade: [], gradeValue: {} });
    this.classList.set([]);
    try {
      await this.getClassList();
    } catch (error) {
      // A new list, so that the select takes the choice back too.
      this.chosen.set({ ...chosen, syllabus: [...chosen.syllabus] });
      this.classList.set(classList);
      throw error;
    }
  }

  chooseClass(code: string): void {
    const term = this.classList().find((each) => each.code === code);
    if (term) this.chosen.update((chosen) => ({ ...chosen, grade: [code], gradeValue: { [code]: term.name } }));
  }

  private get language(): string {
    return this.translate.getCurrentLang() ?? 'en';
  }
}
