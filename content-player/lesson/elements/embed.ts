import { textOf } from '../document/attributes';
import type { ElementRecord } from '../document/types';
import type { ContainerNode } from '../scene';
import { Plugin } from './element';
import { groupFor, refreshChildren } from './group';

interface EmbedRecord extends ElementRecord {
  /** The controller whose current item names the template. */
  template?: string;
  'template-name'?: string;
}

/** Shows a template of the theme. Its other attributes bind the template's variables. */
export class EmbedPlugin extends Plugin<EmbedRecord, ContainerNode | undefined> {
  override _type = 'embed';

  override initPlugin(data: EmbedRecord): void {
    const { template: controller, 'template-name': name, ...variables } = data;
    const id = name || (controller && this._stage.getTemplate(controller));
    const template = id && this._theme._templateMap[id];
    if (!template) return;
    this._stage.scope.bind(
      Object.fromEntries(Object.entries(variables).map(([name, value]) => this.variable(name, textOf(value)))),
    );
    this._self = groupFor(this);
    // Elements write into their records, and the next question needs the template as it was.
    this.invokeChildren(structuredClone(template));
  }

  override refresh(): void {
    refreshChildren(this);
  }

  private variable(attribute: string, value: string): [name: string, value: string] {
    const name = attribute.replace(/^(var|ev)-/, '');
    return [name, attribute.startsWith('ev-') ? this.replaceExpressions(value) : value];
  }
}
