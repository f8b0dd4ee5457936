import encodeQR from 'qr';
import { onTestFinished, vi } from 'vitest';

const [WIDTH, HEIGHT] = [960, 720];

/** How a hand-held phone sees a printed code. */
export interface Look {
  /** A CSS filter. */
  filter?: string;
  /** A CSS transform around the middle of the code. */
  transform?: string;
  /** The side of one of the code's squares, in pixels. */
  square?: number;
  /** A lamp shines back from its middle. */
  glares?: boolean;
  /** Printed all over, like a heading or a photograph. */
  isSolid?: boolean;
}

type Print = [text: string, look?: Look];

/** Gives the browser a camera, for this test. It sees a blank page until it is shown a code. */
export function useCamera(permission: PermissionState = 'granted') {
  const context = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT }).getContext('2d')!;
  const streams: MediaStream[] = [];
  let picture = draw();
  // A canvas only films what is drawn anew.
  const filming = setInterval(() => context.drawImage(picture, 0, 0), 50);
  const camera = {
    permission,
    /** What the user tells the browser when that asks. */
    answer: 'granted' as PermissionState,
    isThere: true,
    show(text?: string, look?: Look): void {
      camera.showPage(text ? [[text, look]] : []);
    },
    /** Of several codes on one page. The first one's filter is that of the whole picture. */
    showPage(codes: Print[]): void {
      picture = draw(codes);
      context.drawImage(picture, 0, 0);
    },
    /** For each time that it was switched on, whether it still is. */
    lights: () => streams.map(({ active }) => active),
    async open(): Promise<MediaStream> {
      if (camera.permission === 'prompt') camera.permission = camera.answer;
      if (camera.permission !== 'granted') throw new DOMException('Permission denied', 'NotAllowedError');
      streams.push(context.canvas.captureStream());
      return streams[streams.length - 1];
    },
  };
  const { mediaDevices, permissions } = navigator;
  const spies = [
    vi.spyOn(mediaDevices, 'getUserMedia').mockImplementation(() => camera.open()),
    vi
      .spyOn(mediaDevices, 'enumerateDevices')
      .mockImplementation(async () => (camera.isThere ? [{ kind: 'videoinput' } as MediaDeviceInfo] : [])),
    vi.spyOn(permissions, 'query').mockImplementation(async () => ({ state: camera.permission }) as PermissionStatus),
  ];
  onTestFinished(() => {
    clearInterval(filming);
    for (const spy of spies) spy.mockRestore();
  });
  return camera;
}

function draw(codes: Print[] = []): OffscreenCanvas {
  const page = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d')!;
  page.fillStyle = '#eee';
  page.fillRect(0, 0, WIDTH, HEIGHT);
  page.fillStyle = '#222';
  for (const [text, { transform = 'none', square = 8, glares, isSolid } = {}] of codes) {
    const rows = encodeQR(text, 'raw');
    const corner = (-rows.length * square) / 2;
    page.setTransform(new DOMMatrix().translate(WIDTH / 2, HEIGHT / 2).multiply(new DOMMatrix(transform)));
    page.beginPath();
    rows.forEach((row, y) =>
      row.forEach((isInk, x) => isInk && page.rect(corner + x * square, corner + y * square, square, square)),
    );
    if (isSolid) page.rect(corner, corner, -2 * corner, -2 * corner);
    page.fill();
    if (!glares) continue;
    const lamp = page.createRadialGradient(0, 0, -corner / 3, 0, 0, -corner / 1.5);
    lamp.addColorStop(0, '#fff');
    lamp.addColorStop(1, '#fff0');
    page.fillStyle = lamp;
    page.fillRect(corner, corner, -2 * corner, -2 * corner);
    page.fillStyle = '#222';
  }

  const seen = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d')!;
  seen.filter = codes[0]?.[1]?.filter ?? 'none';
  seen.drawImage(page.canvas, 0, 0);
  return seen.canvas;
}
