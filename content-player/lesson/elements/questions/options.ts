/*
 * Creates one option for each entry of an item's list and gives it a cell of a table. The options
 * become children of the question, not of this element, because they take their controller from
 * their parent.
 */
import { flagOf, numberOf } from '../../document/attributes';
import type { ElementRecord, Flag } from '../../document/types';
import type { ItemOption } from '../../evaluators/item';
import { PluginManager } from '../../plugin-manager';
import { Plugin } from '../element';
import { tableCells, type TableRecord } from '../table';
import { MCQPlugin } from './mcq';
import { Question } from './question';

interface OptionsRecord extends ElementRecord, TableRecord {
  /** The path of a list in the item. */
  options?: string;
  layout?: string;
  multiple?: Flag;
}

/**
 * Attributes passed from the list to each option. The question's look and the list's children are
 * spread after them, and win where names are equal.
 */
const HANDED_ON = 'padX padY snapX snapY stroke stroke-width event events multiple opacity'.split(' ');

/** Lays out a list of the item's options in a table. Its children are what each option shows. */
export class OptionsPlugin extends Plugin<OptionsRecord, undefined> {
  override _type = 'options';
  override _render = false;
  override _enableEvents = false;

  override initPlugin(data: OptionsRecord): void {
    const question = this._parent;
    if (!(question instanceof Question) || !data.options || data.layout !== 'table') return;
    const list = question._controller?.getModelValue(data.options);
    if (!Array.isArray(list)) return;
    // The evaluator must know how many options have to be placed.
    if (list === question.item.lhs_options) question.item.multiple = flagOf(data.multiple);
    this.renderTableLayout(list);
  }

  renderTableLayout({ length }: ItemOption[]): void {
    const { _data: data, _parent: question } = this;
    // No more columns or rows than options: 8 columns for 3 options become 3. A missing side
    // counts as 0.
    const [cols, rows] = [data.cols, data.rows].map((side) => Math.min(numberOf(side, 0), length));
    const shared = {
      ...Object.fromEntries(HANDED_ON.map((name) => [name, data[name]])),
      ...(question instanceof MCQPlugin && question.optionLook),
      ...this.getInnerVKML(),
    };
    tableCells(length, { ...data, cols, rows }).forEach((cell, index) => {
      // Each option needs a copy of its own, since it writes its position and asset into its data.
      const option = { ...structuredClone(shared), ...cell, option: `${data.options}[${index}]` };
      PluginManager.invoke('option', option, question, this._stage, this._theme);
    });
  }
}
