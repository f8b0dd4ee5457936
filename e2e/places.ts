import type { Page } from '@playwright/test';

/** Numbers for each thing on the screen, as seen from the side at which the page's texts begin. */
export type Places = Record<string, number[]>;

/** From where to where everything on the screen reaches, and to which side each arrow points. */
export const placesOn = (page: Page): Promise<Places> => page.evaluate(readPlaces);

/** What stands or points elsewhere than on a screen with the same texts. */
export function differences(places: Places, others: Places): string[] {
  const isSame = (a: number[] = [], b: number[] = []) =>
    a.length === b.length && a.every((value, index) => Math.abs(value - b[index]) < 1.5);
  return [...new Set([...Object.keys(places), ...Object.keys(others)])]
    .filter((key) => !isSame(places[key], others[key]))
    .map((key) => `${key}: ${places[key]} instead of ${others[key]}`);
}

/** Runs in the page, so it can use nothing but what it holds. */
async function readPlaces(): Promise<Places> {
  const isRtl = document.documentElement.dir === 'rtl';
  const places: Places = {};
  const arrows: { key: string; svg: SVGSVGElement | Promise<SVGSVGElement>; turn: DOMMatrix }[] = [];

  const noteBox = (key: string, left: number, right: number) =>
    (places[key] = isRtl ? [innerWidth - right, innerWidth - left] : [left, right]);

  /** A side counts as a hundred pixels, so that no tolerance hides it; zero is neither. */
  const noteTip = (key: string, lean: number) =>
    (places[`${key} tip`] = [Math.abs(lean) < 0.01 ? 0 : Math.sign(lean) * (isRtl ? -100 : 100)]);

  const turnOf = ({ rotate, scale, transform }: CSSStyleDeclaration) => {
    const [x, y = x] = scale === 'none' ? [1] : scale.split(' ').map(Number);
    const own = new DOMMatrix(transform === 'none' ? '' : transform);
    return new DOMMatrix()
      .rotate(parseFloat(rotate) || 0)
      .scale(x, y)
      .multiply(own);
  };

  /** Two borders that meet are a chevron. */
  const noteChevron = (key: string, style: CSSStyleDeclaration, turn: DOMMatrix) => {
    const { borderTopWidth, borderRightWidth, borderBottomWidth, borderLeftWidth } = style;
    const [top, right, bottom, left] = [borderTopWidth, borderRightWidth, borderBottomWidth, borderLeftWidth].map(
      (width) => parseFloat(width) > 0,
    );
    if (top === bottom || left === right) return;
    noteTip(key, turn.a * (right ? 1 : -1) + turn.c * (bottom ? 1 : -1));
  };

  /** To which side the lines of a picture lean, most of all those far from its middle line: the two wings of an arrow. */
  const leanOf = (svg: SVGSVGElement, { a, b, c, d }: DOMMatrix) => {
    const lines = [...svg.querySelectorAll<SVGGeometryElement>('path, line, polyline, polygon')];
    const points = lines.flatMap((line) =>
      Array.from({ length: 50 }, (_, step) => line.getPointAtLength((line.getTotalLength() * step) / 49)),
    );
    const middleOf = (values: number[]) => (Math.min(...values) + Math.max(...values)) / 2;
    const [left, top] = [middleOf(points.map(({ x }) => x)), middleOf(points.map(({ y }) => y))];
    const size = Math.max(...points.map(({ x, y }) => Math.hypot(x - left, y - top)));
    const leans = points.map((point) => {
      const [x, y] = [(point.x - left) / size, (point.y - top) / size];
      return (a * x + c * y) * (b * x + d * y) ** 2;
    });
    return leans.reduce((sum, lean) => sum + lean, 0) / leans.length;
  };
  const fetchSvg = async (address: string) => {
    const text = await (await fetch(address)).text();
    return new DOMParser().parseFromString(text, 'image/svg+xml').documentElement as unknown as SVGSVGElement;
  };

  const noteText = (key: string, text: Node, element: Element, style: CSSStyleDeclaration, box: DOMRect) => {
    const range = document.createRange();
    range.selectNode(text);
    // A text of several lines that runs its own way is only as a whole at the page's side.
    const runsItsOwnWay = element.closest('[dir]:not(html)') || style.unicodeBidi === 'plaintext';
    if (runsItsOwnWay && range.getBoundingClientRect().height > 1.5 * range.getClientRects()[0].height) return;
    const { left, right } = range.getBoundingClientRect();
    // What is cut off may lie on either side.
    if (style.display === 'inline') noteBox(key, left, right);
    else noteBox(key, Math.max(left, box.left), Math.min(right, box.right));
  };

  const visit = (element: Element, path: string, above: DOMMatrix) => {
    const style = getComputedStyle(element);
    if (!element.checkVisibility({ visibilityProperty: true, opacityProperty: true })) return;
    const turn = above.multiply(turnOf(style));
    const box = element.getBoundingClientRect();
    if (box.width && box.height && style.display !== 'inline') noteBox(path, box.left, box.right);
    noteChevron(path, style, turn);
    for (const part of ['::before', '::after']) {
      const drawn = getComputedStyle(element, part);
      if (drawn.content !== 'none') noteChevron(path + part, drawn, turn.multiply(turnOf(drawn)));
    }

    const host = (element.getRootNode() as ShadowRoot).host;
    const isArrow = (name?: string | null) => /arrow|chevron|caret/.test(name ?? '');
    if (element instanceof SVGSVGElement) {
      if (isArrow(host?.getAttribute('name'))) arrows.push({ key: path, svg: element, turn });
      return;
    }
    if (element instanceof HTMLImageElement && isArrow(element.src)) {
      arrows.push({ key: path, svg: fetchSvg(element.src), turn });
    }
    for (const text of element.childNodes) {
      const words = text.nodeType === Node.TEXT_NODE && text.nodeValue?.trim();
      if (words) noteText(`${path} “${words.replace(/[\u2066-\u2069]/g, '')}”`, text, element, style, box);
    }
    const children = [...(element.shadowRoot?.children ?? []), ...element.children];
    children.forEach((child, index) => visit(child, `${path} > ${child.localName}:${index}`, turn));
  };
  visit(document.querySelector('ion-app')!, '', new DOMMatrix());

  for (const { key, svg, turn } of arrows) {
    const picture = await svg;
    const isLoose = !picture.isConnected;
    if (isLoose) document.body.append(picture);
    noteTip(key, leanOf(picture, turn));
    if (isLoose) picture.remove();
  }
  return places;
}
