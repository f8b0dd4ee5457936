/*
 * Tests recordings from the request for the microphone to the written file, with `getUserMedia`
 * replaced in the tests that start one. A generated tone stands in for a voice, so the written
 * file can be decoded and searched for sound. The other tests cover a refusal, a release that
 * comes before the grant, and paths that are not recordings.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { files } from '../files';
import { openRecording, removeRecording } from './index';

const PATH = `${files.externalDataDirectory}take.wav`;
const askForMicrophone = () => vi.spyOn(navigator.mediaDevices, 'getUserMedia');

async function hum() {
  // A page may make sound only after a tap.
  await userEvent.click(document.documentElement);
  const context = new AudioContext();
  onTestFinished(() => context.close());
  const [tone, microphone] = [context.createOscillator(), context.createMediaStreamDestination()];
  tone.connect(microphone);
  tone.start();
  return { context, stream: microphone.stream };
}

afterEach(() => vi.restoreAllMocks());

test('a take is a file that holds the sound, and the microphone is free afterwards', async () => {
  const { context, stream } = await hum();
  askForMicrophone().mockResolvedValue(stream);
  const recording = openRecording(PATH);
  await recording.start();
  const began = context.currentTime;
  // Measured by the audio clock, so half a second of tone has really been produced, however slowly
  // the machine runs.
  await expect.poll(() => context.currentTime - began).toBeGreaterThan(0.5);
  await recording.stop();
  recording.release();

  // `decodeAudioData` takes a whole buffer, and the copy has one with exactly the file's bytes.
  const sound = await context.decodeAudioData((await files.readAsBytes(PATH)).slice().buffer);
  // An oscillator swings between -1 and 1 by default, so a recorded tone passes 0.5 easily, and
  // silence would not.
  expect(sound.getChannelData(0).some((sample) => sample > 0.5)).toBe(true);
  expect(stream.active).toBe(false);
});

test('a refused microphone is an error, and so is a stop after it', async () => {
  askForMicrophone().mockRejectedValue(new DOMException('Permission denied', 'NotAllowedError'));
  const recording = openRecording(PATH);
  await expect(recording.start()).rejects.toThrow('Permission denied');
  // `start` failed before it had a recorder, so `stop` finds no sound and writes no file.
  await expect(recording.stop()).rejects.toThrow('Nothing was recorded');
});

test('a microphone that is granted after the release does not stay on', async () => {
  const { stream } = await hum();
  askForMicrophone().mockResolvedValue(stream);
  const recording = openRecording(PATH);
  const started = recording.start();
  // There is no stream to stop yet, so this only sets the flag. `start` sees it once the stream
  // arrives, throws, and releases again, which then stops the track.
  recording.release();
  await expect(started).rejects.toThrow();
  expect(stream.active).toBe(false);
});

// The first two end in ".wav" but have a slash after the data folder's path; the third lies right
// in the folder but has another ending.
test.each(['../cache/a.wav', 'content/do_1/a.wav', 'index.json'])('%s is no recording', async (name) => {
  await expect(removeRecording(files.externalDataDirectory + name)).rejects.toThrow('is no recording');
  // `openRecording` throws at once instead of returning a rejected promise, so the call has to be
  // wrapped.
  expect(() => openRecording(files.externalDataDirectory + name)).toThrow("can't be written");
});
