/*
 * Taps the toggles of the permission screen in a browser, which can't open the phone's settings.
 * `openWith` sets what the browser says before and after its question, and hands back the spy that
 * counts the questions. The last test is about the scanner, which this screen can start again.
 */
import { PageId, RouterLinks } from '@src/app/constants';
import { Events } from '@src/services/events.service';
import { QuorvelQRScanner } from '@src/services/quorvelqrscanner.service';
import { control, openScreen, see, seeNo } from '@src/testing';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { useCamera } from '../../../tests/camera';

const IN_THE_BROWSER = "beside your browser's address bar";

afterEach(() => vi.restoreAllMocks());

/** A browser that says `state` of every permission, until its user has answered a question. */
async function openWith(state: PermissionState, answer: PermissionState) {
  // Reads `state` anew at each call, so the answer given below shows in the next reading.
  vi.spyOn(navigator.permissions, 'query').mockImplementation(async () => ({ state }) as PermissionStatus);
  const question = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    // Set before the refusal is thrown, so that it holds for both answers.
    state = answer;
    if (answer !== 'granted') throw new DOMException('Permission denied', 'NotAllowedError');
    return new MediaStream();
  });
  await openScreen(`${RouterLinks.SETTINGS}/${RouterLinks.PERMISSION}`, { state: { changePermissionAccess: true } });
  // The second row is the storage, which is on whatever the browser says. Seeing it on means that
  // the permissions have been read and a tap can be judged.
  await expect.element(control('switch').nth(1)).toBeChecked();
  return question;
}

test('a toggle asks the browser for what it may still grant', async () => {
  await openWith('prompt', 'granted');
  await control('switch', 'Camera').click();
  // The microphone turns on as well, because this browser has one state for all and the screen
  // reads every permission again.
  await expect.element(control('switch', 'Microphone')).toBeChecked();
  await expect.element(control('switch', 'Camera')).toBeChecked();
  await seeNo(IN_THE_BROWSER);
});

// After the title come the browser's state, the row (0 camera, 1 storage, 2 microphone), the
// questions expected, the hint, and whether the toggle is on. A question is put only while the
// state is 'prompt'.
test.each([
  ['refused now', 'prompt', 0, 1, IN_THE_BROWSER, false],
  ['blocked', 'denied', 0, 0, IN_THE_BROWSER, false],
  ['granted', 'granted', 2, 0, IN_THE_BROWSER, true],
  ['the storage', 'denied', 1, 0, 'only uses its own storage', true],
] as const)('a toggle that can not change says why, and stays: %s', async (_, state, row, questions, hint, isOn) => {
  const question = await openWith(state, 'denied');
  const toggle = control('switch').nth(row);
  await toggle.click();
  await see(hint);
  // A tap flips the toggle by itself, so this proves that it was set back.
  await expect.element(toggle).toHaveAttribute('aria-checked', String(isOn));
  expect(question).toHaveBeenCalledTimes(questions);
});

test('a scan that has begun here can be tried again', async () => {
  useCamera();
  const app = await openScreen(`${RouterLinks.SETTINGS}/${RouterLinks.PERMISSION}`);
  // Runs when the test fails too, so that no scan goes on into another test.
  onTestFinished(() => app.inject(QuorvelQRScanner).stopScanner());
  // This one is meant for another page and must start nothing here.
  app.inject(Events).publish('event:showScanner', { pageName: PageId.LIBRARY });
  app.inject(Events).publish('event:showScanner', { pageName: PageId.PERMISSION });
  await see(control('dialog', 'Scan a code'));
  await app.expectTelemetry({ subtype: 'qr-code-scan-initiate', pageId: 'permission' });
});
