const DEFAULT_SCALE_DELTA = 1.1;
const MIN_SCALE = 0.25;
const MAX_SCALE = 10;
/** Fingers that move less than this against each other, in pixels, are only scrolling. */
const PINCH_THRESHOLD = 24;

const inTenths = (scale: number) => Math.round(scale * 100) / 10;

export const zoomedIn = (scale: number): number =>
  Math.min(MAX_SCALE, Math.ceil(inTenths(scale * DEFAULT_SCALE_DELTA)) / 10);

export const zoomedOut = (scale: number): number =>
  Math.max(MIN_SCALE, Math.floor(inTenths(scale / DEFAULT_SCALE_DELTA)) / 10);

/** Reports each pinch and the middle of its fingers when it ends. Touch events go on while the browser pans; pointer events would be cancelled. */
export function watchPinch(
  surface: HTMLElement,
  onPinch: (isOpening: boolean, x: number, y: number) => void,
  signal: AbortSignal,
): void {
  let first: number | undefined;
  let change = 0;
  let middle: [x: number, y: number] = [0, 0];
  const follow = ({ touches: [one, other, third] }: TouchEvent) => {
    if (!other || third) return;
    const distance = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);
    change = distance - (first ??= distance);
    middle = [(one.clientX + other.clientX) / 2, (one.clientY + other.clientY) / 2];
  };
  const end = () => {
    if (Math.abs(change) >= PINCH_THRESHOLD) onPinch(change > 0, ...middle);
    first = undefined;
    change = 0;
  };
  const options = { signal, passive: true };
  surface.addEventListener('touchstart', follow, options);
  surface.addEventListener('touchmove', follow, options);
  surface.addEventListener('touchend', end, options);
  surface.addEventListener('touchcancel', end, options);
}
