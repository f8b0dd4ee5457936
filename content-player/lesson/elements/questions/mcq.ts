import { EventBus } from '../../../core/event-bus';
import { numberOf } from '../../document/attributes';
import { MCQEvaluator, typeOfItem } from '../../evaluators/evaluators';
import type { OptionPlugin } from './option';
import { Question, type QuestionRecord } from './question';

interface ChoiceRecord extends QuestionRecord {
  highlight?: string;
}

/** A question whose options are chosen by tapping. */
export class MCQPlugin extends Question<ChoiceRecord> {
  override _type = 'mcq';
  protected readonly answerList = 'options';
  readonly _options: OptionPlugin[] = [];
  _multi_select = false;

  /** How a chosen option looks. */
  get optionLook(): ChoiceRecord {
    const { shadow, highlight, blur, offsetX, offsetY } = this._data;
    return { shadowColor: shadow || '#0470D8', highlight, blur: numberOf(blur, 30), offsetX, offsetY };
  }

  protected ask(data: ChoiceRecord): void {
    this._multi_select = this.isMultiSelect();
    this.invokeChildren(data);
    // An evaluation takes a wrong single choice back.
    this._stage.onLeave(EventBus.on('evaluated', () => this.showSelection()));
  }

  /** The question's `shadow` is meant for its options. */
  override addShadow(): void {}

  /** In a survey, where nothing is right, the type tells. */
  isMultiSelect(): boolean {
    const { length } = MCQEvaluator.expected(this.item);
    return length ? length > 1 : typeOfItem(this.item) === 'mmcq';
  }

  /** Whether the option is chosen afterwards. */
  selectOption(option: OptionPlugin): boolean {
    const others = this._multi_select ? [] : this._options.filter(({ _index }) => _index !== option._index);
    for (const other of others.filter((other) => other.hasShadow())) {
      other.removeShadow();
      other._modelValue.selected = false;
    }
    const isSelected = (option._modelValue.selected = option.toggleShadow());
    this.updateState(true);
    return isSelected;
  }

  private showSelection(): void {
    for (const option of this._options) option.showSelection();
  }
}
