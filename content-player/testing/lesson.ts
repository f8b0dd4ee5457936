import { expect, onTestFinished, vi } from 'vitest';
import type { Action } from '../lesson/actions/action';
import type { Plugin } from '../lesson/elements/element';
import type { StagePlugin } from '../lesson/elements/stage';
import type { ThemePlugin } from '../lesson/elements/theme';
import type { RunningLesson } from '../lesson/renderer';
import type { Point, SceneNode } from '../lesson/scene';
import { contentRecord, Play, type PlayOptions } from './play';

type Body = string | Blob | object;
/** A function may answer late, or never. */
type LessonFile = Body | (() => Promise<Body>);

export interface LessonOptions extends Partial<PlayOptions> {
  /** By their path in the lesson's folder. Only `fetch` finds them. */
  files?: Record<string, LessonFile>;
}

/** An element's id, or a point in percent of the canvas. */
type Place = string | Point;

export const FOLDER = '/lessons/sample';
export const LESSON = { mimeType: 'application/vnd.drovan.vkml-archive', basePath: FOLDER };

/** For `vi.waitFor` and `expect.poll` on a busy machine. */
export const PATIENCE = { timeout: 15_000, interval: 10 };

/** A lesson in the built player. */
export class LessonPlay extends Play {
  /** The addresses that the player has fetched. */
  readonly fetched: string[] = [];
  /** How often a stage has entered. */
  entries = 0;

  get renderer(): RunningLesson | undefined {
    return this.api('getRenderer');
  }

  get theme(): ThemePlugin {
    return this.renderer?.theme as ThemePlugin;
  }

  get stage(): StagePlugin {
    return this.theme._currentScene as StagePlugin;
  }

  get canvas(): HTMLCanvasElement {
    return this.document.querySelector('#gameCanvas') as HTMLCanvasElement;
  }

  /** Calls an operation of the player's API. */
  api<Result>(operation: string, ...args: unknown[]): Result {
    return Reflect.apply(Reflect.get(this.window.DrovanRendererAPI, operation), undefined, args);
  }

  element<T = Plugin<Plugin['_data'], SceneNode>>(id: string): T {
    return this.api('getPluginInstance', id);
  }

  /** Runs an action as if the stage had declared it. */
  run(action: Action): void {
    this.api('invokeAction', { pluginId: this.stage._id, ...action });
  }

  /** Taps a button of the overlay, or does something else, and waits until the next stage has entered. */
  async turn(step: string | (() => unknown)): Promise<void> {
    const before = this.entries;
    await (typeof step === 'string' ? this.tap(step) : step());
    await vi.waitFor(() => expect(this.entries, this.text()).toBeGreaterThan(before), PATIENCE);
  }

  touch(place: Place): void {
    this.pointer('pointerdown', place);
    this.pointer('pointerup', place);
  }

  drag(from: Place, to: Place): void {
    const end = this.percentOf(to);
    this.pointer('pointerdown', from);
    this.pointer('pointermove', end);
    this.pointer('pointerup', end);
  }

  pointer(type: string, place: Place): void {
    const { x, y } = this.percentOf(place);
    const { left, top, width, height } = this.canvas.getBoundingClientRect();
    const at = { clientX: left + (width * x) / 100, clientY: top + (height * y) / 100 };
    this.canvas.dispatchEvent(new this.window.PointerEvent(type, { ...at, bubbles: true }));
  }

  /** Gives the focus to what the canvas says under this name, once it does. */
  async focusOn(name: string): Promise<void> {
    const buttons = () => [...this.document.querySelectorAll<HTMLElement>('.pc-spoken > button')];
    const button = await vi.waitUntil(() => buttons().find(({ textContent }) => textContent === name), PATIENCE);
    button.focus();
  }

  /** Presses keys one after the other, and answers what has the focus after each. */
  press(...keys: string[]): (string | null | undefined)[] {
    return keys.map((key) => {
      const focused = this.document.activeElement as HTMLElement;
      const event = new this.window.KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
      if (focused.dispatchEvent(event) && key === 'Enter') focused.click();
      return this.document.activeElement?.textContent;
    });
  }

  /** Red, green, blue and alpha. */
  pixel(place: Place): number[] {
    const { x, y } = this.percentOf(place);
    const { width, height } = this.canvas;
    this.theme.update();
    return [...(this.canvas.getContext('2d')?.getImageData((width * x) / 100, (height * y) / 100, 1, 1).data ?? [])];
  }

  /** The texts that show on the canvas. */
  texts(node: SceneNode = this.stage._self): string[] {
    const { children = [], text } = node as { children?: SceneNode[]; text?: string };
    return node.visible ? [...(text ? [text] : []), ...children.flatMap((child) => this.texts(child))] : [];
  }

  /** The middle of an element's box. */
  private percentOf(place: Place): Point {
    if (typeof place !== 'string') return place;
    const { _self: node, _dimensions: box } = this.element(place);
    const { x, y } = node.parent?.localToGlobal(node.x + box.w / 2, node.y + box.h / 2) ?? node;
    return { x: (x * 100) / this.canvas.clientWidth, y: (y * 100) / this.canvas.clientHeight };
  }
}

/** Starts a lesson, given as markup or as a record, on a canvas of 640 by 360. It goes when the test ends. */
export async function openLesson(document?: string | object, options: LessonOptions = {}): Promise<LessonPlay> {
  const lesson = new LessonPlay({ size: [640, 360], content: contentRecord(LESSON), ...options });
  onTestFinished(() => lesson.frame.remove());
  await lesson.load();

  const files = { [typeof document === 'string' ? 'index.vkml' : 'index.json']: document, ...options.files };
  const { window: page } = lesson;
  const fetchFromServer = page.fetch.bind(page);
  page.fetch = async (address, init) => {
    const path = new URL(String(address), location.href).pathname;
    lesson.fetched.push(path);
    if (!path.startsWith(`${FOLDER}/`)) return fetchFromServer(address, init);
    const file = files[path.slice(FOLDER.length + 1)];
    const body: Body | undefined = typeof file === 'function' ? await file() : file;
    if (body === undefined) return new page.Response('', { status: 404 });
    return new page.Response(typeof body === 'string' || body instanceof Blob ? body : JSON.stringify(body));
  };
  lesson.api('addEventListener', 'sceneEnter', () => lesson.entries++);
  return lesson.start();
}

/** The same, and waits until its first stage has entered. */
export async function playLesson(document: string | object, options?: LessonOptions): Promise<LessonPlay> {
  const lesson = await openLesson(document, options);
  await vi.waitFor(() => expect(lesson.entries, lesson.text()).toBeGreaterThan(0), PATIENCE);
  return lesson;
}

/** A stage over the whole canvas. */
export const stageXml = (id: string, inner = '', attributes = ''): string =>
  `<stage id="${id}" x="0" y="0" w="100" h="100" ${attributes}>${inner}</stage>`;

/** A lesson that begins at the stage "s1". */
export const themeXml = (inner: string): string => `<theme id="theme" startStage="s1">${inner}</theme>`;

export const oneStage = (inner: string, inTheme = ''): string => themeXml(inTheme + stageXml('s1', inner));

/** A picture of one colour. */
export function picture(color: string, width = 100, height = 100): Blob {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <rect width="100%" height="100%" fill="${color}"/></svg>`;
  return new Blob([svg], { type: 'image/svg+xml' });
}

/** A sound of so many milliseconds. */
export function silence(duration: number): Blob {
  const samples = new Uint8Array(duration * 8).fill(128);
  const numbers = (...values: number[]) => new Uint32Array(values);
  // One channel of 8,000 single bytes a second.
  const format = numbers(16, 0x10001, 8000, 8000, 0x80001);
  const parts = ['RIFF', numbers(36 + samples.length), 'WAVEfmt ', format, 'data', numbers(samples.length), samples];
  return new Blob(parts, { type: 'audio/wav' });
}
