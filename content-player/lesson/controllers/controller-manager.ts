import { create } from '../../core/class';
import type { ControllerRecord } from '../document/types';
import type { Controller } from './controller';

type ControllerClass = new () => Controller;

/** Controller classes by type, and the controllers whose data has arrived by "type.id". */
class ControllerRegistry {
  readonly controllerMap: Record<string, ControllerClass | undefined> = Object.create(null);
  instanceMap: Record<string, Controller | undefined> = Object.create(null);
  readonly errors: string[] = [];

  registerController(type: string, controllerClass: ControllerClass): void {
    this.controllerMap[type] = controllerClass;
  }

  isController(type: string): boolean {
    return type in this.controllerMap;
  }

  /** The controller of a declaration, made when there is none yet. Throws when its inline data is not JSON. */
  get(declaration: ControllerRecord, baseDir = ''): Controller | undefined {
    const { type, id } = declaration;
    if (!type || !id) return undefined;
    const controllerClass = this.controllerMap[type];
    if (controllerClass) return this.instanceMap[`${type}.${id}`] ?? create(controllerClass, declaration, baseDir);
    this.addError(`No Controller found for - ${type}`);
    return undefined;
  }

  registerControllerInstance(id: string, controller: Controller): void {
    this.instanceMap[id] = controller;
  }

  getControllerInstance(id: string): Controller | undefined {
    return this.instanceMap[id];
  }

  reset(): void {
    this.instanceMap = Object.create(null);
  }

  addError(error: string): void {
    this.errors.push(error);
  }

  getErrors(): string[] {
    return this.errors;
  }
}

export const ControllerManager = new ControllerRegistry();
