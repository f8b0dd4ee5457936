import { aimedAt } from './aim';
import { loadDecoder } from './decoder';

const BACK_CAMERA = { video: { facingMode: { ideal: 'environment' }, width: { ideal: 1280 } } };
/** Between two looks: about eight a second leave a cheap phone the time to show the picture. */
const PAUSE = 100;
/** So often the same code is read while something dark may hide a nearer one. Then that is a heading or a picture. */
const PATIENCE = 8;

/** The phone keeps the camera from the app, whatever the browser says of the permission. */
export class CameraRefusedError extends Error {}

/** Shows the camera in `video` until a code is in the `frame`. The camera is on until `signal` ends, whatever happens. */
export async function readCode(video: HTMLVideoElement, frame: HTMLElement, signal: AbortSignal): Promise<string> {
  const [decode, { lost }] = await Promise.all([loadDecoder(), showCamera(video, signal)]);
  const canvas = new OffscreenCanvas(0, 0).getContext('2d', { willReadFrequently: true })!;
  let [held, times] = ['', 0];
  for (;;) {
    signal.throwIfAborted();
    if (lost()) throw new Error('The camera was taken away.');
    const square = middleSquare(video, canvas);
    const aim = square && aimedAt(await decode(square), square, reachOf(frame, video));
    if (aim) {
      times = aim.text === held ? times + 1 : 1;
      held = aim.text;
      if (!aim.isUnsure || times === PATIENCE) return held;
    }
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
}

async function showCamera(video: HTMLVideoElement, signal: AbortSignal) {
  const stream = await navigator.mediaDevices.getUserMedia(BACK_CAMERA).catch((cause: DOMException) => {
    throw cause.name === 'NotAllowedError' ? new CameraRefusedError(cause.message, { cause }) : cause;
  });
  const switchOff = () => stream.getTracks().forEach((track) => track.stop());
  // A camera takes a second to start: the user may have left by now.
  if (signal.aborted) switchOff();
  signal.throwIfAborted();
  signal.addEventListener('abort', switchOff);
  video.srcObject = stream;
  await video.play();
  return { lost: () => !stream.active };
}

/** Measured anew each time: the picture turns with the phone. */
function middleSquare(video: HTMLVideoElement, context: OffscreenCanvasRenderingContext2D): ImageData | undefined {
  const { videoWidth, videoHeight } = video;
  const side = Math.min(videoWidth, videoHeight);
  if (!side) return undefined;
  if (context.canvas.width !== side) Object.assign(context.canvas, { width: side, height: side });
  context.drawImage(video, (side - videoWidth) / 2, (side - videoHeight) / 2);
  return context.getImageData(0, 0, side, side);
}

/** How far the frame reaches from the middle, in pixels of the camera. The picture fills its place, and is cut at the sides. */
function reachOf(frame: HTMLElement, { clientWidth, clientHeight, videoWidth, videoHeight }: HTMLVideoElement): number {
  return frame.offsetWidth / 2 / Math.max(clientWidth / videoWidth, clientHeight / videoHeight);
}
