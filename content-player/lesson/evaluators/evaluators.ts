import { Class } from '../../core/class';
import { GlobalContext } from '../../core/global-context';
import { flagOf, textOf } from '../document/attributes';
import { isPresent, looselyEqual, memberOf } from '../expressions/values';
import type { EvaluationResult, Evaluator, Item, ItemOption } from './item';

const optionsOf = (options?: ItemOption[]) => (Array.isArray(options) ? options : []);
const scoreOf = ({ score }: { score?: unknown }) => (typeof score === 'number' ? score : 1);
const totalScore = (earned: { score?: unknown }[]) => earned.map(scoreOf).reduce((sum, score) => sum + score, 0);
const response = (option: ItemOption, given: unknown) => ({ [String(option.value?.resvalue)]: given });

/** A failed answer gets the item's feedback, and keeps its score only with partial scoring. */
function conclude(item: Item | undefined, result: EvaluationResult): EvaluationResult {
  if (result.pass) return result;
  return { ...result, score: flagOf(item?.partial_scoring) ? result.score : 0, feedback: item?.feedback };
}

/** Choices, with one right answer or several. */
export const MCQEvaluator = {
  evaluate(item?: Item): EvaluationResult | undefined {
    if (!Array.isArray(item?.options)) return { pass: true, score: 0, res: [] };
    const answers = item.options.filter(({ answer }) => answer === 'true' || looselyEqual(answer, 1));
    if (!answers.length) {
      console.warn('Its not MCQ and MMCQ');
      return undefined;
    }
    const chosen = item.options.filter((option) => option.selected);
    const right = chosen.filter((option) => answers.includes(option));
    const wrong = chosen.filter((option) => !answers.includes(option));
    if (answers.length === 1) for (const option of wrong) delete option.selected;
    return conclude(item, {
      pass: right.length === answers.length && !wrong.length,
      score: totalScore(right),
      res: chosen.map((option) => response(option, 'true')),
    });
  },

  reset(item?: Item): void {
    for (const option of optionsOf(item?.options)) delete option.selected;
  },
};

/** Phone keyboards add a blank after a word. */
const trimmed = (given: unknown) => (typeof given === 'string' ? given.trim() : given);
const lowerCased = (value: unknown) => (typeof value === 'string' ? value.toLowerCase() : value);

/** Blanks to fill in. */
export const FTBEvaluator = {
  evaluate(item?: Item): EvaluationResult {
    const result: EvaluationResult = { pass: true, score: 0, res: [] };
    for (const [name, expected] of Object.entries(item?.answer ?? {})) {
      const given = trimmed(memberOf(item?.model, name));
      if (given) result.res.push({ [name]: given });
      const isComparable = isPresent(given) && isPresent(expected?.value);
      if (!isComparable) console.warn(`The answer to "${name}" is missing`);
      if (isComparable && FTBEvaluator._isCorrectAnswer(expected.value, given)) result.score += scoreOf(expected);
      else result.pass = false;
    }
    return conclude(item, result);
  },

  reset(item?: Item): void {
    for (const name of Object.keys(item?.answer ?? {}))
      if (item?.model && memberOf(item.model, name)) item.model[name] = '';
  },

  /** Commas part alternatives, but may also belong to the answer, as in "1,000". */
  _isCorrectAnswer(expected: unknown, given: unknown): boolean {
    const [wanted, typed] = [lowerCased(expected), lowerCased(trimmed(given))];
    // An empty field would read as the number 0.
    if (typed === '') return wanted === '';
    const alternatives = typeof wanted === 'string' ? wanted.split(',') : [];
    return [trimmed(wanted), ...alternatives].some((alternative) => looselyEqual(alternative, typed));
  },
};

/** Right options to be placed on left ones. */
export const MTFEvaluator = {
  evaluate(item?: Item): EvaluationResult {
    const options = optionsOf(item?.rhs_options);
    const placed = options.filter((option) => isPresent(option.selected));
    const answers = options.map((option) => option.answer).filter(isPresent);
    const takesSeveral = flagOf(item?.multiple, new Set(answers).size < answers.length);
    const demanded = takesSeveral ? answers.length : optionsOf(item?.lhs_options).length;
    return conclude(item, {
      pass: placed.length === demanded && placed.every((option) => option.selected === option.answer),
      score: totalScore(placed.filter((option) => looselyEqual(option.selected, option.answer))),
      res: placed.map((option) => response(option, option.value?.mapped)),
    });
  },

  reset(item?: Item): void {
    for (const option of optionsOf(item?.rhs_options)) {
      delete option.selected;
      delete option.value?.mapped;
    }
  },
};

const BUILT_IN = new Map<string, Evaluator>([
  ['mcq', MCQEvaluator],
  ['mmcq', MCQEvaluator],
  ['ftb', FTBEvaluator],
  ['mtf', MTFEvaluator],
]);

export const typeOfItem = (item: Item): string => textOf(item.type).toLowerCase();

/** The evaluator that a plugin has registered for the item's type, else the built-in one. */
export function evaluatorFor(item: Item): Evaluator | undefined {
  const type = typeOfItem(item);
  return (GlobalContext.registerEval[type] as Evaluator | undefined) ?? BUILT_IN.get(type);
}

const NOT_IMPLEMENTED = 'Subclass is not implemented this method';

/** The base of evaluators that plugins bring. */
export class IEvaluator extends Class implements Evaluator {
  override init(): void {
    console.info('IEvaluator Plugin Initialized');
    this.initPlugin();
  }

  initPlugin(): void {
    this.evaluate();
  }

  evaluate(_item?: Item): EvaluationResult | undefined {
    console.error(NOT_IMPLEMENTED);
    return undefined;
  }

  reset(_item?: Item): void {
    console.error(NOT_IMPLEMENTED);
  }
}
