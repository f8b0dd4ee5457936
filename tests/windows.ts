import { afterAll, beforeAll } from 'vitest';

/** How long a page may stand still after it has opened a window. */
const HALT = 500;

/** `window.open`, while a test file runs. */
type Gate = typeof window.open & { isOpen?: boolean; usedAt?: number };

function gateTo(open: typeof window.open): Gate {
  const gate: Gate = (...args) => {
    if (!gate.isOpen) return null;
    gate.usedAt = performance.now();
    return open.apply(window, args);
  };
  return gate;
}

// Playwright halts a page that opens a window, and a message that another one broadcasts meanwhile never arrives. One of them
// tells Vitest that a test file has ended: without it, the run would wait for ever.
const known: Gate = window.open;
// Without isolation this file runs again for every test file, on the same page.
const gate = 'isOpen' in known ? known : gateTo(known);
window.open = gate;
beforeAll(() => void (gate.isOpen = true));
afterAll(async () => {
  gate.isOpen = false;
  const since = performance.now() - (gate.usedAt ?? -HALT);
  if (since < HALT) await new Promise((resolve) => setTimeout(resolve, HALT - since));
});
