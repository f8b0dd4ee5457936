import { flagOf, numberOf } from '../../document/attributes';
import type { Flag } from '../../document/types';
import { isOver } from '../drag';
import type { OptionPlugin } from './option';
import { Question, type QuestionRecord } from './question';

interface MatchRecord extends QuestionRecord {
  /** An option lands only where it belongs. */
  force?: Flag;
}

/** A question whose right-hand options are dragged onto the left-hand ones. */
export class MTFPlugin extends Question<MatchRecord> {
  override _type = 'mtf';
  protected readonly answerList = 'rhs_options';
  readonly _lhs_options: OptionPlugin[] = [];
  readonly _rhs_options: OptionPlugin[] = [];
  _force = false;

  protected ask(data: MatchRecord): void {
    this._force = flagOf(data.force);
    this.invokeChildren(data);
    // Only now: the right-hand options may be declared first.
    for (const option of this._rhs_options) {
      const left = this.matchOf(option);
      if (left) option.returnTo(left);
    }
  }

  getLhsOption(index: unknown): OptionPlugin | undefined {
    return this._lhs_options.findLast(({ _index }) => _index === numberOf(index));
  }

  /** The left-hand option on which this one lies. */
  matchOf(option: OptionPlugin): OptionPlugin | undefined {
    return this.getLhsOption(option._modelValue.selected);
  }

  /** Matches an option that was let go with the first one under it, and answers that one. */
  land(option: OptionPlugin): OptionPlugin | undefined {
    const candidates = this._force ? [this.getLhsOption(option._modelValue.answer)] : this._lhs_options;
    const left = candidates.find((candidate) => candidate && isOver(option._self, candidate));
    if (!left) return undefined;
    for (const other of left._multiple ? [] : this._rhs_options) {
      if (other !== option && this.matchOf(other) === left) this.sendBack(other);
    }
    option.snapTo(left);
    this.setAnswerMapping(option, left);
    return left;
  }

  sendBack(option: OptionPlugin): void {
    option.goHome();
    this.setAnswerMapping(option);
  }

  setAnswerMapping(right: OptionPlugin, left?: OptionPlugin): void {
    if (left) {
      right._value.mapped = left._value.resvalue;
      right._modelValue.selected = left._modelValue.index;
    } else {
      delete right._value.mapped;
      delete right._modelValue.selected;
    }
    this.updateState(true);
  }
}
