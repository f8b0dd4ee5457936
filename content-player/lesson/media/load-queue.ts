import { fetchUntilSilent } from '@platform/http/silence';
import { textIn } from '../document/files';
import type { MediaRecord } from '../document/types';
import { Emitter } from '../emitter';
import { openPicture, type Picture } from '../scene';
import { Sound } from './sound';

type Load = (media: MediaRecord, signal: AbortSignal, onProgress: (share: number) => void) => Promise<unknown>;

/** Loads files side by side and holds them until it is destroyed. One that fails counts as done. */
export class LoadQueue extends Emitter<{ progress: number; complete: void; error: unknown }> {
  private readonly results = new Map<string, unknown>();
  /** How much of each file has arrived, from 0 to 1. */
  private readonly shares = new Map<MediaRecord, number>();
  private readonly waiting: MediaRecord[] = [];
  private readonly life = new AbortController();
  private active = 0;

  /** With `holdsPixels`, pictures are kept decoded: quick to draw, at four bytes of memory a pixel. */
  constructor(
    private readonly maxConnections: number,
    private readonly holdsPixels: boolean,
  ) {
    super();
  }

  get stageLoaded(): boolean {
    return !this.active;
  }

  /** From 0 to 1. */
  get progress(): number {
    const shares = [...this.shares.values()];
    return shares.length ? shares.reduce((sum, share) => sum + share) / shares.length : 1;
  }

  add(files: MediaRecord[]): void {
    for (const file of files) this.shares.set(file, 0);
    this.waiting.push(...files);
    this.fill();
  }

  /** Calls when all that was added is done: at once, when it already is. */
  whenLoaded(callback: () => void): void {
    if (this.stageLoaded) callback();
    else this.once('complete', callback);
  }

  getResult(id: string): unknown {
    return this.results.get(id);
  }

  destroy(): void {
    this.removeAllListeners();
    this.waiting.length = 0;
    this.results.clear();
    this.life.abort();
  }

  private fill(): void {
    for (const file of this.waiting.splice(0, this.maxConnections - this.active)) void this.load(file);
  }

  private async load(file: MediaRecord): Promise<void> {
    const { signal } = this.life;
    const advance = (share: number) => {
      this.shares.set(file, share);
      this.dispatch('progress', this.progress);
    };
    this.active++;
    try {
      const result = await loaderOf(file, this.holdsPixels)(file, signal, advance);
      if (!signal.aborted) this.results.set(file.id, result);
    } catch (error) {
      this.dispatch('error', error);
    }
    this.active--;
    advance(1);
    this.fill();
    if (this.stageLoaded) this.dispatch('complete');
  }
}

/** By the record's type, else by its file's ending. */
const kindOf = ({ type, src = '' }: MediaRecord) => (type || /\.(\w+)(?:[?#]|$)/.exec(src)?.[1] || '').toLowerCase();

export const isSound = (media: MediaRecord): boolean =>
  /^(audio|audiosprite|sound|mp3|wav|ogg|m4a|webm)$/.test(kindOf(media));

/** Code and styles that travel with a lesson are never fetched. */
function loaderOf(media: MediaRecord, holdsPixels: boolean): Load {
  const kind = kindOf(media);
  if (/^(image|svg|png|jpe?g|gif|webp)$/.test(kind)) {
    const open = holdsPixels ? bitmapOf : imageOf;
    return async (file, signal, onProgress) => open(await download(file, signal, onProgress), signal);
  }
  if (isSound(media)) return (file, signal) => Sound.load(file, signal);
  if (kind === 'json') return async (...request) => JSON.parse(await textIn(await download(...request)));
  return async () => undefined;
}

/** A canvas decodes an image element anew when it first draws it, `decode()` or not, and the page stands still. */
async function bitmapOf(file: Blob, signal: AbortSignal): Promise<Picture> {
  const bitmap = await openPicture(file, signal).catch(() => undefined);
  // A vector drawing has no pixels, and stays sharp as an element.
  return bitmap ?? imageOf(file, signal);
}

async function imageOf(file: Blob, signal: AbortSignal): Promise<Picture> {
  const picture = file.type.startsWith('image/svg') ? await sized(file) : file;
  signal.throwIfAborted();
  const image = Object.assign(new Image(), { src: URL.createObjectURL(picture) });
  signal.addEventListener('abort', () => URL.revokeObjectURL(image.src));
  await image.decode();
  return image;
}

/** A drawing that fits any place has no size of its own, and a canvas would show an enlarged corner of it. */
async function sized(file: Blob): Promise<Blob> {
  const drawing = new DOMParser().parseFromString(await textIn(file), 'image/svg+xml').documentElement;
  if (!(drawing instanceof SVGSVGElement)) return file;
  const { width: across, height: down } = drawing.viewBox.baseVal;
  const [width, height] = [drawing.width, drawing.height].map(({ baseVal: length }) =>
    length.unitType === length.SVG_LENGTHTYPE_PERCENTAGE ? 0 : length.value,
  );
  if ((width && height) || !across || !down) return file;
  drawing.setAttribute('width', `${width || (height ? (height * across) / down : across)}`);
  drawing.setAttribute('height', `${height || (width ? (width * down) / across : down)}`);
  return new Blob([new XMLSerializer().serializeToString(drawing)], { type: file.type });
}

async function download(...[{ src = '' }, signal, onProgress]: Parameters<Load>): Promise<Blob> {
  const response = await fetchUntilSilent(src, { signal });
  if (!response.ok) throw new Error(`${src} cannot be loaded: ${response.status}`);
  const size = Number(response.headers.get('Content-Length')) || Infinity;
  let arrived = 0;
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, next) {
      onProgress(Math.min((arrived += chunk.length) / size, 1));
      next.enqueue(chunk);
    },
  });
  // A browser knows every kind of picture by its first bytes, except this one.
  const type = /\.svg([?#]|$)/i.test(src) ? 'image/svg+xml' : (response.headers.get('Content-Type') ?? '');
  return new Response(response.body?.pipeThrough(counter), { headers: { 'Content-Type': type } }).blob();
}
