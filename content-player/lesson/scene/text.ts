import { contains, measuringContext, type Point, type Rect } from './figures';
import { Leaf } from './node';

export interface TextStyle {
  /** A CSS font, such as "bold 24px NotoSans". */
  font: string;
  color: string;
  /** The width at which lines wrap; 0 for none. */
  lineWidth: number;
  /** Pixels from line to line; 0 for the spacing that the script needs. */
  lineHeight: number;
  /** Whether the node's `x` is the left end, the middle or the right end of the lines. */
  textAlign: 'left' | 'center' | 'right';
  textBaseline: CanvasTextBaseline;
  /** Above 0, the letters are outlined at this width instead of filled. */
  outline: number;
}

interface Layout {
  font: string;
  fontSize: number;
  lines: string[];
  width: number;
  /** The height that one line needs. */
  naturalLine: number;
  direction: CanvasDirection;
}

const DEFAULT_STYLE: TextStyle = {
  font: '20px sans-serif',
  color: '#000000',
  lineWidth: 0,
  lineHeight: 0,
  textAlign: 'left',
  textBaseline: 'hanging',
  outline: 0,
};

const PIXELS_PER_EM = 16;
const ARABIC_SCRIPT = /\p{Script=Arabic}/u;
const BEGINS_RIGHT_TO_LEFT = /^\P{L}*\p{Script=Arabic}/u;
const INDIC_SCRIPTS = /[\u0900-\u0dff]/;

/** Urdu words slope over two lines' height; Indic scripts have signs above and below their letters. */
export const spacingOf = (text: string) => (ARABIC_SCRIPT.test(text) ? 1.9 : INDIC_SCRIPTS.test(text) ? 1.45 : 1.2);

/** Measuring and drawing must agree, so the size may not depend on the canvas. A bare number means pixels. */
function inPixels(font: string): string {
  const sized = font.replace(/(\d*\.?\d+)r?em\b/, (_, ems: string) => `${Number(ems) * PIXELS_PER_EM}px`);
  return CSS.supports('font', sized) ? sized : sized.replace(/(\d) (?=[^\d\s])/, '$1px ');
}

/** Breaks between words only: a break inside one would tear joined letters apart. */
function wrap(paragraph: string, fits: (line: string) => boolean): string[] {
  if (fits(paragraph)) return [paragraph];
  const [first, ...words] = paragraph.split(/[ \t]/);
  const lines = [first];
  for (const word of words) {
    const longer = `${lines.at(-1)} ${word}`;
    if (fits(longer)) lines[lines.length - 1] = longer;
    else if (word) lines.push(word);
  }
  return lines;
}

function layOut(text: string, style: TextStyle): Layout {
  const context = measuringContext();
  // A font that cannot be read leaves the one before in place.
  context.font = DEFAULT_STYLE.font;
  context.font = inPixels(style.font);
  const widthOf = (line: string) => context.measureText(line).width;
  const fits = (line: string) => !style.lineWidth || widthOf(line) <= style.lineWidth;
  const lines = text.split(/\r\n|\r|\n/).flatMap((paragraph) => wrap(paragraph, fits));
  const fontSize = Number(/([\d.]+)px/.exec(context.font)?.[1]);
  return {
    font: context.font,
    fontSize,
    lines,
    width: Math.max(...lines.map(widthOf)),
    naturalLine: fontSize * spacingOf(text),
    direction: BEGINS_RIGHT_TO_LEFT.test(text) ? 'rtl' : 'ltr',
  };
}

/** Wrapped text. It is measured once for each text and style, so its fonts must have loaded before. */
export class TextNode extends Leaf {
  private currentStyle: TextStyle;
  private measured?: Layout;

  constructor(
    private currentText: string,
    style: Partial<TextStyle> = {},
  ) {
    super();
    this.currentStyle = { ...DEFAULT_STYLE, ...style };
  }

  get text(): string {
    return this.currentText;
  }

  set text(text: string) {
    this.currentText = text;
    this.restyle({});
  }

  get style(): Readonly<TextStyle> {
    return this.currentStyle;
  }

  /** In pixels. */
  get fontSize(): number {
    return this.layout.fontSize;
  }

  /** Changes these parts of the style, and measures again. */
  restyle(changes: Partial<TextStyle>): void {
    this.currentStyle = { ...this.currentStyle, ...changes };
    this.measured = undefined;
    this.changed();
  }

  getMeasuredLineHeight(): number {
    return this.layout.naturalLine;
  }

  getMeasuredHeight(): number {
    return this.layout.lines.length * this.lineStep;
  }

  getBounds(): Rect | undefined {
    const { width, fontSize } = this.layout;
    const { textAlign, textBaseline } = this.style;
    if (!width) return undefined;
    const rise = { top: 0, hanging: 0, middle: 0.5, alphabetic: 0.8, ideographic: 1, bottom: 1 }[textBaseline] ?? 0;
    const shift = { left: 0, center: 0.5, right: 1 }[textAlign] ?? 0;
    return { x: 0 - shift * width, y: 0 - rise * fontSize, width, height: this.getMeasuredHeight() };
  }

  protected paint(context: CanvasRenderingContext2D): void {
    const { font, fontSize, lines, naturalLine, direction } = this.layout;
    const { color, textAlign, textBaseline, outline } = this.style;
    Object.assign(context, { font, direction, textAlign, textBaseline });
    Object.assign(context, outline > 0 ? { strokeStyle: color, lineWidth: outline } : { fillStyle: color });
    // Half of a line's spare height lies above it, so that signs over the letters stay inside the box.
    const hangs = textBaseline === 'hanging' || textBaseline === 'top';
    const top = hangs ? (naturalLine - fontSize) / 2 : 0;
    const write = outline > 0 ? 'strokeText' : 'fillText';
    lines.forEach((line, index) => context[write](line, 0, top + index * this.lineStep));
  }

  /** By its box: letters are too thin for a finger. */
  protected paints(point: Point): boolean {
    const bounds = this.getBounds();
    return !!bounds && contains(bounds, point);
  }

  protected copy(): TextNode {
    return new TextNode(this.text, this.style);
  }

  private get layout(): Layout {
    return (this.measured ??= layOut(this.text, this.style));
  }

  private get lineStep(): number {
    return this.style.lineHeight || this.layout.naturalLine;
  }
}
