import { FileError } from '../files/types';
import { type Answer, type Call, DAMAGED, type Request } from './protocol';

/** So many that the worker has begun while more are on their way. */
const TOGETHER = 1000;

let worker: Worker | undefined;
let lastId = 0;
let outbox: Request[] = [];
const waiting = new Map<number, { resolve: (result: never) => void; reject: (error: Error) => void }>();

/** Hands a call to the database's worker, which does one after the other. */
export function ask<T>(call: Call): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const id = ++lastId;
    waiting.set(id, { resolve, reject });
    // Calls made in one go travel together: a thousand inserts cost one round trip, not a thousand.
    const count = outbox.push({ id, call });
    if (count === 1) queueMicrotask(send);
    if (count === TOGETHER) send();
  });
}

export const isWorking = (): boolean => waiting.size > 0;

function send() {
  if (!outbox.length) return;
  const requests = outbox;
  outbox = [];
  post(requests);
}

function post(requests: Request[]) {
  worker ??= start();
  try {
    worker.postMessage(requests);
  } catch (error) {
    // One of them holds what can't be sent, such as a function; it fails alone.
    if (requests.length === 1) settle({ id: requests[0].id, error: String(error) });
    else requests.forEach((request) => post([request]));
  }
}

function start(): Worker {
  const started = new Worker(new URL('./database.worker', import.meta.url), { type: 'module' });
  started.onmessage = ({ data }: MessageEvent<Answer[] | typeof DAMAGED>) => {
    if (data === DAMAGED) location.reload();
    else data.forEach(settle);
  };
  started.onerror = ({ message }) => {
    started.terminate();
    worker = undefined;
    const error = `The database stopped: ${message || 'its program could not be loaded'}`;
    for (const id of [...waiting.keys()]) settle({ id, error });
  };
  return started;
}

function settle({ id, result, error, code }: Answer) {
  const call = waiting.get(id);
  waiting.delete(id);
  if (error === undefined) call?.resolve(result as never);
  else call?.reject(code ? new FileError(code, error) : new Error(error));
}
