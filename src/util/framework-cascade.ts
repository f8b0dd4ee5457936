import { computed, signal, type WritableSignal } from '@angular/core';
import {
  CachedItemRequestSourceFrom,
  type Framework,
  FrameworkCategoryCode,
  type FrameworkService,
  type FrameworkUtilService,
} from '@sdk';
import { firstValueFrom } from 'rxjs';
import { readFramework, readSuggestedFrameworks, readTerms } from './framework-categories';

/** The levels of a choice under the names that they have in a profile; "syllabus" is the framework. */
const LEVELS = ['syllabus', 'board', 'medium', 'grade', 'subject'] as const;
export type CascadeLevel = (typeof LEVELS)[number];
type Category = Exclude<CascadeLevel, 'syllabus'>;
/** The codes of each level, as a profile has them. */
export type Selection = Partial<Record<CascadeLevel, readonly string[]>>;

const CATEGORIES = {
  board: FrameworkCategoryCode.BOARD,
  medium: FrameworkCategoryCode.MEDIUM,
  grade: FrameworkCategoryCode.GRADE_LEVEL,
  subject: FrameworkCategoryCode.SUBJECT,
};
/** In no language: the names as the framework has them, by which the platform knows its terms. */
const UNTRANSLATED = '';

export interface Choice {
  code: string;
  name: string;
}

/**
 * Framework, board, medium, class and subject: each choice brings the list of the next level and empties all below. The
 * latest choice wins; an answer that comes too late is dropped.
 */
export class FrameworkCascade {
  readonly lists = perLevel<readonly Choice[]>();
  readonly chosen = perLevel<readonly string[]>();
  private readonly pending = signal(0);
  readonly isLoading = computed(() => this.pending() > 0);
  private turn = 0;
  /** They needn't be filled in, and a framework can do without them. */
  private hasSubjects = true;

  constructor(
    private readonly frameworks: FrameworkService,
    private readonly frameworkUtil: FrameworkUtilService,
    private readonly language: () => string,
  ) {}

  /** Brings the frameworks to choose from. */
  async load(): Promise<void> {
    const request = { from: CachedItemRequestSourceFrom.SERVER, language: this.language() };
    const frameworks = await this.ask(readSuggestedFrameworks(this.frameworkUtil, request));
    this.lists.syllabus.set(frameworks.map(({ identifier, name }) => ({ code: identifier, name })));
  }

  /** The framework that the user's channel works with unless another one is chosen. */
  async defaultFramework(): Promise<Framework> {
    const { defaultFramework: frameworkId } = await this.ask(firstValueFrom(this.frameworkUtil.getActiveChannel()));
    return this.ask(readFramework(this.frameworks, { frameworkId }));
  }

  /**
   * Makes the choices of a profile again, on the frameworks to choose from or on the `only` one. It ends at a level with
   * a code that its list doesn't have, which is for the user to fill in; and as soon as the user chooses something else.
   */
  async restore(stored: Selection, only?: Framework): Promise<void> {
    let turn = this.turn;
    if (only) this.lists.syllabus.set([{ code: only.identifier, name: only.name }]);
    else await this.load();
    const wanted = { ...stored, syllabus: only ? [only.identifier] : stored.syllabus?.slice(0, 1) };
    for (const level of ['syllabus', 'medium', 'grade', 'subject'] as const) {
      const codes = wanted[level] ?? [];
      const known = codes.filter((code) => this.lists[level]().some((choice) => choice.code === code));
      // Subjects needn't be filled in, so nobody would notice that all of them are gone.
      const isUsable = known.length === codes.length || level === 'subject';
      if (turn !== this.turn || !known.length || !isUsable) return;
      turn++;
      await this.choose(level, known);
    }
  }

  /** When the next list can't be had, it fails and the choice is undone, so that it can be made again. */
  async choose(level: CascadeLevel, codes: readonly string[]): Promise<void> {
    const turn = ++this.turn;
    this.chosen[level].set(codes);
    for (const below of LEVELS.slice(LEVELS.indexOf(level) + 1)) {
      this.chosen[below].set([]);
      this.lists[below].set([]);
    }
    if (!codes.length) return;
    try {
      await (level === 'syllabus' ? this.enterFramework(codes[0], turn) : this.fillBelow(level, turn));
    } catch (error) {
      if (turn !== this.turn) return;
      this.chosen[level].set([]);
      throw error;
    }
  }

  /** Starts again with the frameworks that are there. */
  reset(): void {
    void this.choose('syllabus', []);
  }

  /** What is chosen, in the form of a profile. */
  selection(): Record<CascadeLevel, string[]> {
    const copy = (level: CascadeLevel) => [level, [...this.chosen[level]()]];
    return Object.fromEntries(LEVELS.map(copy));
  }

  /** The names of what was chosen as the user sees them, by their codes. */
  namesOf(level: CascadeLevel): Record<string, string> {
    const chosen = this.lists[level]().filter(({ code }) => this.chosen[level]().includes(code));
    return Object.fromEntries(chosen.map(({ code, name }) => [code, name]));
  }

  /** The names of what was chosen as the platform knows them, whatever the app's language is. */
  async storedNamesOf(category: Category): Promise<string[]> {
    const codes = this.chosen[category]();
    if (!codes.length) return [];
    const terms = await this.termsOf(this.chosen.syllabus()[0], category, UNTRANSLATED);
    return codes.flatMap((code) => terms.find((term) => term.code === code)?.name ?? []);
  }

  /** A framework belongs to one board, mostly under its own name. One without boards begins with the media. */
  private async enterFramework(frameworkId: string, turn: number): Promise<void> {
    const request = { from: CachedItemRequestSourceFrom.SERVER, frameworkId };
    const framework = await this.ask(readFramework(this.frameworks, request));
    if (turn !== this.turn) return;
    this.hasSubjects = hasCategory(framework, 'subject');
    if (!hasBoards(framework)) {
      const media = await this.termsOf(frameworkId, 'medium', this.language());
      if (turn === this.turn) this.lists.medium.set(media);
      return;
    }
    const boards = await this.termsOf(frameworkId, 'board', UNTRANSLATED);
    const own = boards.find(({ name }) => name === framework.name) ?? boards.at(0);
    if (turn !== this.turn || !own) return;
    this.lists.board.set(boards);
    this.chosen.board.set([own.code]);
    await this.fillBelow('board', turn);
  }

  private async fillBelow(above: Category, turn: number): Promise<void> {
    const next = LEVELS[LEVELS.indexOf(above) + 1] as Category | undefined;
    if (!next || (next === 'subject' && !this.hasSubjects)) return;
    const terms = await this.termsOf(this.chosen.syllabus()[0], next, this.language(), above);
    if (turn === this.turn) this.lists[next].set(terms);
  }

  /** All terms of a category, or those that go with what is chosen `above`. */
  private async termsOf(
    frameworkId: string,
    category: Category,
    language: string,
    above?: Category,
  ): Promise<Choice[]> {
    const terms = await this.ask(
      readTerms(this.frameworkUtil, {
        frameworkId,
        language,
        currentCategoryCode: CATEGORIES[category],
        ...(above && { prevCategoryCode: CATEGORIES[above], selectedTermsCodes: [...this.chosen[above]()] }),
      }),
    );
    return terms.map(({ code, name }) => ({ code, name }));
  }

  private async ask<T>(answer: Promise<T>): Promise<T> {
    this.pending.update((count) => count + 1);
    try {
      return await answer;
    } finally {
      this.pending.update((count) => count - 1);
    }
  }
}

export const hasBoards = (framework: Framework): boolean => hasCategory(framework, 'board');

function hasCategory({ categories }: Framework, category: Category): boolean {
  return !categories || categories.some(({ code }) => code === CATEGORIES[category]);
}

function perLevel<T extends readonly unknown[]>(): Record<CascadeLevel, WritableSignal<T>> {
  return Object.fromEntries(LEVELS.map((level) => [level, signal([] as unknown as T)])) as Record<
    CascadeLevel,
    WritableSignal<T>
  >;
}
