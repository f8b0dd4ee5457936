import { expect, type FrameLocator } from '@playwright/test';
import type { PlayerScreen } from './player';

/** In percent of the canvas. */
export type Point = [x: number, y: number];

/** What these tests read of the elements of a lesson. */
interface StageNode {
  visible: boolean;
  text?: string;
  children?: StageNode[];
  localToGlobal(x: number, y: number): { x: number; y: number };
}
interface Stage {
  _id: string;
  _self: StageNode;
  _stageController?: { _index: number; getModel(): Question };
}
export interface Question {
  type: string;
  title: string;
}
interface LessonWindow {
  DrovanRendererAPI?: {
    getRenderer(): { theme?: { _currentScene?: Stage; _director: { isChanging: boolean } } };
    tansitionTo(id: string): void;
  };
}

/** The canvas of an interactive lesson. It has no roles and names, so its texts are read from its nodes. */
export class LessonStage {
  constructor(
    private readonly player: Pick<PlayerScreen, 'control' | 'frame' | 'landmark'>,
    /** A lesson with plugins has a frame of its own. */
    private readonly frame: FrameLocator = player.frame,
  ) {}

  get canvas() {
    return this.frame.locator('#gameCanvas');
  }

  /** The stage that has come to rest, with the places of the texts that show. */
  read() {
    return this.canvas.evaluate((canvas) => {
      const theme = (window as LessonWindow).DrovanRendererAPI?.getRenderer()?.theme;
      const stage = theme?._director.isChanging ? undefined : theme?._currentScene;
      const places: Record<string, [number, number]> = {};
      const visit = (node: StageNode) => {
        if (!node.visible) return;
        const { x, y } = node.localToGlobal(0, 8);
        if (node.text) places[node.text] = [(x * 100) / canvas.clientWidth, (y * 100) / canvas.clientHeight];
        node.children?.forEach(visit);
      };
      if (stage) visit(stage._self);
      const items = stage?._stageController;
      return { id: stage?._id, question: items?.getModel(), index: items?._index, places };
    });
  }

  async shown(id: string): Promise<void> {
    await expect.poll(async () => (await this.read()).id).toBe(id);
  }

  /** Waits for a text, and answers where it stands. */
  async see(text: string): Promise<Point> {
    await expect.poll(async () => Object.keys((await this.read()).places)).toContain(text);
    return (await this.read()).places[text];
  }

  /** The red, green, blue and alpha of a point. */
  pixel(place: Point): Promise<number[]> {
    return this.canvas.evaluate((canvas: HTMLCanvasElement, [x, y]) => {
      const { width, height } = canvas;
      return [...canvas.getContext('2d')!.getImageData((width * x) / 100, (height * y) / 100, 1, 1).data];
    }, place);
  }

  /** Jumps over the stages between. */
  async skipTo(id: string): Promise<void> {
    await this.canvas.evaluate((_, id) => (window as LessonWindow).DrovanRendererAPI?.tansitionTo(id), id);
    await this.shown(id);
  }

  async tap(place: Point | string): Promise<void> {
    await this.canvas.page().mouse.click(...(await this.onPage(place)));
  }

  /** Chooses an option, and takes a way out of the popup that judges it. */
  async answer(option: string, then: string | RegExp = 'Next'): Promise<void> {
    await this.tap(option);
    await this.player.control(/^Submit$/i).click();
    await this.player.frame.locator('.pc-backdrop:visible').getByRole('button', { name: then }).click();
  }

  /** With a finger, which a browser would rather take for scrolling. */
  async drag(from: Point | string, to: Point | string): Promise<void> {
    const page = this.canvas.page();
    const screen = await page.context().newCDPSession(page);
    const [[x, y], [endX, endY]] = [await this.onPage(from), await this.onPage(to)];
    for (const share of [0, 0.5, 1]) {
      const touchPoints = [{ x: x + (endX - x) * share, y: y + (endY - y) * share }];
      await screen.send('Input.dispatchTouchEvent', { type: share ? 'touchMove' : 'touchStart', touchPoints });
    }
    const lifted = await this.canvas.evaluateHandle(() => ({
      done: new Promise((resolve) => addEventListener('pointerup', resolve, { once: true, capture: true })),
    }));
    await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await lifted.evaluate(async ({ done }) => void (await done));
    await screen.detach();
  }

  private async onPage(place: Point | string): Promise<[number, number]> {
    const [x, y] = typeof place === 'string' ? await this.see(place) : place;
    // The mouse waits for nothing: a first stage is there while the splash still covers it, and while the page slides in.
    await expect(this.player.frame.locator('#loading')).toBeHidden();
    await expect(this.player.landmark).not.toHaveCSS('pointer-events', 'none');
    const box = (await this.canvas.boundingBox())!;
    return [box.x + (box.width * x) / 100, box.y + (box.height * y) / 100];
  }
}
