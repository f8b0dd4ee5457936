export interface LaunchAction {
  type: 'TELEMETRY' | 'IMPORT' | 'DEEPLINK';
  payload: Record<string, unknown>;
}

type Waiting = LaunchAction & { id: string };

/** In local storage, so that it outlasts a restart, and a second tab can add to it. */
const KEY = 'launch-actions';
/** All that this page was given so far, by id. */
const handedOut = new Map<string, LaunchAction>();

const read = (): Waiting[] => JSON.parse(localStorage.getItem(KEY) ?? '[]');
const write = (queue: Waiting[]): void => localStorage.setItem(KEY, JSON.stringify(queue));
const notHandedOut = () => read().filter(({ id }) => !handedOut.has(id));

/** Puts an action at the end of the queue; it waits there, also over a restart, until it is done. */
export function queueLaunchAction(action: LaunchAction): void {
  write([...read(), { id: crypto.randomUUID(), ...action }]);
}

export function handOut(): LaunchAction[] {
  return notHandedOut().map(({ id, ...action }) => {
    handedOut.set(id, action);
    return action;
  });
}

/** Files stay: one may wait for the user's answer until long after. */
export const dropHandedOut = (): void =>
  write(read().filter(({ id, type }) => type === 'IMPORT' || !handedOut.has(id)));
export const dropFile = (path: string): void => write(read().filter(({ payload }) => payload?.['filePath'] !== path));
/** Only what the user has asked for: files are the phone's, and whoever uses it next can still load them. */
export const dropAllButFiles = (): void => write(read().filter(({ type }) => type === 'IMPORT'));

/** What waits, and what this page may still be working on. */
export const knownActions = (): LaunchAction[] => [...read(), ...handedOut.values()];

export function onQueuedByOtherTab(listener: () => void, signal: AbortSignal): void {
  window.addEventListener('storage', ({ key }) => key === KEY && listener(), { signal });
}
