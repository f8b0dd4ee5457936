/*
 * Draws one option of a question and turns taps and drags on it into answers. Its path leads to
 * its record in the item; the highlight is drawn first, then the content, and the class of the
 * question decides which list it joins and which pointer handlers it gets. The handlers leave the
 * decision to the question, which writes the answer into that same record, and then dispatch an
 * event and report telemetry. The question must have its controller before its options are
 * created, or they stay undrawn.
 */
import { isRecord } from '../../../core/config';
import { EventBus } from '../../../core/event-bus';
import { EventManager } from '../../actions/event-manager';
import { flagOf, numberOf, textOf } from '../../document/attributes';
import type { BoxRecord, ElementRecord, Flag, Numeric } from '../../document/types';
import type { ItemOption, OptionValue } from '../../evaluators/item';
import { PluginManager } from '../../plugin-manager';
import { rect, type ContainerNode, type Point, type ScenePointerEvent } from '../../scene';
import { actionsOf, eventsOf, fixAsset } from '../declared-events';
import { makeDraggable } from '../drag';
import { Plugin, uniqueId } from '../element';
import { containerFor } from '../group';
import { MCQPlugin } from './mcq';
import { MTFPlugin } from './mtf';
import { Question } from './question';

/**
 * Merges these names into the shared event map. The target is the option's value, not the plugin.
 */
declare module '../../../core/events' {
  interface PlayerEvents {
    optionSelected: { target: OptionValue; data: undefined };
    optionDrag: { target: OptionValue; data: undefined };
    optionDrop: { target: OptionValue; data: undefined };
  }
}

interface OptionRecord extends ElementRecord {
  /** The path of its record in the item, such as "options[2]". */
  option?: string;
  var?: string;
  padX?: Numeric;
  padY?: Numeric;
  align?: string;
  valign?: string;
  highlight?: string;
  opacity?: Numeric;
  multiple?: Flag;
}

/** One option of a question: tapped in a choice, dragged or dropped on in a match. */
export class OptionPlugin extends Plugin<OptionRecord, ContainerNode> {
  override _type = 'option';
  override _render = false;
  /** The position in its list; of a left-hand option, its record's `index`. */
  override _index = -1;
  readonly _uniqueId = uniqueId('opt_');
  _model = '';
  /** The item's own record, which the evaluator reads. */
  _modelValue: ItemOption = {};
  _value: OptionValue = {};
  _multiple = false;

  override initPlugin(data: OptionRecord): void {
    const question = this._parent;
    if (!(question instanceof Question) || !data.option) return;
    this._model = data.option;
    // "options[2]" gives 2. A path that does not end in a number in brackets gives -1, and the
    // option is left out below.
    this._index = numberOf(/\[(\d+)\]$/.exec(data.option)?.[1], -1);
    const { scope } = this._stage;
    // Lets the content refer to its record: with a model that resolves to "q", "option" stands for
    // "q.options[2]". It is set before the children are drawn because they look it up, and the
    // next option with the same name overwrites it.
    scope.variables[data.var || 'option'] = `${scope.resolveName(textOf(question._data.model))}.${data.option}`;
    const record = question._controller?.getModelValue(data.option);
    // An entry that is no record, such as null or 3, leaves `_render` false.
    if (!isRecord(record) || this._index < 0) return;
    this._modelValue = record;
    this._value = this._modelValue.value ?? {};
    this.setOptionIndex(data);
    this._multiple = flagOf(data.multiple);
    this._self = containerFor(this);
    this._self.hitArea = rect(0, 0, this.dimensions().w, this.dimensions().h);
    this._self.spoken.name = this._value.asset;
    this.initShadow(data);
    // Children given in the lesson take the place of the record's own content. Without them the
    // value's type decides, and a type other than these two leaves just the highlight.
    if (Object.keys(this.getInnerVKML()).length) this.renderInnerVKML();
    else if (this._value.type === 'image') this.renderImage(this._value);
    else if (this._value.type === 'text') this.renderText(this._value);
    if (question instanceof MCQPlugin) this.renderMCQOption(question);
    if (question instanceof MTFPlugin) this.renderMTFOption(question);
    this.resolveModelValue(data);
    this._render = true;
  }

  /** Its index is not its place among the question's children. */
  override setIndex(): void {}

  /**
   * Replaces "$current" by the position throughout the data, nested children included: at position
   * 1, "No. $current" becomes "No. 1". This has to happen before the children are drawn from the
   * data.
   */
  setOptionIndex(data: OptionRecord): void {
    Object.assign(data, JSON.parse(JSON.stringify(data).replaceAll('$current', String(this._index))));
  }

  /** The shadow operations show and hide this highlight. */
  initShadow({ highlight, opacity, shadowColor, offsetX, offsetY, blur }: OptionRecord): void {
    const glow = { shadowColor, offsetX, offsetY, blur: numberOf(blur, 2) };
    const fill = highlight || '#E89241';
    // The sizes are percentages of the option, so the highlight covers all of it.
    const shape = this.put('shape', { type: 'roundrect', w: 100, h: 100, fill, opacity, visible: false, ...glow });
    shape?.addShadow();
    this.shadowNode = shape?._self;
  }

  renderInnerVKML(): void {
    this.put('g', { ...this.insetBox(), ...this.getInnerVKML() });
  }

  renderImage({ asset, count }: OptionValue): void {
    // A count of 0 is still a count and goes to the grid; a missing one gives a single image.
    if (numberOf(count) === undefined) this.put('image', { ...this.insetBox(), asset });
    else this.put('placeholder', { ...this.insetBox(), asset, count, type: 'gridLayout' });
    this._data.asset = asset;
  }

  renderText(value: OptionValue): void {
    const { align = 'center', valign = 'middle' } = this._data;
    const fontsize = value['fontsize'] || 200;
    // The record's value is spread first, so the box, font size and alignment set here win over
    // its fields of the same name.
    this.put('text', { ...value, ...this.insetBox(), $t: textOf(value.asset), fontsize, align, valign });
    this._data.asset = value.asset;
  }

  renderMCQOption(question: MCQPlugin): void {
    question._options.push(this);
    this.showSelection();
    this._self.cursor = 'pointer';
    this._self.spoken.isChosen = () => this.hasShadow();
    this._self.on('click', (pointer) => {
      // The question changes the highlight and the record first, so listeners to the event find
      // the new answer in place.
      const isSelected = question.selectOption(this);
      EventBus.dispatch('optionSelected', this._value);
      const res = [{ option: this._value.resvalue }];
      this.report('CHOOSE', question, pointer, { ...this.outcome(isSelected), res, optionTag: 'MCQ' });
    });
  }

  /**
   * A numeric `index` in the record marks a left-hand option, which is only dropped on and is
   * matched by that number instead of its position. An option without one is a right-hand option
   * and can be dragged.
   */
  renderMTFOption(question: MTFPlugin): void {
    const index = numberOf(this._modelValue.index);
    if (index !== undefined) {
      this._index = index;
      question._lhs_options.push(this);
      return;
    }
    question._rhs_options.push(this);
    makeDraggable(this._self);
    // Both are functions because left-hand options may be created after this one, and its match
    // changes with each drop.
    this._self.spoken.places = () => question._lhs_options.map(({ _self }) => _self);
    this._self.spoken.place = () => question.matchOf(this)?._self;
    let pressed: Point;
    this._self.on('mousedown', (pointer) => {
      pressed = { x: pointer.stageX, y: pointer.stageY };
      EventBus.dispatch('optionDrag', this._value);
      this.report('DRAG', question, pointer, { drag_id: this._value.resvalue });
    });
    // The highlight stays on while the option is dragged; drop() takes it off.
    this._self.on('pressmove', () => this.addShadow());
    this._self.on('pressup', (pointer) => this.drop(question, pointer, pressed));
  }

  resolveModelValue(data: OptionRecord): void {
    for (const action of actionsOf(eventsOf(data))) fixAsset(action, this._stage);
  }

  showSelection(): void {
    if (this._modelValue.selected === true) this.addShadow();
    else this.removeShadow();
  }

  /** On an axis without a snap point it stays where it is. */
  snapTo(left: OptionPlugin): void {
    const { x, y, w, h } = left.dimensions();
    const [snapX, snapY] = [numberOf(left._data.snapX), numberOf(left._data.snapY)];
    // A left-hand option at x 100 with a width of 200 and a snapX of 25 gives 100 + 50 = 150.
    if (snapX !== undefined) this._self.x = x + (w * snapX) / 100;
    if (snapY !== undefined) this._self.y = y + (h * snapY) / 100;
  }

  /** Shows the match of an earlier visit. Where it was let go is not kept: the middle stands in for it. */
  returnTo(left: OptionPlugin): void {
    const [box, { w, h }] = [left.dimensions(), this.dimensions()];
    // Centres this option on the left-hand one: x 100 and width 200 against an own width of 50
    // give 175. A snap point then replaces the value on its axis.
    Object.assign(this._self, { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2 });
    this.snapTo(left);
    this._self.moveToTop();
  }

  goHome(): void {
    Object.assign(this._self, { x: this._self.origX, y: this._self.origY });
  }

  private drop(question: MTFPlugin, pointer: ScenePointerEvent, pressed: Point): void {
    // Read before land(), which may change the match. Let go outside, an option that was matched
    // also loses its answer through sendBack(), while one that was not just moves home.
    const wasMatched = !!question.matchOf(this);
    const left = question.land(this);
    if (!left && wasMatched) question.sendBack(this);
    else if (!left) this.goHome();
    this.removeShadow();
    EventBus.dispatch('optionDrop', this._value);
    this.report('DROP', question, pointer, {
      ...this.outcome(!!left),
      drop_id: left?._id ?? '',
      drop_idx: left?._index ?? '',
      pos: [{ x: pointer.stageX, y: pointer.stageY }, pressed],
      res: [{ rhs: this._value.resvalue }, { lhs: left?._value.resvalue ?? '' }],
      optionTag: 'MTF',
    });
  }

  private outcome(isSelected: boolean): object {
    return { choice_id: this._value.resindex, state: isSelected ? 'SELECTED' : 'UNSELECTED' };
  }

  private report(kind: string, { item }: MCQPlugin | MTFPlugin, pointer: ScenePointerEvent, details: object): void {
    const { type, stageX: x, stageY: y } = pointer;
    EventManager.processAppTelemetry({}, kind, this, { type, x, y, itemId: item.identifier, ...details });
  }

  /**
   * The padding counts on both sides: a padX of 5 gives x 5 and a width of 90.
   */
  private insetBox(): BoxRecord {
    const [x, y] = [numberOf(this._data.padX, 0), numberOf(this._data.padY, 0)];
    return { x, y, w: 100 - 2 * x, h: 100 - 2 * y };
  }

  private put(type: string, data: ElementRecord): Plugin | undefined {
    return PluginManager.invoke<Plugin>(type, data, this, this._stage, this._theme);
  }
}
