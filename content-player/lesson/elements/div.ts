/*
 * Lays a block of markup over the canvas. The page element is styled and filled first, then
 * `placeOnPage` returns the node that stands for it in the scene, which the base class goes on to
 * place and render.
 */
import { textOf } from '../document/attributes';
import type { ElementRecord } from '../document/types';
import { markupOf, styleOf } from '../markup';
import type { PageElementNode } from '../scene';
import { HTMLPlugin } from './element';
import { placeOnPage, triggerEvent, wireMarkup } from './page-nodes';

interface DivRecord extends ElementRecord {
  style?: string;
}

/** A block of the lesson's markup over the canvas. */
export class DivPlugin extends HTMLPlugin<DivRecord, PageElementNode> {
  override _type = 'div';

  override initPlugin(data: DivRecord): void {
    this._div = document.createElement('div');
    this._div.dir = 'auto';
    this._div.style.cssText = styleOf(textOf(data.style));
    this._div.append(markupOf(textOf(data.__cdata)));
    this._self = placeOnPage(this._div, textOf(data.id), this.relativeDims(), this._parent);
    // Comes last, because it reads the page element from `_self`.
    this.registerEvents();
  }

  registerEvents(): void {
    wireMarkup(this._self.htmlElement);
  }

  _triggerEvent(name: string): void {
    triggerEvent(name);
  }
}
