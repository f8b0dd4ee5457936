import { Class } from '../../core/class';
import { isRecord } from '../../core/config';
import { textOf } from '../document/attributes';
import type { Flag, ControllerRecord } from '../document/types';
import type { EvaluationResult } from '../evaluators/item';
import { readPath, writePath } from '../expressions/paths';
import { ControllerManager } from './controller-manager';

export type Entry = Record<string, unknown>;

export interface ControllerData extends Entry {
  showImmediateFeedback?: Flag;
  saveState?: Flag;
}

export interface FeedbackMessage {
  type?: string;
  asset?: string;
}

/** Holds what a lesson's elements show, one entry at a time. Until its data has arrived it has no entries. */
export class Controller extends Class {
  /** "type.id" */
  _id = '';
  _name = '';
  _type = '';
  _data?: ControllerData;
  _model?: Entry | Entry[];
  /** The number of entries. */
  _repeat = 0;
  /** -1 before the first entry. */
  _index = -1;
  _loaded = false;
  _error = false;

  override init(declaration: ControllerRecord, baseDir: string): void {
    this._type = declaration.type ?? '';
    this._id = `${declaration.type}.${declaration.id}`;
    this._name = textOf(declaration.name);
    this.initController(declaration, baseDir);
  }

  initController(_declaration: ControllerRecord, _baseDir: string): void {
    ControllerManager.addError('Subclasses of Controller should implement initController()');
  }

  onLoad(_data: unknown, _model?: unknown): void {
    ControllerManager.addError('Subclasses of Controller should implement onLoad()');
  }

  reset(): void {
    this._index = -1;
  }

  /** An index of 0 changes nothing. */
  setIndex(index: number): void {
    if (this._loaded) this._index = Math.max(-1, Math.min(index || this._index, this._repeat - 1));
  }

  incrIndex(step?: number): void {
    if (this._loaded) this._index = Math.min(this._index + (step || 1), this._repeat - 1);
  }

  decrIndex(step?: number): void {
    if (this._loaded) this._index = Math.max(this._index - (step || 1), -1);
  }

  getCount(): number {
    return this._repeat;
  }

  hasNext(): boolean {
    return this._loaded && this._index < this._repeat - 1;
  }

  hasPrevious(): boolean {
    return this._loaded && this._index > 0;
  }

  next(): Entry | undefined {
    if (!this.hasNext()) return undefined;
    this._index++;
    return this.current();
  }

  previous(): Entry | undefined {
    if (!this.hasPrevious()) return undefined;
    this._index--;
    return this.current();
  }

  /** The entry at the index, or its `model` when it has one. */
  current(): Entry | undefined {
    if (!this._loaded || this._index < 0 || this._index >= this._repeat) return undefined;
    return this.innerModel() ?? this.getModel();
  }

  /** The entry at the index; the first one before the start. */
  getModel(): Entry | undefined {
    return Array.isArray(this._model) ? this._model[Math.max(this._index, 0)] : this._model;
  }

  getTemplate(): string | undefined {
    return this.getModel()?.['template'] as string | undefined;
  }

  /** The value at a path of the current entry, or of its `model` when the entry has none that counts as true. */
  getModelValue(path?: string): unknown {
    return path ? readPath(this.holderOf(path), path) : this.getModel();
  }

  setModelValue(name: string, value: unknown, field?: string): void {
    const path = field ? `${name}.${field}` : name;
    // The path may begin with the `model` itself, which then has no place for it.
    if (!writePath(this.holderOf(name), path, value)) writePath(this.getModel(), path, value);
  }

  evalItem(): EvaluationResult | undefined {
    ControllerManager.addError('evalItem() is not supported by this Controller');
    return undefined;
  }

  feedback(): FeedbackMessage | undefined {
    ControllerManager.addError('feedback() is not supported by this Controller');
    return undefined;
  }

  /** Takes the data that has arrived, and enters the registry. */
  protected hold(data: ControllerData, model: Entry | Entry[]): void {
    this._data = data;
    this._model = model;
    this._repeat = Array.isArray(model) ? model.length : 1;
    this._loaded = true;
    ControllerManager.registerControllerInstance(this._id, this);
  }

  private innerModel(): Entry | undefined {
    const model = this.getModel()?.['model'];
    return isRecord(model) ? model : undefined;
  }

  private holderOf(path: string): Entry | undefined {
    const entry = this.getModel();
    return readPath(entry, path) ? entry : (this.innerModel() ?? entry);
  }
}
