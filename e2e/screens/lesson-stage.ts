import { expect } from '@playwright/test';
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
  DrovanRendererAPI?: { getRenderer(): { theme?: { _currentScene?: Stage; _director: { isChanging: boolean } } } };
}

/** The canvas of an interactive lesson. It has no roles and names, so its texts are read from its nodes. */
export class LessonStage {
  constructor(private readonly player: PlayerScreen) {}

  get canvas() {
    return this.player.frame.locator('#gameCanvas');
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

  async tap(place: Point | string): Promise<void> {
    await this.canvas.page().mouse.click(...(await this.onPage(place)));
  }

  async drag(from: Point | string, to: Point | string): Promise<void> {
    const { mouse } = this.canvas.page();
    const [start, end] = [await this.onPage(from), await this.onPage(to)];
    await mouse.move(...start);
    await mouse.down();
    await mouse.move(...end, { steps: 3 });
    await mouse.up();
  }

  private async onPage(place: Point | string): Promise<[number, number]> {
    const [x, y] = typeof place === 'string' ? await this.see(place) : place;
    const box = (await this.canvas.boundingBox())!;
    return [box.x + (box.width * x) / 100, box.y + (box.height * y) / 100];
  }
}
