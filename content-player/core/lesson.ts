/** What the rest of the player uses of an interactive lesson. The lesson's code is loaded only with a lesson. */

export type LessonRecord = Record<string, unknown>;

export interface LessonElement {
  readonly _self?: unknown;
  readonly _data?: LessonRecord;
  readonly ownStage?: LessonStage;
  addChild(displayObject: unknown, child: LessonElement): void;
  removeChildAt(index: number): void;
  removeChild(displayObject: unknown): void;
  dimensions(): LessonRecord;
  relativeDims(): LessonRecord;
  addShadow(): void;
  removeShadow(): void;
  toggleShadow(): boolean;
  hasShadow(): boolean;
  drawBorder(data: LessonRecord, box: LessonRecord): void;
  rotation(angle: number): void;
  blur(): void;
  unblur(): void;
  invokeChildren(data: LessonRecord, parent: unknown, stage: unknown, theme: unknown): void;
}

export interface LessonController {
  readonly _model?: LessonRecord | LessonRecord[];
  readonly _index: number;
  hasPrevious(): boolean;
}

export interface LessonStage {
  readonly _data: LessonRecord & { 'org.drovan.video'?: { videoPlayer?: { pause(): void } } };
  readonly _stageInstanceId: string;
  readonly _stageController?: LessonController;
  readonly params: LessonRecord;
  getParam(name: string): unknown;
  setParam(name: string, value: unknown): void;
  getState(key: string): unknown;
  setState(key: string, value: unknown, changed?: boolean): void;
  isItemScene(): boolean;
}

export interface LessonTheme {
  readonly _id: string;
  readonly _basePath: string;
  readonly _data: LessonRecord & { manifest?: unknown; stage?: LessonRecord | LessonRecord[] };
  readonly _currentStage?: string;
  readonly _currentScene?: LessonStage;
  /** While a stage is being built, `_currentScene` is still the one before it. */
  readonly stageInMaking?: LessonStage;
  readonly _contentParams: LessonRecord;
  /** The percentage of the lesson that lies behind the learner. */
  readonly progress: number;
  getParam(name: string): unknown;
  setParam(name: string, value: unknown): void;
  getMedia(id: string): LessonRecord | undefined;
  mergeStages(first: LessonRecord, second: LessonRecord): LessonRecord;
  clearStage(): void;
  addController(data: LessonRecord): void;
  /** Told of every question that is asked or answered. */
  noteQuestion(id: string, isAnswered: boolean): void;
}

export interface LessonRenderer {
  running: boolean;
  /** Asks for a redraw at the next tick. */
  update: boolean;
  readonly theme?: LessonTheme;
  readonly managers: {
    commands: { handle(action: LessonRecord): void };
    controllers: { getControllerInstance(id: string): LessonController | undefined };
    assets: { getAsset(id: string): LessonRecord | undefined; loadAsset(stageId: string, id: string): unknown };
    recorder: {
      readonly mediaFiles: string[];
      startRecording(action: LessonRecord): void;
      stopRecording(action: LessonRecord): void;
    };
  };
  pause(): void;
  resume(): void;
  cleanUp(): void;
}
