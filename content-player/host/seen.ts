import { runClock } from '../core/steady-clock';

type Listener = (isSeen: boolean) => void;

const listeners = new Set<Listener>();
let [isCovered, wasSeen] = [false, true];

/** Tells when the phone shows another app, or the app another screen, and when this page is seen again. */
export function onSeen(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** As the listeners were last told. */
export const isSeen = (): boolean => wasSeen;

function check(): void {
  const isSeen = !document.hidden && !isCovered;
  if (isSeen === wasSeen) return;
  wasSeen = isSeen;
  runClock(isSeen);
  for (const listener of listeners) listener(isSeen);
}

document.addEventListener('visibilitychange', check);
new IntersectionObserver((changes) => {
  isCovered = !changes.at(-1)?.isIntersecting;
  check();
}).observe(document.documentElement);
