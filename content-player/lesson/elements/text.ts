import { contentOf, numberOf, textOf } from '../document/attributes';
import type { ElementRecord, Numeric } from '../document/types';
import { PluginManager } from '../plugin-manager';
import { TextNode, type TextStyle } from '../scene';
import type { Box } from './box';
import { Plugin } from './element';

export interface TextRecord extends ElementRecord {
  model?: string;
  param?: string;
  /** A number counts in pixels of a parent 1920 wide. */
  fontsize?: Numeric;
  weight?: Numeric;
  color?: string;
  align?: string;
  valign?: string;
  lineHeight?: Numeric;
  outline?: Numeric;
  textBaseline?: CanvasTextBaseline;
  version?: string;
}

const SHARES = new Map(Object.entries({ left: 0, center: 0.5, right: 1, top: 0, middle: 0.5, bottom: 1 }));

/** How much of the free space lies before something that is aligned so; nothing for an unknown word. */
export const shareBefore = (alignment: unknown): number | undefined => SHARES.get(textOf(alignment).toLowerCase());

/** The element's own words, else those of its model or its parameter. */
export function wordsOf(element: Plugin<TextRecord>): string {
  const { model, param } = element._data;
  const words = contentOf(element._data);
  if (words) return words;
  if (model) return textOf(element._stage.getModelValue(model));
  return param ? textOf(element.getParam(param.trim())) : '';
}

/** As CSS. A number is scaled to the parent's width when the element has a width itself. */
export function fontSizeOf({ _data, _parent }: Plugin<TextRecord>, fallback: Numeric): string {
  const size = numberOf(_data.fontsize || fallback);
  if (size === undefined) return textOf(_data.fontsize || fallback);
  return `${numberOf(_data.w) ? (size * _parent.dimensions().w) / PluginManager.defaultResWidth : size}px`;
}

/** Text on the canvas, wrapped to its box and aligned in it. */
export class TextPlugin extends Plugin<TextRecord, TextNode> {
  override _type = 'text';
  readonly lineHeightMagicNumber = 1.13;

  override initPlugin(data: TextRecord): void {
    const box = this.relativeDims();
    const across = shareBefore(data.align) ?? 0;
    const node = (this._self = new TextNode(wordsOf(this), {
      font: [data.weight, fontSizeOf(this, 20), data.font].filter(Boolean).join(' '),
      color: data.color || '#000000',
      lineWidth: box.w,
      outline: numberOf(data.outline, 0),
      textAlign: (['left', 'center', 'right'] satisfies TextStyle['textAlign'][])[across * 2],
      textBaseline: data.textBaseline || 'hanging',
    }));
    const lineFactor = numberOf(data.lineHeight, 0);
    if (lineFactor) node.restyle({ lineHeight: lineFactor * node.getMeasuredLineHeight() });
    node.x = box.x + box.w * across;
    node.y = box.y + (box.h - node.getMeasuredHeight()) * (shareBefore(data.valign) ?? 0);
    if (data.version !== 'V2') return;
    node.y += numberOf(data.offsetY, 0) * node.fontSize;
    node.restyle({ lineHeight: this.lineHeightMagicNumber * lineFactor * node.fontSize });
  }

  /** An aligned text doesn't start at the corner of its box, and returns to where it did start. */
  override render(): void {
    Object.assign(this._self, { origX: this._self.x, origY: this._self.y });
    super.render();
  }

  override drawBorder(data: ElementRecord, box: Box): void {
    super.drawBorder(data, box);
    if (this.borderShape) Object.assign(this.borderShape, { x: box.x, y: box.y });
  }

  /** An empty text leaves the old one. */
  override refresh(): void {
    this._self.text = wordsOf(this) || this._self.text;
  }
}
