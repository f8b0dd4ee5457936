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

/** Reports each pinch when it ends. Touch events go on while the browser pans; pointer events would be cancelled. */
export function watchPinch(surface: HTMLElement, onPinch: (isOpening: boolean) => void, signal: AbortSignal): void {
  let first: number | undefined;
  let change = 0;
  const follow = ({ touches }: TouchEvent) => {
    if (touches.length !== 2) return;
    const distance = Math.hypot(touches[0].clientX - touches[1].clientX, touches[0].clientY - touches[1].clientY);
    change = distance - (first ??= distance);
  };
  const end = () => {
    if (Math.abs(change) >= PINCH_THRESHOLD) onPinch(change > 0);
    first = undefined;
    change = 0;
  };
  const options = { signal, passive: true };
  surface.addEventListener('touchstart', follow, options);
  surface.addEventListener('touchmove', follow, options);
  surface.addEventListener('touchend', end, options);
  surface.addEventListener('touchcancel', end, options);
}
