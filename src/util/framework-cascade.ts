import { signal, type WritableSignal } from '@angular/core';
import {
  CachedItemRequestSourceFrom,
  FrameworkCategoryCode,
  FrameworkCategoryCodesGroup,
  type FrameworkService,
  type FrameworkUtilService,
} from '@sdk';
import { firstValueFrom } from 'rxjs';

/** The levels of a choice under the names that they have in a profile; "syllabus" is the framework. */
const LEVELS = ['syllabus', 'board', 'medium', 'grade', 'subject'] as const;
export type CascadeLevel = (typeof LEVELS)[number];

const CATEGORIES = {
  board: FrameworkCategoryCode.BOARD,
  medium: FrameworkCategoryCode.MEDIUM,
  grade: FrameworkCategoryCode.GRADE_LEVEL,
  subject: FrameworkCategoryCode.SUBJECT,
};
/** Always all of them: the device keeps what the first request brought. */
const requiredCategories = FrameworkCategoryCodesGroup.DEFAULT_FRAMEWORK_CATEGORIES;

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
  private turn = 0;

  constructor(
    private readonly frameworks: FrameworkService,
    private readonly frameworkUtil: FrameworkUtilService,
    private readonly language: () => string,
  ) {}

  /** Brings the frameworks to choose from. */
  async load(): Promise<void> {
    const request = { from: CachedItemRequestSourceFrom.SERVER, language: this.language(), requiredCategories };
    const suggested = this.frameworkUtil.getActiveChannelSuggestedFrameworkList(request);
    const frameworks = await firstValueFrom(suggested);
    this.lists.syllabus.set(frameworks.map(({ identifier, name }) => ({ code: identifier, name })));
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
      await this.fillNext(level, turn);
      if (level !== 'syllabus' || turn !== this.turn) return;
      this.chosen.board.set(this.ownBoard());
      await this.fillNext('board', turn);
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

  /** The names of what was chosen, by their codes. */
  namesOf(level: CascadeLevel): Record<string, string> {
    const chosen = this.lists[level]().filter(({ code }) => this.chosen[level]().includes(code));
    return Object.fromEntries(chosen.map(({ code, name }) => [code, name]));
  }

  private async fillNext(level: CascadeLevel, turn: number): Promise<void> {
    const next = LEVELS[LEVELS.indexOf(level) + 1];
    if (!next || next === 'syllabus') return;
    const frameworkId = this.chosen.syllabus()[0]!;
    if (level === 'syllabus') {
      const request = { from: CachedItemRequestSourceFrom.SERVER, frameworkId, requiredCategories };
      await firstValueFrom(this.frameworks.getFrameworkDetails(request));
    }
    const terms = await firstValueFrom(
      this.frameworkUtil.getFrameworkCategoryTerms({
        frameworkId,
        requiredCategories,
        language: this.language(),
        currentCategoryCode: CATEGORIES[next],
        ...(level !== 'syllabus' && {
          prevCategoryCode: CATEGORIES[level],
          selectedTermsCodes: [...this.chosen[level]()],
        }),
      }),
    );
    if (turn === this.turn) this.lists[next].set(terms.map(({ code, name }) => ({ code, name })));
  }

  /** A framework belongs to one board, mostly under its own name. */
  private ownBoard(): string[] {
    const [frameworkName] = Object.values(this.namesOf('syllabus'));
    const boards = this.lists.board();
    const own = boards.find(({ name }) => name === frameworkName) ?? boards[0];
    return own ? [own.code] : [];
  }
}

function perLevel<T extends readonly unknown[]>(): Record<CascadeLevel, WritableSignal<T>> {
  return Object.fromEntries(LEVELS.map((level) => [level, signal([] as unknown as T)])) as Record<
    CascadeLevel,
    WritableSignal<T>
  >;
}
