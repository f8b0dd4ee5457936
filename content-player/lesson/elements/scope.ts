import type { Controller } from '../controllers';
import type { Plugin } from './element';

type Names<Named> = Record<string, Named | undefined>;

/** The controller's name in "word.letters[2]", or a variable's. */
const nameIn = (expression: string): string => /^[^.[]*/.exec(expression)![0];

/** The page's own names, and those that the pages before it have left. */
export function allOf<Named>(names: Names<Named> = Object.create(null)): Names<Named> {
  return Object.assign(Object.create(null), Object.getPrototypeOf(names), names);
}

/**
 * What the names on one page of a lesson stand for. First comes what the page itself has named, then what the lesson has,
 * and only then what earlier pages have left: old lessons rely on that.
 */
export class Scope {
  /** Template variables: each stands for a controller, or a path into its current entry. */
  readonly variables: Names<string>;
  readonly controllers: Names<Controller>;
  /**
   * The page's own alone: those of earlier pages are gone. Several have one id where a template is used twice, or a grid
   * repeats its cell.
   */
  readonly elements: Names<Plugin[]> = Object.create(null);
  /** The controller whose items the page shows, under the name that it has here. */
  readonly shown: Names<Controller> = Object.create(null);

  constructor(
    private readonly lesson: Names<Controller>,
    before?: Scope,
  ) {
    this.variables = Object.create(allOf(before?.variables));
    this.controllers = Object.create(allOf(before?.controllers));
  }

  /** Binds variables that belong together: one may lead to another. */
  bind(variables: Record<string, string>): void {
    const leadsOn = ([, value]: [string, string]) => Number(nameIn(value) in variables);
    for (const [name, value] of Object.entries(variables).sort((a, b) => leadsOn(a) - leadsOn(b)))
      this.variables[name] = this.resolve(value);
  }

  /** The expression without variables: they may soon stand for something else. */
  resolve(expression: string): string {
    const name = nameIn(expression);
    const variable = this.variables[name.trim()];
    const readings = [expression];
    if (variable !== undefined) readings.push(variable + expression.slice(name.length));
    if (Object.hasOwn(this.variables, name.trim())) readings.reverse();
    return readings.find((reading) => this.controllerNamed(nameIn(reading))) ?? expression;
  }

  /** The name of the controller for which this one stands. */
  resolveName(name: string): string {
    const resolved = this.resolve(name);
    return nameIn(resolved) === resolved ? resolved : name;
  }

  getController(name: string): Controller | undefined {
    return this.controllerNamed(this.resolveName(name));
  }

  /** The controller that an expression begins with, and the path that follows. */
  locate(expression: string): { controller?: Controller; path: string } {
    const resolved = this.resolve(expression);
    const name = nameIn(resolved);
    return { controller: this.controllerNamed(name), path: resolved.slice(name.length).replace(/^\./, '') };
  }

  /** By "type.id", which several controllers of a lesson may share. */
  controllerWithId(id: string): Controller | undefined {
    const near = [this.shown, this.controllers, this.lesson].flatMap((controllers) => Object.values(controllers));
    return near.find((controller) => controller?._id === id);
  }

  private controllerNamed(nameAsWritten: string): Controller | undefined {
    const name = nameAsWritten.trim();
    const own = Object.hasOwn(this.controllers, name) ? this.controllers[name] : undefined;
    return this.shown[name] ?? own ?? this.lesson[name] ?? this.controllers[name];
  }
}
