import { create } from '../../core/class';
import type { ControllerRecord } from '../document/types';
import { currentTheme } from '../running';
import type { Controller } from './controller';
import { isFileAtHand } from './controller-files';

type ControllerClass = new () => Controller;

/** Controller classes by type, and the controllers whose data has arrived by "type.id". */
class ControllerRegistry {
  readonly controllerMap: Record<string, ControllerClass | undefined> = Object.create(null);
  instanceMap: Record<string, Controller | undefined> = Object.create(null);
  /** In the order in which their data has arrived. */
  loaded: Controller[] = [];
  readonly errors: string[] = [];
  /** The data that each was declared with; empty for one that reads a file. */
  private readonly sources = new WeakMap<Controller, string>();

  registerController(type: string, controllerClass: ControllerClass): void {
    this.controllerMap[type] = controllerClass;
  }

  isController(type: string): boolean {
    return type in this.controllerMap;
  }

  /**
   * The controller of a declaration, made when there is none yet. Pages may use one id for data of their own. Throws when
   * its inline data is not JSON.
   */
  get(declaration: ControllerRecord, baseDir = ''): Controller | undefined {
    const { type, id, __cdata } = declaration;
    if (!type || !id) return undefined;
    const controllerClass = this.controllerMap[type];
    if (!controllerClass) {
      this.addError(`No Controller found for - ${type}`);
      return undefined;
    }
    const source = __cdata ? JSON.stringify(__cdata) : '';
    const namesakes = this.loaded.filter(({ _id }) => _id === `${type}.${id}`);
    const known = namesakes.find((controller) => this.sources.get(controller) === source);
    if (known) return known;
    // Without data it means one that is declared elsewhere.
    if (namesakes.length && !source && !isFileAtHand(baseDir, `${type}/${id}.json`)) return namesakes[0];
    const controller = create(controllerClass, declaration, baseDir);
    this.sources.set(controller, source);
    return controller;
  }

  registerControllerInstance(id: string, controller: Controller): void {
    this.instanceMap[id] = controller;
    this.loaded.push(controller);
  }

  /** Of several with this id the one that the page, or else the lesson, has named. */
  getControllerInstance(id: string): Controller | undefined {
    return currentTheme()?.newestStage?.scope.controllerWithId(id) ?? this.instanceMap[id];
  }

  reset(): void {
    this.instanceMap = Object.create(null);
    this.loaded = [];
  }

  addError(error: string): void {
    this.errors.push(error);
  }

  getErrors(): string[] {
    return this.errors;
  }
}

export const ControllerManager = new ControllerRegistry();
