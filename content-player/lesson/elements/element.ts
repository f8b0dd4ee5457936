import { isFromOutside } from '../../core/class';
import { isRecord } from '../../core/config';
import { GlobalContext, nextParamValue } from '../../core/global-context';
import { logErrorEvent } from '../../player/errors';
import { Plugin as PagePlugin } from '../../player/plugin';
import type { PluginManifest } from '../../player/plugins/repositories';
import { showToaster } from '../../player/toast';
import type { Action } from '../actions/action';
import { EventManager } from '../actions/event-manager';
import { flagOf, listOf, numberOf, textOf } from '../document/attributes';
import type { BoxRecord, DocumentRecord, ElementRecord, Many } from '../document/types';
import { conditionValue, evaluate, substitute, type Scopes } from '../expressions/expressions';
import { readPath } from '../expressions/paths';
import { isPresent } from '../expressions/values';
import { reportFault } from '../faults';
import { elementEvents, PluginManager, type ElementEvents } from '../plugin-manager';
import { ContainerNode, rect, ShapeNode, type SceneNode } from '../scene';
import { boxIn, sizeIn, type Box } from './box';
import { makeDraggable } from './drag';
import type { StagePlugin } from './stage';
import type { ThemePlugin } from './theme';

const DEFAULT_FONT = 'NotoSans, NotoSansGujarati, NotoSansOriya, NotoSansMalayalam';

let madeUpIds = 0;

/** An id for something that was declared without one. */
export const uniqueId = (prefix: string): string => `${prefix}${++madeUpIds}`;

/**
 * The base of every element of a lesson. A subclass makes its node in `initPlugin`; the base then places it, wires its
 * events and adds it to its parent. Given a manifest instead, it is a plugin of the page.
 */
export class Plugin<
  Data extends ElementRecord = ElementRecord,
  Node extends SceneNode | undefined = SceneNode | undefined,
> extends PagePlugin {
  _type = '';
  _isContainer = false;
  _render = true;
  _enableEvents = true;
  _data!: Data;
  /** A stage has no `_stage`, and the theme only itself as `_theme`. */
  _parent!: Plugin;
  _stage!: StagePlugin;
  _theme!: ThemePlugin;
  _self!: Node;
  /** The element of the page that the node stands for. */
  _div?: HTMLElement;
  _dimensions: Box = { x: 0, y: 0, w: 0, h: 0 };
  _id = '';
  id = '';
  _index = 0;
  _currIndex = 0;
  _childIds: string[] = [];
  _pluginParams: Record<string, unknown> = Object.create(null);
  _unSupportedFonts = ['notosans', 'verdana', 'notosans oriya'];
  _defaultFont?: string;
  events: string[] = [];
  appEvents: string[] = [];
  borderShape?: ShapeNode;
  /** A node that stands in for the shadow: the shadow operations show and hide it. */
  shadowNode?: SceneNode;

  declare on: ElementEvents['on'];
  declare dispatchEvent: ElementEvents['dispatchEvent'];

  static {
    Object.assign(this.prototype, elementEvents);
  }

  override init(data?: unknown, parent?: Plugin, stage?: StagePlugin, theme?: ThemePlugin): void {
    if (!parent && !(isRecord(data) && data['canvasId'])) return super.init(data as PluginManifest);
    Object.assign(this, { _data: data, _parent: parent, _stage: stage, _theme: theme });
    try {
      this.build(this._data);
    } catch (error) {
      reportFailure(error, this.constructor, { id: this._id, ...this._data }, this.ownStage);
    }
  }

  initPlugin(_data: Data): void {
    const message = 'Subclasses of plugin should implement this function';
    PluginManager.addError(message);
    throw new Error(message);
  }

  /** The stage that holds the element; for a stage, itself. */
  get ownStage(): StagePlugin | undefined {
    return this._stage;
  }

  /** What the three names of an expression stand for. */
  get scopes(): Scopes {
    return {
      app: GlobalContext._params,
      stage: this.ownStage?.params ?? {},
      content: this._theme?._contentParams ?? {},
    };
  }

  handleFont(data: ElementRecord): void {
    const font = textOf(data.font).trim();
    data.font = !font || this._unSupportedFonts.includes(font.toLowerCase()) ? this.getDefaultFont() : font;
  }

  getDefaultFont(): string {
    return (this._defaultFont = DEFAULT_FONT);
  }

  dimensions(): Box {
    return this._dimensions;
  }

  relativeDims(): Box {
    return (this._dimensions = this.getRelativeDims(this._data));
  }

  getRelativeDims(data: BoxRecord): Box {
    return this._parent ? boxIn(this._parent.dimensions(), data) : this._dimensions;
  }

  setDimensions(): void {
    const { x, y, w, h } = this.relativeDims();
    if (this._self) Object.assign(this._self, { x, y, width: w || 1, height: h || 1 });
  }

  /** Scales the node into its box. Does nothing while the node has no size. */
  setScale(): void {
    const bounds = this._self?.getBounds();
    if (!this._self || !bounds?.width || !bounds.height) return;
    const box = this.relativeDims();
    Object.assign(box, sizeIn(box, this._parent.dimensions(), bounds));
    this._self.scaleX = box.w / bounds.width;
    this._self.scaleY = box.h / bounds.height;
  }

  drawBorder(data: ElementRecord, box: Box): void {
    const node = this._self;
    if (!data.stroke || !node) return;
    const outline = rect(0, 0, box.w, box.h);
    const pen = { stroke: data.stroke, strokeWidth: numberOf(data['stroke-width'], 1) };
    if (node instanceof ShapeNode) return void node.draw(outline, pen);
    this.borderShape?.destroy();
    node.frame = this.borderShape = new ShapeNode().draw(outline, pen);
    const alpha = numberOf(data['stroke-opacity'], 1);
    Object.assign(this.borderShape, { x: node.x, y: node.y, alpha, 'z-index': node['z-index'] });
    this._parent?.container?.addChild(this.borderShape);
  }

  rotation(dataOrAngle: ElementRecord | number): void {
    const angle = numberOf(typeof dataOrAngle === 'object' ? dataOrAngle.rotate : dataOrAngle, 0);
    for (const node of [this.borderShape, this._self]) if (node) node.rotation = angle;
  }

  addShadow(): void {
    const { shadow, shadowColor, offsetX, offsetY, blur } = this._data;
    if (this.shadowNode) this.shadowNode.visible = true;
    else {
      this.node.shadow = {
        color: shadow || shadowColor || '#cccccc',
        offsetX: numberOf(offsetX, 0),
        offsetY: numberOf(offsetY, 0),
        blur: numberOf(blur, 5),
      };
    }
  }

  removeShadow(): void {
    if (this.shadowNode) this.shadowNode.visible = false;
    else this.node.shadow = undefined;
  }

  hasShadow(): boolean {
    return this.shadowNode?.visible ?? !!this._self?.shadow;
  }

  /** Whether the shadow is on afterwards. */
  toggleShadow(): boolean {
    if (this.hasShadow()) this.removeShadow();
    else this.addShadow();
    return this.hasShadow();
  }

  blur(): void {
    this.node.filters = ['blur'];
  }

  unblur(): void {
    this.node.filters = [];
  }

  enableDrag(node: SceneNode, snapTo?: string): void {
    makeDraggable(node, snapTo ? () => PluginManager.getPluginObject<Plugin>(snapTo, this) : undefined);
  }

  cache(): void {
    const { node, _dimensions: box } = this;
    node.cache({ x: 0, y: 0, width: box.w / node.scaleX, height: box.h / node.scaleY });
  }

  uncache(): void {
    this.node.uncache();
  }

  /** Draws the canvas now. A change of a node is drawn at the next tick without it. */
  update(): void {
    this._theme.update();
  }

  render(): void {
    if (this._self) this._parent.addChild(this._self, this);
    else console.warn('Skipped rendering the plugin object: ', this._id);
  }

  addChild(node: SceneNode, child?: Plugin): void {
    if (!this.container) throw new Error(`The element "${this._data.id ?? this._type}" cannot hold others.`);
    this.container.addChild(node);
    if (!child) return;
    child.setIndex(this._currIndex++);
    if (child._id) this._childIds.push(child._id);
  }

  removeChildAt(index: number): void {
    this.container?.removeChildAt(index);
  }

  removeChild(node: SceneNode): void {
    this.container?.removeChild(node);
  }

  setIndex(index: number): void {
    this._index = index;
  }

  /** Builds the elements that a record declares: type by type, in the order of its keys. */
  invokeChildren(data: DocumentRecord, parent: Plugin = this, stage = this.ownStage, theme = this._theme): void {
    for (const [type, children] of Object.entries(this.getInnerVKML(data))) {
      for (const child of listOf(children).filter(isRecord)) {
        child['pluginType'] = type;
        if (!numberOf(child['z-index'])) child['z-index'] = -1;
        try {
          PluginManager.invoke(type, child, parent, stage, theme);
        } catch (error) {
          reportFailure(error, PluginManager.pluginMap[type].p, child, stage);
        }
      }
    }
    parent.container?.sortChildren();
  }

  /** The members of a record that declare elements. */
  getInnerVKML(data: DocumentRecord = this._data): Record<string, Many<ElementRecord>> {
    const declared = Object.entries(data).filter(
      ([type, value]) => isElementType(type) && typeof value === 'object' && Object.keys(value ?? {}).length,
    );
    return Object.fromEntries(declared) as Record<string, Many<ElementRecord>>;
  }

  show(action?: Action): void {
    this.changeVisibility('show', true, action);
  }

  hide(action?: Action): void {
    this.changeVisibility('hide', false, action);
  }

  toggleShow(action?: Action): void {
    this.changeVisibility('toggleShow', !this._self?.visible, action);
  }

  /** A stage parameter; after "app.", "stage." or "content.", one of that scope. */
  getParam(name: string): unknown {
    const [, scope, rest] = /^([^.]*)\.(.*)$/.exec(name) ?? ['', 'stage', name];
    if (scope.toLowerCase() === 'app') return GlobalContext.getParam(rest);
    return scope.toLowerCase() === 'stage' ? this.ownStage?.getParam(rest) : this._theme.getParam(rest);
  }

  getPluginParam(path: string): unknown {
    return readPath(this._pluginParams, path);
  }

  setPluginParam(name: string, value: unknown, increment?: number, maximum?: number): void {
    this._pluginParams[name] = nextParamValue(this._pluginParams[name], value, increment, maximum);
  }

  setPluginParamValue(action: Action): void {
    const { 'ev-value': path, 'ev-model': model } = action;
    const page = this.ownStage ?? this._theme.newestStage;
    let value = action['param-value'];
    if (path) value = this.getPluginParam(textOf(path));
    else if (model && page) value = page.getModelValue(page.replaceExpressions(textOf(model)));

    const change = [textOf(action.param), value, numberOf(action['param-incr'])] as const;
    const scope = textOf(action['scope']).toLowerCase();
    if (scope === 'app') GlobalContext.setParam(...change);
    else if (scope === 'stage') page?.setParam(...change);
    else if (scope === 'content') this._theme.setParam(...change);
    else this.setPluginParam(...change);
  }

  /** Keeps a copy of the value for the next visit of the stage. */
  setState(key: string, value: unknown, changed?: boolean): void {
    if (changed !== undefined) this.ownStage?.isStageStateChanged(changed);
    this.ownStage?.keep(key.toLowerCase(), value);
  }

  /** A copy of what was kept. */
  getState(key: string): unknown {
    return this.ownStage?.readState(key.toLowerCase());
  }

  evaluateExpr(text: unknown): unknown {
    return evaluate(text, this.scopes);
  }

  replaceExpressions(text: string): string {
    return substitute(text, this.scopes);
  }

  /** The value of an `ev-if`: an expression, else a model path. */
  conditionValue(condition: unknown): unknown {
    return conditionValue(condition, this.scopes, (path) => this.ownStage?.getModelValue(path));
  }

  play(_action?: Action): void {
    lacks('play');
  }

  pause(_action?: Action): void {
    lacks('pause');
  }

  stop(_action?: Action): void {
    lacks('stop');
  }

  togglePlay(_action?: Action): void {
    lacks('togglePlay');
  }

  refresh(): void {
    lacks('refresh');
  }

  transitionTo(_action: Action): void {
    lacks('transitionTo');
  }

  evaluate(_action: Action): void {
    lacks('evaluate');
  }

  reload(_action: Action): void {
    lacks('reload');
  }

  restart(): void {
    lacks('restart');
  }

  /** Takes the element out of the registry. Its class stays, for the other elements of its type. */
  destroy(): void {
    PluginManager.forget(this);
    console.info(`${this._type} plugin instance got destroyed`);
  }

  private get node(): SceneNode {
    if (!this._self) throw new Error(`The element "${this._id}" draws nothing.`);
    return this._self;
  }

  private get container(): ContainerNode | undefined {
    return this._self instanceof ContainerNode ? this._self : undefined;
  }

  private build(data: Data): void {
    this.handleFont(data);
    this.initPlugin(data);
    const box = this.relativeDims();
    const node = this._self;
    if (node) Object.assign(node, { origX: box.x, origY: box.y, width: box.w, height: box.h });
    if (node && flagOf(data.enableDrag)) this.enableDrag(node, data.snapTo);
    this.appEvents.push(...listOf(data.appEvents).flatMap(({ list }) => textOf(list).match(/[^\s,]+/g) ?? []));
    if (this._enableEvents) EventManager.registerEvents(this, data);

    this._id = this.id = textOf(data.id) || textOf(data.asset) || uniqueId('plugin');
    // A plugin's timer may outlast the stage, whose ids belong to others by then.
    if (this.ownStage?._self.isDestroyed) return node?.destroy();
    if (this.claimId()) PluginManager.registerPluginObject(this);
    this.ownStage?.onLeave(() => PluginManager.forget(this));

    if (node) {
      const condition = isPresent(data['ev-if']) && data['ev-if'] !== '' ? this.conditionValue(data['ev-if']) : true;
      if (!flagOf(data.visible, true) || (condition !== undefined && !condition)) node.visible = false;
      Object.assign(node, { id: this._id, type: this._type, 'z-index': numberOf(data['z-index']) });
    }
    if (this._render) this.render();
    if (node?.visible) this.drawBorder(data, box);
    if (node?.visible && data.shadow) this.addShadow();
    if (node) this.rotation(data);
  }

  /** The lesson and the page keep their ids, and one that is only the name of an asset gives way to a declared one. */
  private claimId(): boolean {
    const [page, id] = [this.ownStage, this._id];
    if (!page || this === (page as Plugin)) return true;
    if ([page._id, this._theme._id].includes(id)) return false;
    const { elements } = page.scope;
    const isDeclared = (element: Plugin) => textOf(element._data.id) === id;
    const declared = elements[id]?.filter(isDeclared) ?? [];
    if (isDeclared(this)) elements[id] = declared;
    return isDeclared(this) || !declared.length;
  }

  /** An element that declares an event of this name decides for itself what happens. */
  private changeVisibility(event: string, visible: boolean, action?: Action): void {
    if (this.events.includes(event)) return this.dispatchEvent(event);
    if (this.node.visible === visible) return;
    this.node.visible = visible;
    if (this.borderShape) this.borderShape.visible = visible;
    EventManager.processAppTelemetry(action, visible ? 'SHOW' : 'HIDE', this);
  }
}

/** The base of elements whose node stands for an element of the page. */
export class HTMLPlugin<
  Data extends ElementRecord = ElementRecord,
  Node extends SceneNode | undefined = SceneNode | undefined,
> extends Plugin<Data, Node> {}

/** The registry also holds the page's own plugins, and a document must not build a second launcher or theme. */
const isElementType = (type: string) =>
  PluginManager.isPlugin(type) &&
  !['theme', 'stage'].includes(type) &&
  PluginManager.pluginMap[type].p.prototype instanceof Plugin;

function lacks(operation: string): void {
  PluginManager.addError(`Subclasses of plugin should implement ${operation}()`);
}

function reportFailure(error: unknown, type: object, data: ElementRecord, stage?: StagePlugin): void {
  const [event] = listOf(data.event);
  const action = listOf(event?.action)[0]?.command || event?.type || 'transistion';
  logErrorEvent(error, { type: 'plugin', objectType: data.pluginType, objectId: data.id, action });
  const message = `${data.pluginType || 'Custom'}:Plugin failed`;
  if (isFromOutside(type)) reportFault(stage, message);
  else showToaster('error', message);
  console.warn('An element could not be built', error);
}
