import type { Controller } from '../../controllers';
import { flagOf, textOf } from '../../document/attributes';
import type { ElementRecord } from '../../document/types';
import { evaluatorFor, typeOfItem } from '../../evaluators/evaluators';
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
    const isKept = flagOf(this._controller?._data?.saveState, true);
    if (!isKept) evaluatorFor(item)?.reset(item);
    const saved = isKept && this.getState(this.stateKey);
    if (Array.isArray(saved) && saved.length) this.item[this.answerList] = saved as ItemOption[];
    this.updateState(false);
    this._self = containerFor(this);
    this.ask(data);
  }

  /** A question takes the box values of its parent, not its own. */
  override relativeDims(): Box {
    return (this._dimensions = this.getRelativeDims(this._parent._data));
  }

  /** The page's own question has its type for a key; any other one on the page adds its controller's name. */
  private get stateKey(): string {
    const type = typeOfItem(this.item);
    const isMain = this._controller === this._stage._stageController;
    return isMain ? type : `${type}.${this._stage.scope.resolveName(textOf(this._data.model))}`;
  }

  updateState(isStateChanged: boolean): void {
    this.setState(this.stateKey, this.item[this.answerList], isStateChanged);
  }
}
