import { files } from '../files';
import type { Recording } from './types';

/** Plenty for speech: a minute takes 240 kB. */
const BITS_PER_SECOND = 32_000;

class MicrophoneRecording implements Recording {
  private stream?: MediaStream;
  private recorder?: MediaRecorder;
  private sound?: Promise<Blob>;
  private isReleased = false;

  constructor(private readonly path: string) {}

  async start(): Promise<void> {
    try {
      this.stream = await navigator.mediaDevices.getUserMedia({ audio: true });
      if (this.isReleased) throw new Error('The recording was given up');
      this.recorder = new MediaRecorder(this.stream, { audioBitsPerSecond: BITS_PER_SECOND });
      this.sound = soundOf(this.recorder);
      this.recorder.start();
    } catch (cause) {
      this.release();
      throw new Error(`The microphone can't be used: ${(cause as Error).message}`, { cause });
    }
  }

  async stop(): Promise<void> {
    if (this.recorder?.state === 'recording') this.recorder.stop();
    const sound = await this.sound;
    if (!sound?.size) throw new Error('Nothing was recorded');
    await files.write(this.path, sound);
  }

  release(): void {
    this.isReleased = true;
    for (const track of this.stream?.getTracks() ?? []) track.stop();
  }
}

/** A recorder also stops by itself, when the microphone is taken away. */
function soundOf(recorder: MediaRecorder): Promise<Blob> {
  const pieces: Blob[] = [];
  recorder.ondataavailable = ({ data }) => pieces.push(data);
  return new Promise((resolve) => (recorder.onstop = () => resolve(new Blob(pieces))));
}

/** Recordings are the ".wav" files right in the data folder. */
function isRecording(path: string): boolean {
  const folder = files.externalDataDirectory;
  return path.startsWith(folder) && /^[^/\\]+\.wav$/.test(path.slice(folder.length));
}

/** A recording into a ".wav" file right in the data folder; other paths are refused. The format is the browser's. */
export function openRecording(path: string): Recording {
  if (!isRecording(path)) throw new Error(`A recording can't be written to ${path}`);
  return new MicrophoneRecording(path);
}

/** Removes one recording; other paths are refused. */
export async function removeRecording(path: string): Promise<void> {
  if (!isRecording(path)) throw new Error(`${path} is no recording`);
  await files.remove(path);
}

/** Removes all recordings, also those of a time when the app was killed. */
export async function removeAllRecordings(): Promise<void> {
  const entries = await files.readEntries(files.externalDataDirectory);
  await Promise.all(
    entries.filter(({ nativeURL }) => isRecording(nativeURL)).map(({ nativeURL }) => files.remove(nativeURL)),
  );
}
