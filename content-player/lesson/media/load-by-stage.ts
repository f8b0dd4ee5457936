import { isRecord } from '../../core/config';
import { EventBus } from '../../core/event-bus';
import { globalConfig, lessonStageId } from '../../core/state';
import { isbrowserpreview } from '../../host/page';
import { logErrorEvent } from '../../player/errors';
import { dataOf, flagOf, listOf, textOf } from '../document/attributes';
import { lessonFile } from '../document/files';
import type { DocumentRecord, MediaRecord, ThemeRecord } from '../document/types';
import { lineageOf } from '../elements/stage-records';
import { currentTheme } from '../running';
import { isSound, LoadQueue } from './load-queue';
import { Sound } from './sound';

declare module '../../core/events' {
  interface PlayerEvents {
    [loaded: `${string}_assetsLoaded`]: { target: undefined; data: undefined };
  }
}

/** Files of the player's own page. */
const FEEDBACK_SOUNDS = [
  { id: 'goodjob_sound', src: 'assets/sounds/goodjob.mp3', type: 'audio' },
  { id: 'tryagain_sound', src: 'assets/sounds/letstryagain.mp3', type: 'audio' },
];

const byId = <T>(): Record<string, T | undefined> => Object.create(null);

/** Holds the files that the whole lesson needs, and those of the shown stage and its two neighbours. */
export class LoadByStageStrategy {
  readonly MAX_CONNECTIONS = 50;
  /** All media but data files and sprite sheets. */
  assetMap = byId<MediaRecord>();
  readonly spriteSheetMap = byId<MediaRecord>();
  commonAssets: MediaRecord[] = [...FEEDBACK_SOUNDS];
  readonly templateAssets: MediaRecord[];
  stageManifests = byId<MediaRecord[]>();
  readonly loaders = byId<LoadQueue>();
  readonly commonLoader: LoadQueue;
  readonly templateLoader: LoadQueue;
  /** The file behind each id that a document may name. */
  private readonly files = byId<MediaRecord>();
  private stopShowingProgress?: () => void;

  /** `onDrop` is told of each stage whose files are let go. */
  constructor(
    theme: ThemeRecord,
    basePath: string,
    private readonly onDrop: (stageId: string) => void,
  ) {
    if (!theme.manifest?.media) console.info('==== manifest media not defined ====');
    for (const media of listOf(theme.manifest?.media)) this.enter(media, basePath);
    const stages = listOf(theme.stage);
    for (const stage of stages) {
      const needed = lineageOf(stages, stage).flatMap((record) => this.namedIn(record, ['asset', 'audio', 'assetId']));
      this.stageManifests[stage.id] = needed;
      if (stage.preload === true && stage.id !== theme.startStage) this.commonAssets.push(...needed);
    }
    this.templateAssets = listOf(theme.template).flatMap((template) => this.namedIn(template, ['asset']));
    this.commonLoader = this.createLoader(this.commonAssets, 'CommonLoader - asset preload error');
    this.templateLoader = this.createLoader(this.templateAssets, 'TemplateLoader - asset preload error');
  }

  /** Loads a stage and its neighbours, and lets go of all others. */
  initStage(stageId: string, nextId?: string, previousId?: string, callback?: () => void): void {
    const kept = [stageId, nextId, previousId];
    for (const id of Object.keys(this.loaders)) if (!kept.includes(id)) this.destroyStage(id);
    for (const id of kept) if (id) this.loadStage(id);
    // Last, since the callback may move on to another stage.
    if (callback) this.handleStageCallback(stageId, callback);
  }

  loadStage(stageId: string, callback?: () => void): void {
    const needed = this.filterMedia(this.stageManifests[stageId] ?? [], 'video');
    if (needed.length) this.loaders[stageId] ??= this.createLoader(needed, 'StageLoader Asset preload error', true);
    const loader = this.loaders[stageId];
    if (loader) this.loaderWithPercentage(stageId, loader);
    if (callback) this.handleStageCallback(stageId, callback);
  }

  /** Tells of a stage's files when they are there, unless the learner has moved on by then. */
  handleStageCallback(stageId: string, callback: () => void): void {
    const report = () => {
      if (lessonStageId() && lessonStageId() !== stageId) return;
      EventBus.dispatch(`${stageId}_assetsLoaded`);
      callback();
    };
    const loader = this.loaders[stageId];
    if (loader) loader.whenLoaded(report);
    else report();
  }

  isStageAssetsLoaded(stageId: string): boolean {
    return this.loaders[stageId]?.stageLoaded ?? true;
  }

  /** What was loaded, or a sprite sheet's record; else the file's address; nothing when the lesson has no such file. */
  getAsset(stageId: string, assetId: string): unknown {
    const loaders = [this.loaders[stageId], this.commonLoader, this.templateLoader];
    const loaded = loaders.map((loader) => loader?.getResult(assetId)).find(Boolean) ?? this.spriteSheetMap[assetId];
    if (loaded) return loaded;
    const src = this.fileOf(assetId)?.src;
    if (src) {
      console.info(`Asset not found. Returning - ${src}`);
      return src;
    }
    const message = 'Asset not found. Please check index.vkml';
    console.error(`"${assetId}" ${message}.`);
    const details = { type: 'content', severity: 'error', action: 'play', asset: assetId, objectId: assetId };
    logErrorEvent({ message }, details);
    return undefined;
  }

  /** Loads one more file for a stage, in the place of an earlier one of that id. */
  loadAsset(stageId: string, id?: string, src?: string, callback?: () => void): void {
    if (!id || !src) return console.warn(`Asset can't be loaded: AssetId - ${id},  Path - ${src}`);
    const loader = (this.loaders[stageId] ??= this.createLoader([], 'AssetLoader - asset preload error', true));
    loader.add([{ ...this.fileOf(id), id, src }]);
    if (callback) loader.whenLoaded(callback);
  }

  /**
   * Loads a sound for the current stage, whose record does not name it: its data does, an action, or an element deep
   * inside. Answers whether the lesson has it.
   */
  needSound(assetId: string): boolean {
    const media = this.files[assetId];
    if (!media || !isSound(media)) return false;
    const needed = this.stageManifests[lessonStageId()];
    const isNeeded = [needed, this.commonAssets, this.templateAssets].some((files) => files?.includes(media));
    if (needed && !isNeeded) {
      needed.push(media);
      this.loadAsset(lessonStageId(), media.id, media.src);
    }
    return true;
  }

  /** Has the loading panel follow the loader of the current stage. */
  loaderWithPercentage(stageId: string, loader: LoadQueue): void {
    const progress = currentTheme()?.loadingPanel.progress;
    if (!progress || stageId !== lessonStageId()) return;
    const show = (share: number) => share < 1 && (progress.value = share);
    this.stopShowingProgress?.();
    this.stopShowingProgress = loader.on('progress', show);
    show(loader.progress);
  }

  filterMedia(list: MediaRecord[], type: string): MediaRecord[] {
    return list.filter((media) => media.type !== type);
  }

  destroyStage(stageId: string): void {
    const loader = this.loaders[stageId];
    if (!loader) return;
    this.onDrop(stageId);
    loader.destroy();
    delete this.loaders[stageId];
  }

  destroy(): void {
    Sound.removeAll();
    for (const id of Object.keys(this.loaders)) this.destroyStage(id);
    this.commonLoader.destroy();
    this.templateLoader.destroy();
    this.commonAssets = [];
    this.assetMap = byId();
    this.stageManifests = byId();
  }

  private fileOf(assetId: string): MediaRecord | undefined {
    return this.assetMap[assetId] ?? this.commonAssets.find(({ id }) => id === assetId);
  }

  /** Gives a media record its full address, in place, and files it. */
  private enter(media: MediaRecord, basePath: string): void {
    media.src &&= addressOf(textOf(media.src), basePath);
    const { id, src, type } = media;
    if (!src) return;
    const file = type === 'spritesheet' ? { id: `${id}_image`, src, type: 'image' } : media;
    this.files[id] = file;
    if (type === 'spritesheet') this.spriteSheetMap[id] = readSheet(media);
    else if (type !== 'json') this.assetMap[id] = media;
    if (type === 'audiosprite' && media.data) {
      media.data.audioSprite = listOf(media.data.audioSprite);
      for (const part of media.data.audioSprite) this.files[part.id] ??= media;
    }
    if (!this.assetMap[id] || flagOf(media.preload)) this.commonAssets.push(file);
  }

  /** The files that a record's children name in one of these fields. Only groups and manifests are looked into. */
  private namedIn(record: DocumentRecord, fields: string[]): MediaRecord[] {
    return Object.entries(record).flatMap(([key, value]) =>
      listOf(value)
        .filter(isRecord)
        .flatMap((child) => {
          if (key === 'g' || key === 'manifest') return this.namedIn(child, fields);
          return listOf(this.files[textOf(fields.map((field) => child[field]).find(Boolean))]);
        }),
    );
  }

  /** Videos stream when they are played. Only stages hold pixels: those of a whole lesson could fill a phone. */
  private createLoader(files: MediaRecord[], complaint: string, isForStage = false): LoadQueue {
    const loader = new LoadQueue(this.MAX_CONNECTIONS, isForStage);
    loader.on('error', (error) => console.error(complaint, error));
    loader.add(this.filterMedia([...new Set(files)], 'video'));
    return loader;
  }
}

/** Nothing for a path that leads out of the lesson's folder. */
export function addressOf(src: string, basePath: string): string | undefined {
  if (/^https?:\/\//i.test(src)) return src;
  const folder = ((isbrowserpreview && globalConfig.value.host) || basePath).replace(/\/+$/, '');
  const address = lessonFile(folder, src.startsWith(`${folder}/`) ? src.slice(folder.length) : src);
  if (!address) console.error(`"${src}" lies outside the lesson's folder.`);
  return address;
}

/** An animation that cannot be read costs only itself. */
function readSheet(sheet: MediaRecord): MediaRecord {
  const { animations = {} } = sheet;
  for (const [name, animation] of Object.entries(animations)) {
    try {
      animations[name] = dataOf(animation);
    } catch (error) {
      console.warn(`The animation "${name}" of "${sheet.id}" cannot be read`, error);
      delete animations[name];
    }
  }
  return Object.assign(sheet, { images: [] });
}
