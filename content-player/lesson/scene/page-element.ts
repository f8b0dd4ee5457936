import { Group } from 'konva/lib/Group';
import type { Rect } from './figures';
import { BLUR_RADIUS, SceneNode } from './node';

/**
 * Keeps an element of the page where the node is. The element must lie in a positioned box whose corner is the
 * canvas's. Its `display` is left to others; pointer events are heard on the element itself.
 */
export class PageElementNode<Html extends HTMLElement = HTMLElement> extends SceneNode {
  readonly drawn: Group = new Group({ listening: false });
  private placed = '';

  constructor(readonly htmlElement: Html) {
    super();
    Object.assign(htmlElement.style, { position: 'absolute', left: '0', top: '0', transformOrigin: '0 0' });
    this.detached();
  }

  getBounds(): Rect | undefined {
    return this.width && this.height ? { x: 0, y: 0, width: this.width, height: this.height } : undefined;
  }

  override prepare(): void {
    const style = {
      transform: `matrix(${this.drawn.getAbsoluteTransform().getMatrix().join()})`,
      opacity: String(this.drawn.getAbsoluteOpacity()),
      visibility: this.drawn.isVisible() ? '' : 'hidden',
      filter: this.lineage().some((node) => node.filters.length) ? `blur(${BLUR_RADIUS}px)` : '',
    };
    const placed = Object.values(style).join();
    if (placed !== this.placed) Object.assign(this.htmlElement.style, style);
    this.placed = placed;
  }

  /** Hidden until the next drawing places it. */
  override detached(): void {
    this.htmlElement.style.visibility = 'hidden';
    this.placed = '';
  }

  override destroy(): void {
    this.htmlElement.remove();
    super.destroy();
  }

  protected paints(): boolean {
    return false;
  }

  /** The copy of the element is not in the page yet. */
  protected copy(): PageElementNode {
    return new PageElementNode(this.htmlElement.cloneNode(true) as HTMLElement);
  }
}
