// What Chromium's fake camera shows: a film of one picture, which the browser reads anew whenever the camera starts.
import { writeFileSync } from 'node:fs';
import encodeQR from 'qr';

const [WIDTH, HEIGHT] = [640, 480];
const CODE_SIDE = 320;
const [INK, PAPER, NO_COLOUR] = [30, 225, 128];

/** @param {string} file */
export const fakeCamera = (file) => [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  `--use-file-for-fake-video-capture=${file}`,
];

/**
 * A page with this text as a QR code, or a blank one.
 * @param {string} file
 * @param {string} [text]
 */
export function writeFilm(file, text) {
  const modules = text ? encodeQR(text, 'raw') : [];
  const moduleAt = (pixel, side) => Math.floor(((pixel - (side - CODE_SIDE) / 2) / CODE_SIDE) * modules.length);
  const brightness = Uint8Array.from({ length: WIDTH * HEIGHT }, (_, pixel) =>
    modules[moduleAt(Math.floor(pixel / WIDTH), HEIGHT)]?.[moduleAt(pixel % WIDTH, WIDTH)] ? INK : PAPER,
  );
  const header = Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F15:1 Ip A1:1 C420jpeg\nFRAME\n`);
  writeFileSync(file, Buffer.concat([header, brightness, Buffer.alloc((WIDTH * HEIGHT) / 2, NO_COLOUR)]));
}
