import type { Recording } from '@platform/player/types';
import { AppConfig } from '../../core/config';
import { nativeBridge } from '../../host/page';

export interface RecorderResponse {
  status: 'success' | 'error';
  filePath?: string;
  media?: Recording;
  /** 1 is a full match. */
  result?: { totalScore: number };
  errMessage?: string;
  error?: unknown;
}

export interface Recorder {
  start(path: string): Promise<RecorderResponse>;
  stop(instance: RecorderResponse): Promise<RecorderResponse>;
  process(path: string, lineIndex: unknown): Promise<RecorderResponse>;
}

function withoutMicrophone(operation: string): RecorderResponse {
  console.info(`AndroidRecorder.${operation} called.`);
  return { status: 'success', errMessage: 'Media is not available.' };
}

/** Records through the phone, and takes every recording for a full match. */
const deviceRecorder: Recorder = {
  async start(path) {
    const media = nativeBridge()?.openRecording?.(path);
    if (!media) return withoutMicrophone('startRecording');
    // The microphone is the app's, and would stay on after the player has closed.
    addEventListener('pagehide', () => media.release(), { once: true });
    await media.start();
    return { status: 'success', media };
  },

  async stop({ media }) {
    if (!media) return withoutMicrophone('stopRecording');
    await media.stop().finally(() => media.release());
    console.info('Audio recording successfull.');
    return { status: 'success' };
  },

  process: () =>
    Promise.resolve({
      status: 'success',
      result: { totalScore: 1 },
      errMessage: 'Process recording for android is not integrated.',
    }),
};

/** The recorder that is in use. Its operations run in the order in which they were asked for, and never reject. */
class Speech {
  readonly recorder: string = AppConfig.recorder ?? 'android';
  recording = false;
  /** The answer to the last start that succeeded, until that recording is processed. */
  mediaInstance?: RecorderResponse;
  private lastTurn: Promise<unknown> = Promise.resolve();

  getRecorder(): Recorder {
    if (this.recorder !== 'sonavel') return deviceRecorder;
    const { sonavel } = window as { sonavel?: { recorder: Recorder } };
    if (!sonavel) throw new Error('The speech recorder is not installed.');
    return sonavel.recorder;
  }

  startRecording(path: string): Promise<RecorderResponse> {
    return this.inTurn('Error start recording audio:', async () => {
      this.recording = false;
      this.mediaInstance = undefined;
      const response = await this.getRecorder().start(path);
      if (response.status !== 'success') return response;
      this.recording = true;
      return (this.mediaInstance = { ...response, filePath: path });
    });
  }

  stopRecording(): Promise<RecorderResponse> {
    return this.inTurn('Error stop recording audio:', async (): Promise<RecorderResponse> => {
      const instance = this.mediaInstance;
      if (!this.recording || !instance) return { status: 'error', error: 'no recording instance available.' };
      this.recording = false;
      // A take that was not saved must not be scored.
      this.mediaInstance = undefined;
      const response = await this.getRecorder().stop(instance);
      if (response.status !== 'success') return response;
      console.info(`Audio file saved at ${instance.filePath}`);
      return (this.mediaInstance = instance);
    });
  }

  /** Answers nothing without a recording, or without a line. */
  processRecording(lineIndex: unknown, filePath?: string): Promise<RecorderResponse | undefined> {
    return this.inTurn('Error processing audio:', async () => {
      const path = filePath || this.mediaInstance?.filePath;
      if (!path || !lineIndex) return undefined;
      const response = await this.getRecorder().process(path, lineIndex);
      // One that is under way still has to be stopped.
      if (!this.recording) this.mediaInstance = undefined;
      return response;
    });
  }

  /** A stop may come while the learner is still being asked for the microphone. */
  private inTurn<T>(failure: string, operation: () => Promise<T>): Promise<T | RecorderResponse> {
    const turn = this.lastTurn.then(operation).catch((error: unknown): RecorderResponse => {
      console.error(failure, error);
      return { status: 'error', error };
    });
    this.lastTurn = turn;
    return turn;
  }
}

export const speech = new Speech();
