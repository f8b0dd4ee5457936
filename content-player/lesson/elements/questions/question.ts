import type { Controller } from '../../controllers';
import type { ElementRecord } from '../../document/types';
import { typeOfItem } from '../../evaluators/evaluators';
import type { Item, ItemOption } from '../../evaluators/item';
import type { ContainerNode } from '../../scene';
import type { Box } from '../box';
import { Plugin } from '../element';
import { containerFor } from '../group';

export interface QuestionRecord extends ElementRecord {
  /** The name of the items' controller. */
  model?: string;
}

/** Puts the current item on the stage, and keeps the list that holds its answers for the next visit. */
export abstract class Question<Data extends QuestionRecord = QuestionRecord> extends Plugin<
  Data,
  ContainerNode | undefined
> {
  override _isContainer = true;
  _controller?: Controller;
  item: Item = {};
  protected abstract readonly answerList: 'options' | 'rhs_options';

  /** Builds the options, once the item has its earlier answers back. */
  protected abstract ask(data: Data): void;

  override initPlugin(data: Data): void {
    this._controller = data.model ? this._stage.getController(data.model) : undefined;
    const item = this._controller?.getModel();
    if (!item) return;
    this.item = item;
    const saved = this.getState(typeOfItem(item));
    if (Array.isArray(saved) && saved.length) this.item[this.answerList] = saved as ItemOption[];
    this.updateState(false);
    this._self = containerFor(this);
    this.ask(data);
  }

  /** A question takes the box values of its parent, not its own. */
  override relativeDims(): Box {
    return (this._dimensions = this.getRelativeDims(this._parent._data));
  }

  updateState(isStateChanged: boolean): void {
    this.setState(typeOfItem(this.item), this.item[this.answerList], isStateChanged);
  }
}
