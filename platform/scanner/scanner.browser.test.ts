/*
 * Runs the scanner as a whole, from the view to the decoder, with a simulated camera whose picture
 * each test draws. A scan is started, the picture is set or changed, and the answer is compared,
 * often together with `lights`, which tells for each opened camera whether it is still on. Where a
 * code must not be answered, the test first lets several pictures be searched and only then shows
 * the right one.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { type Look, useCamera } from '../../tests/camera';
import { backButton } from '../back-button';
import { scanner } from '.';

const ADDRESS = 'https://school.example/zorv/WA7E03';
const start = (showButton = true, isRtl = false) =>
  scanner.start({
    screenTitle: 'Scan',
    displayText: 'Aim',
    displayTextColor: '#0b0b0b',
    buttonText: 'No code',
    backText: 'Back',
    showButton,
    isRtl,
  });
const tap = (name: string) => page.getByRole('button', { name }).click();

// An answer only switches the camera off. The view and the hold on the back button stay until
// `stop`, and would reach into the next test.
afterEach(() => scanner.stop());

// The first of the file: afterwards the decoder is loaded for good.
test('a decoder that could not be fetched is fetched at the next scan', async () => {
  const camera = useCamera();
  camera.show(ADDRESS);
  // Only one fetch fails. `loadDecoder` forgets the failed attempt, so the second scan loads anew
  // instead of getting the same error.
  const fetching = vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError('Failed to fetch'));
  onTestFinished(() => fetching.mockRestore());
  await expect(start()).rejects.toThrow('decoder');
  expect(await start()).toBe(ADDRESS);
  expect(camera.lights()).toEqual([false, false]);
});

test.each<[string, Look]>([
  ['blurred', { filter: 'blur(2.5px)' }],
  ['slanted', { transform: 'rotate(25deg) skewX(18deg) scaleY(0.7)' }],
  ['dim', { filter: 'contrast(0.5) brightness(0.3)' }],
  ['small and upside down', { square: 3, transform: 'rotate(170deg)' }],
])('a %s picture of a code is read', async (_, look) => {
  const camera = useCamera();
  const scanned = start();
  await expect.poll(camera.lights).toEqual([true]);
  camera.show(ADDRESS, look);
  expect(await scanned).toBe(ADDRESS);
  expect(camera.lights()).toEqual([false]);
});

/** Answers how to learn how many pictures were searched. */
function countLooks(): () => number {
  // `middleSquare` calls this once for each picture it takes, so the number of calls tells how
  // many rounds `readCode` has made with a picture.
  const looks = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'getImageData');
  onTestFinished(() => looks.mockRestore());
  return () => looks.mock.calls.length;
}

const at = (x: number, y: number, square = 4): Look => ({ transform: `translate(${x}px, ${y}px)`, square });

// The first place belongs to the code that must be read, the others to its rivals. Distance
// decides and size doesn't: in "above, and larger", 60 pixels from the middle win against 120. In
// the last case the code crosses the frame's edge, but its own middle is still inside.
test.each<[string, ...Look[]]>([
  ['above', at(0, 10), at(0, -140)],
  ['below', at(0, -10), at(0, 140)],
  ['at the left', at(10, 0), at(-140, 0)],
  ['at the right', at(-10, 0), at(140, 0)],
  ['above, and larger', at(0, 60), at(0, -120, 7)],
  ['on all sides', at(0, 0, 3), at(0, -130), at(-130, 0), at(130, 0), at(0, 130)],
  ['outside the frame, and the code partly so', at(110, 110), at(-180, -180)],
])('of several codes the one nearest to the middle is read: others %s', async (_, aimedAt, ...others) => {
  const camera = useCamera();
  camera.showPage([...others.map((look): [string, Look] => ['OTHER', look]), [ADDRESS, aimedAt]]);
  expect(await start()).toBe(ADDRESS);
});

// The wanted code is in the picture from the start but can't be read, while its rival can. The
// dark patch nearer to the middle makes `aimedAt` unsure, which holds the rival back until the
// wanted code becomes clear.
test.each<[string, Look, Look]>([
  ['blurred, beside a larger one', { ...at(0, 0, 3), filter: 'blur(2px)' }, at(0, -130, 7)],
  ['under a lamp', { ...at(0, 0), glares: true }, at(130, 0)],
  ['under a lamp, beside a larger one', { ...at(0, 15, 4), glares: true }, at(0, -130, 7)],
])('no other code opens while the one nearest to the middle is %s', async (_, unreadable, other) => {
  const looks = countLooks();
  const camera = useCamera();
  camera.showPage([
    [ADDRESS, unreadable],
    ['OTHER', other],
  ]);
  const scanned = start();
  // Enough rounds for a hasty answer to show. The picture has to change before the rival was read
  // eight times in a row, since `readCode` then answers it even when unsure.
  await expect.poll(looks).toBeGreaterThan(3);
  camera.showPage([
    [ADDRESS, { ...unreadable, filter: 'none', glares: false }],
    ['OTHER', other],
  ]);
  expect(await scanned).toBe(ADDRESS);
});

// This print is never read as a code, so where it looks dark enough to hide one, the doubt doesn't
// go away. The scan then ends when the same text is read for the eighth time in a row.
test.each<[string, Look]>([
  ['below a dark heading', { transform: 'translate(0, -60px) scale(2.5, 0.3)' }],
  ['beside a photograph', { transform: 'translate(-130px, -20px)' }],
])('a code %s is read', async (_, print) => {
  const camera = useCamera();
  camera.showPage([
    ['PRINT', { ...print, isSolid: true }],
    [ADDRESS, at(30, 70)],
  ]);
  expect(await start()).toBe(ADDRESS);
});

// `reachOf` converts the frame's width on the screen into camera pixels by the scale at which the
// picture fills the view. That scale depends on the phone's shape, so each way of holding it is
// tested.
test.each([
  ['upright', 390, 844, at(200, 0)],
  ['sideways', 844, 390, at(100, 0)],
])('a code outside the frame of a phone held %s is not read', async (_, width, height, outside) => {
  await page.viewport(width, height);
  // The viewport outlasts the test, so the later ones would otherwise run on a phone held
  // sideways.
  onTestFinished(() => page.viewport(390, 844));
  const looks = countLooks();
  const camera = useCamera();
  camera.showPage([['OTHER', outside]]);
  const scanned = start();
  await expect.poll(looks).toBeGreaterThan(3);
  camera.show(ADDRESS);
  expect(await scanned).toBe(ADDRESS);
});

test.each([
  ['skip', () => tap('No code')],
  ['cancel_nav_back', () => tap('Back')],
  ['cancel_hw_back', () => backButton.press()],
  [undefined, () => scanner.stop()],
])('leaving answers %s, with the camera off and the page below untouched', async (answer, leave) => {
  const camera = useCamera();
  const below = vi.fn();
  // Stands for the page under the scanner, which must not get a press of the back button while the
  // scanner is open.
  onTestFinished(backButton.subscribeWithPriority(999, below));
  const scanned = start();
  await expect.poll(camera.lights).toEqual([true]);
  await leave();
  expect(await scanned).toBe(answer);
  expect(camera.lights()).toEqual([false]);
  expect(below).not.toHaveBeenCalled();

  // Needed after the first three ways of leaving, which answer but leave the view open. After the
  // fourth it is a second `stop`, which must do no harm.
  scanner.stop();
  backButton.press();
  expect(below).toHaveBeenCalledOnce();
  expect(page.getByRole('dialog').elements()).toEqual([]);
});

test.each([
  ['left', false, 'none'],
  ['right', true, '-1 1'],
])('the arrow stands at the %s and points there', async (side, isRtl, scale) => {
  useCamera();
  void start(false, isRtl);
  // Without the skip button the arrow is the only button, so the role alone finds it.
  await expect.element(page.getByRole('button')).toBeVisible();
  const arrow = page.getByRole('button').element();
  const [{ left, right }, frame] = [arrow, page.getByRole('dialog').element()].map((each) =>
    each.getBoundingClientRect(),
  );
  expect(left === frame.left ? 'left' : right === frame.right && 'right').toBe(side);
  expect(getComputedStyle(arrow.querySelector('svg')!).scale).toBe(scale);
});

test('a camera that starts after the user has left is switched off at once', async () => {
  const camera = useCamera();
  // Opened ahead of time, so that the test can hand over a running stream at the moment it
  // chooses, by calling `arrive`.
  const stream = await camera.open();
  let arrive!: (stream: MediaStream) => void;
  camera.open = () => new Promise((resolve) => (arrive = resolve));
  const scanned = start(false);
  await expect.element(page.getByRole('button')).toHaveAccessibleName('Back');
  backButton.press();
  // The signal has ended once this resolves, so `showCamera` finds it aborted when the stream
  // arrives, and stops the tracks instead of showing the picture.
  await scanned;
  arrive(stream);
  await expect.poll(camera.lights).toEqual([false]);
});
