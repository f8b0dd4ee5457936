/*
 * Plays, pauses and stops a lesson's sounds and reports each of these steps as a LISTEN event. A
 * map shared by all methods holds a record under `stage:asset`; play() reuses the sound found
 * there or has createSound() make and enter one. Pausing and stopping keep the record for the next
 * play, while destroying, reclaiming and a failed start take it out. An action's callback runs
 * when its sound ends, or after a delay when it can't be heard.
 */
import { lessonStageId, muted } from '../../core/state';
import type { Action } from '../actions/action';
import { EventManager } from '../actions/event-manager';
import { Ticker } from '../scene';
import { AssetManager } from './asset-manager';
import { Sound, type SoundInstance } from './sound';

export interface SoundRecord {
  object?: SoundInstance;
  /** The id is the record's key. */
  _data?: { id: string };
}

/** Milliseconds. A sound that fails and is to begin again at its end would keep the phone busy. */
const AFTER_FAILURE = 500;

/**
 * A failed sound counts as over too, so play() tries it again and reclaim() may drop it.
 */
const isOver = ({ playState }: SoundInstance) => playState !== 'playing' && playState !== 'initialised';

/** Plays every sound of a lesson, with one record for each stage and asset. */
class LessonAudio {
  /** Above this many records, a new sound takes the place of one that is over. */
  readonly MAX_INSTANCES = 10;
  readonly instances = new Map<string, SoundRecord>();

  constructor() {
    // Reaches the sounds already held; play() sets the flag on the one it starts.
    muted.subscribe((isMuted) => {
      for (const { object } of this.instances.values()) if (object) object.muted = isMuted;
    });
  }

  get muted(): boolean {
    return muted.value;
  }

  uniqueId({ stageId, asset }: Action): string {
    return `${stageId}:${asset}`;
  }

  /** Starts, resumes or restarts. What waits for a sound goes on without one that can't be heard. */
  play(action?: Action, given?: SoundRecord): SoundRecord {
    const done = () => action?.cb?.({ status: 'success' });
    const skip = () => setTimeout(() => Ticker.unlessHeld(done), AFTER_FAILURE);
    if (!action?.asset) {
      console.warn('Asset is not given to play.', action);
      skip();
      return {};
    }
    // Comes before the sound is made, since this may begin loading a file the stage doesn't name.
    // The answer is not needed: the check for `failed` below covers a sound that can't play.
    AssetManager.needSound(action.asset);
    const record = given ?? this.recordOf(action);
    const sound = record.object ?? this.createSound(record, action, action.asset);
    // stop() and stopAll() leave the volume at 0, so a reused sound would stay silent without
    // this.
    sound.volume = 1;
    sound.muted = this.muted;
    if (sound.paused) sound.resume();
    else if (isOver(sound)) sound.play();

    if (sound.playState === 'failed') {
      this.instances.delete(this.uniqueId(action));
      console.info(`Audio with 'id :${action.asset}' is not found..`);
      skip();
      return record;
    }
    this.report(action, 'PLAY');
    sound.onComplete((state) => (state === 'finished' ? done() : skip()));
    return record;
  }

  togglePlay(action?: Action): void {
    if (!action?.asset) return console.warn('Asset is not given to toggle play.', action);
    const sound = this.recordOf(action).object;
    if (sound && !isOver(sound) && !sound.paused) this.pause(action);
    else this.play(action);
  }

  pause(action?: Action, given?: SoundRecord): void {
    if (!action?.asset) return console.warn('Asset is not given to toggle pause.', action);
    const sound = (given ?? this.recordOf(action)).object;
    if (sound?.playState !== 'playing') return;
    sound.pause();
    this.report(action, 'PAUSE');
  }

  stop(action: Action): void {
    const sound = this.recordOf(action).object;
    if (!sound || sound.playState === 'finished') return;
    sound.volume = 0;
    sound.stop();
    this.report(action, 'STOP');
  }

  /** Reported only when an action asks for it. */
  stopAll(action?: Action): void {
    for (const { object } of this.instances.values()) if (object) object.volume = 0;
    Sound.stopAll();
    EventManager.processAppTelemetry(action, 'LISTEN', undefined, { subtype: 'STOP_ALL' });
  }

  reclaim(): void {
    if (this.instances.size <= this.MAX_INSTANCES) return;
    // Takes the earliest entered record that is over. When none is, nothing goes and the map
    // grows: with 11 sounds still playing, a twelfth is simply added.
    const [key, record] = [...this.instances].find(([, { object }]) => object && isOver(object)) ?? [];
    if (key && record) this.destroyObject(record, key);
  }

  destroy(stageId: string, asset: string): void {
    this.destroyObject(this.recordOf({ stageId, asset }), this.uniqueId({ stageId, asset }));
  }

  destroyObject(record: SoundRecord, key: string): void {
    record.object?.destroy();
    // A caller may still hold the record that play() returned; once emptied, playing it again
    // makes a new sound instead of using the destroyed one.
    record.object = undefined;
    this.instances.delete(key);
  }

  /** Ends all sounds too: nothing could stop them afterwards. */
  cleanUp(): void {
    for (const [key, record] of this.instances) this.destroyObject(record, key);
  }

  mute(): void {
    muted.value = true;
  }

  unmute(): void {
    muted.value = false;
  }

  private recordOf(action: Action): SoundRecord {
    // The empty record is not entered in the map, so pausing or stopping an unknown sound leaves
    // no trace.
    return this.instances.get(this.uniqueId(action)) ?? {};
  }

  private createSound(record: SoundRecord, action: Action, asset: string): SoundInstance {
    this.reclaim();
    record._data = { id: this.uniqueId(action) };
    this.instances.set(record._data.id, record);
    AssetManager.addStageAudio(lessonStageId(), asset);
    return (record.object = Sound.play(asset));
  }

  private report(action: Action, subtype: string): void {
    // Works on a copy, so the caller's action keeps its plain asset id while the event carries the
    // key, such as `s1:bell`.
    EventManager.processAppTelemetry({ ...action, asset: this.uniqueId(action) }, 'LISTEN', undefined, { subtype });
  }
}

export const AudioManager = new LessonAudio();
