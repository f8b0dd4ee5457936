import type { LessonRecord, LessonStage, LessonTheme } from '../../core/lesson';
import type { GuestPlace } from './messages';

/** A guest's stages live in its frame: here they can only be asked where the learner is. */
export const elsewhere = (): never => {
  throw new Error('This lesson plays in a frame of its own.');
};

/** What the player's controls and the app ask of the stage that a guest shows. */
class GuestStage implements LessonStage {
  readonly _stageInstanceId = '';
  readonly _data: LessonStage['_data'];
  readonly params: LessonRecord;
  readonly setParam = elsewhere;
  readonly getState = elsewhere;
  readonly setState = elsewhere;

  constructor({ stageId, canGoBack, note }: GuestPlace) {
    this._data = { id: stageId };
    this.params = { previous: canGoBack, instructions: note };
  }

  get _id(): string {
    return String(this._data['id']);
  }

  getParam(name: string): unknown {
    return this.params[name];
  }

  isItemScene(): boolean {
    return false;
  }
}

/** Stands for the theme of a guest. */
export class GuestTheme implements LessonTheme {
  readonly _id = 'theme';
  readonly _contentParams = {};
  _currentStage?: string;
  _currentScene?: GuestStage;
  progress = 0;
  readonly getParam = elsewhere;
  readonly setParam = elsewhere;
  readonly getMedia = elsewhere;
  readonly mergeStages = elsewhere;
  readonly addController = elsewhere;
  readonly clearStage = elsewhere;

  constructor(
    readonly _data: LessonTheme['_data'],
    readonly _basePath: string,
  ) {}

  /** Its own theme counts them. */
  noteQuestion(): void {}

  moveTo(place: GuestPlace): void {
    const isNew = place.stageId !== this._currentStage;
    this.progress = place.progress;
    this._currentStage = place.stageId || undefined;
    if (isNew || !this._currentScene) this._currentScene = new GuestStage(place);
    else Object.assign(this._currentScene.params, new GuestStage(place).params);
  }
}
