/*
 * Puts an HTML text field on the page and keeps what is typed into it. The field starts with a
 * value from the model, a stage parameter or the saved state; after that, a text that differs from
 * the last one written goes to the model and into the state store. On an item scene the state is
 * the item's model, kept under the item's type. Elsewhere it is the bare text, kept under a key
 * made from the element's id.
 */
import { isRecord } from '../../../core/config';
import { AppLables } from '../../../core/texts';
import { EventManager } from '../../actions/event-manager';
import { numberOf, textOf } from '../../document/attributes';
import { typeOfItem } from '../../evaluators/evaluators';
import type { Item } from '../../evaluators/item';
import type { PageElementNode } from '../../scene';
import { HTMLPlugin } from '../element';
import { placeOnPage } from '../page-nodes';
import { fontSizeOf, type TextRecord } from '../text';

interface InputRecord extends TextRecord {
  type?: string;
  class?: string;
  fill?: string;
}

/** A field for a typed answer. */
export class InputPlugin extends HTMLPlugin<InputRecord, PageElementNode> {
  override _type = 'input';
  readonly _input = document.createElement('input');
  private item?: Item;
  private written = '';
  private stateKey = '';

  override initPlugin(data: InputRecord): void {
    this.item = this._stage.isItemScene() ? this._stage._stageController?.getModel() : undefined;
    this.stateKey = this.item ? typeOfItem(this.item) : this.ownKey(textOf(data.id));
    const saved = this.getState(this.stateKey);
    // An empty saved record is passed over, so the item keeps the model it has. This comes before
    // startValue(), which may read the answer through that model.
    if (this.item && isRecord(saved) && Object.keys(saved).length) this.item.model = saved;

    const field = this._input;
    if (data.type) field.type = data.type;
    // The keyboard must not put the answer right, or offer that of the child before.
    Object.assign(field, { className: textOf(data.class), autocomplete: 'off', spellcheck: false, dir: 'auto' });
    field.ariaLabel = AppLables.answer;
    // With an item, the saved state is a record and no text, so a missing start value leaves the
    // field empty.
    field.value = textOf(this.startValue(data) ?? (this.item ? '' : saved));
    this.style(data);
    this._self = placeOnPage(field, textOf(data.id), this.relativeDims(), this._parent);
    this._stage._inputs.push(this);
    if (field.id) this._theme.inputs.push(field.id);

    // "change" may come after the answer was judged, when the field loses the focus, and is no new answer then.
    for (const type of ['input', 'change']) {
      field.addEventListener(type, () => field.value !== this.written && this.updateState(true));
    }
    field.addEventListener('click', ({ type, pageX: x, pageY: y }) => {
      const details = { type, x, y, itemId: this.item?.identifier, optionTag: 'FTB' };
      EventManager.processAppTelemetry({}, 'TOUCH', this, details);
    });
    // Stores the start value as no change, and sets `written` for the comparison in the listeners.
    this.updateState(false);
  }

  /** `stroke` is the colour of the field's own border. */
  override drawBorder(): void {}

  setModelValue(): void {
    if (this._data.model) this._stage.setModelValue(this._data.model, this._input.value);
  }

  updateState(isStateChanged: boolean): void {
    this.written = this._input.value;
    // With an item, the state stored below is its model, so the text has to get there first.
    this.setModelValue();
    if (!this.item) console.info('There is no ctrl in this stage');
    this.setState(this.stateKey, this.item ? this.item.model : this.written, isStateChanged);
  }

  /** Fields that a grid or a template repeats have one id, and each its own answer. */
  private ownKey(id: string): string {
    // With two elements listed under "a" the key is "a 2"; with none it is plain "a".
    const place = this._stage.scope.elements[id]?.length;
    return place ? `${id} ${place}` : id;
  }

  private startValue({ model, param }: InputRecord): unknown {
    // A `model` wins over `param`, even if it yields nothing.
    return model ? this._stage.getModelValue(model) : param && this._stage.params[param.trim()];
  }

  private style(data: InputRecord): void {
    const { w, h } = this.relativeDims();
    const rules = {
      'min-width': `${w}px`,
      'min-height': `${h}px`,
      'font-size': numberOf(data.fontsize) ? fontSizeOf(this, 0) : data.fontsize || '1.6em',
      'font-weight': data.weight || 'normal',
      'font-family': data.font,
      color: data.color || '#000000',
      'background-color': data.fill || 'white',
      'border-color': data.stroke || '#000000',
    };
    // Marked as important, so that ordinary style sheet rules do not override the lesson's values.
    for (const [name, value] of Object.entries(rules)) this._input.style.setProperty(name, textOf(value), 'important');
  }
}
