import { Class } from '../../core/class';
import { GlobalContext } from '../../core/global-context';
import { flagOf, numberOf, textOf } from '../document/attributes';
import type { Numeric } from '../document/types';
import { isPresent, looselyEqual, memberOf } from '../expressions/values';
import type { EvaluationResult, Evaluator, Item, ItemOption } from './item';
import { asSpelled } from './spelling';

const optionsOf = (options?: ItemOption[]) => (Array.isArray(options) ? options : []);
const scoreOf = ({ score }: Scored) => numberOf(score, 1);
const totalScore = (earned: Scored[]) => earned.map(scoreOf).reduce((sum, score) => sum + score, 0);
const response = (option: ItemOption, given: unknown) => ({ [String(option.value?.resvalue)]: given });

interface Scored {
  score?: Numeric;
}

interface BuiltIn extends Evaluator {
  /** All that is right; nothing in a survey. */
  expected(item: Item): Scored[];
  /** The learner's answers, as reports know them. */
  given(item: Item): EvaluationResult['res'];
}

/** A failed answer gets the item's feedback, and keeps its score only with partial scoring. */
function conclude(item: Item | undefined, result: EvaluationResult): EvaluationResult {
  if (result.pass) return result;
  return { ...result, score: flagOf(item?.partial_scoring) ? result.score : 0, feedback: item?.feedback };
}

const chosenIn = (item: Item) => optionsOf(item.options).filter((option) => option.selected);

/** Choices, with one right answer or several. */
export const MCQEvaluator = {
  expected: (item: Item) => optionsOf(item.options).filter(({ answer }) => flagOf(answer)),
  given: (item: Item) => chosenIn(item).map((option) => response(option, 'true')),

  evaluate(item?: Item): EvaluationResult | undefined {
    if (!Array.isArray(item?.options)) return { pass: true, score: 0, res: [] };
    const answers = MCQEvaluator.expected(item);
    if (!answers.length) {
      console.warn('Its not MCQ and MMCQ');
      return undefined;
    }
    const res = MCQEvaluator.given(item);
    const right = chosenIn(item).filter((option) => answers.includes(option));
    const wrong = chosenIn(item).filter((option) => !answers.includes(option));
    if (answers.length === 1) for (const option of wrong) delete option.selected;
    return conclude(item, { pass: right.length === answers.length && !wrong.length, score: totalScore(right), res });
  },

  reset(item?: Item): void {
    for (const option of optionsOf(item?.options)) delete option.selected;
  },
};

/** Phone keyboards add a blank after a word. */
const trimmed = (given: unknown) => (typeof given === 'string' ? given.trim() : given);
const comparable = (value: unknown) => (typeof value === 'string' ? asSpelled(value.toLowerCase()) : value);

/** Blanks to fill in. */
export const FTBEvaluator = {
  expected: ({ answer = {} }: Item) =>
    Object.values(answer).filter((expected) => isPresent(expected) && textOf(expected.value) !== '') as Scored[],

  given: ({ answer, model = {} }: Item) =>
    Object.keys(answer ?? model).flatMap((name) => {
      const given = trimmed(memberOf(model, name));
      return given ? [{ [name]: given }] : [];
    }),

  evaluate(item: Item = {}): EvaluationResult {
    const result: EvaluationResult = { pass: true, score: 0, res: item.answer ? FTBEvaluator.given(item) : [] };
    for (const [name, expected] of Object.entries(item.answer ?? {})) {
      const given = trimmed(memberOf(item.model, name));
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
    const typed = trimmed(comparable(given));
    // An empty field would read as the number 0.
    if (typed === '') return expected === '';
    const alternatives = typeof expected === 'string' ? expected.split(',') : [];
    return [trimmed(expected), ...alternatives].some((alternative) => looselyEqual(comparable(alternative), typed));
  },
};

const placedIn = (item?: Item) => optionsOf(item?.rhs_options).filter((option) => isPresent(option.selected));

/** Right options to be placed on left ones. */
export const MTFEvaluator = {
  /** All that belongs somewhere; but only one thing for each place where no place takes more. */
  expected(item: Item): ItemOption[] {
    const places = optionsOf(item.lhs_options).map(({ index }, position) => numberOf(index, position));
    const belonging = optionsOf(item.rhs_options).filter(({ answer }) => places.includes(numberOf(answer, NaN)));
    const firsts = [...new Map(belonging.toReversed().map((option) => [numberOf(option.answer), option])).values()];
    return flagOf(item.multiple, firsts.length < belonging.length) ? belonging : firsts;
  },

  given: (item: Item) => placedIn(item).map((option) => response(option, option.value?.mapped)),

  evaluate(item: Item = {}): EvaluationResult {
    const placed = placedIn(item);
    const right = placed.filter((option) => looselyEqual(option.selected, option.answer));
    const demanded = MTFEvaluator.expected(item).length || optionsOf(item.lhs_options).length;
    return conclude(item, {
      pass: right.length === placed.length && placed.length === demanded,
      score: totalScore(right),
      res: MTFEvaluator.given(item),
    });
  },

  reset(item?: Item): void {
    for (const option of optionsOf(item?.rhs_options)) {
      delete option.selected;
      delete option.value?.mapped;
    }
  },
};

const BUILT_IN = new Map<string, BuiltIn>([
  ['mcq', MCQEvaluator],
  ['mmcq', MCQEvaluator],
  ['ftb', FTBEvaluator],
  ['mtf', MTFEvaluator],
]);

export const typeOfItem = (item: Item): string => textOf(item.type).toLowerCase();

const registeredFor = (item: Item) => GlobalContext.registerEval[typeOfItem(item)] as Evaluator | undefined;

/** The evaluator that a plugin has registered for the item's type, else the built-in one. */
export const evaluatorFor = (item: Item): Evaluator | undefined =>
  registeredFor(item) ?? BUILT_IN.get(typeOfItem(item));

/** All that is right, as far as the player knows: nothing in a survey. */
const expectedIn = (item: Item) => (registeredFor(item) ? undefined : BUILT_IN.get(typeOfItem(item))?.expected(item));

/** Gives nothing for an answer that nobody can judge. That to a survey is only taken. */
export function judge(item: Item): EvaluationResult | undefined {
  if (expectedIn(item)?.length !== 0) return evaluatorFor(item)?.evaluate(item);
  return { pass: true, score: 0, res: BUILT_IN.get(typeOfItem(item))!.given(item), isSurvey: true };
}

/** The most that an answer can earn. Where the author hasn't said it, that is 1, or more if several things are right. */
export function maxScoreOf(item: Item): number {
  const expected = expectedIn(item);
  return expected?.length === 0 ? 0 : numberOf(item.max_score) || Math.max(1, totalScore(expected ?? []));
}

/** At a new page: the units of the one before go on judging only what nobody else can. */
export function forgetUnits(): void {
  const ofPage = GlobalContext.registerEval;
  for (const type of Object.keys(ofPage))
    if (BUILT_IN.has(type) || type in Object.getPrototypeOf(ofPage)) delete ofPage[type];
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
