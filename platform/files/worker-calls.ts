/*
 * Carries calls from a page to a worker and their answers back over `postMessage`. The page's side
 * numbers each call and keeps its promise in a map until an answer with the same `id` settles it,
 * so answers may come in any order. Progress travels the same way, but leaves the call waiting.
 */
import { FileError, type FileErrorCode } from './types';

interface Call {
  id: number;
  name: string;
  args: unknown[];
  /** Where among the arguments a function stands that wants to hear of progress. */
  listener: number;
}

interface Answer {
  id: number;
  result?: unknown;
  progress?: unknown[];
  error?: { message: string; code?: FileErrorCode };
}

// eslint-disable-next-line @typescript-eslint/no-explicit-any
type Operations = Record<string, (...args: any[]) => Promise<unknown>>;

/**
 * Ties arguments and result to the operation's name, so a wrong call fails to compile.
 */
type Ask<O extends Operations> = <N extends keyof O & string>(name: N, ...args: Parameters<O[N]>) => ReturnType<O[N]>;

interface Waiting {
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
  onProgress?: (...progress: unknown[]) => void;
}

/** Calls the operations that a worker offers with `answerCalls`. The worker starts with the first call. */
export function workerCalls<O extends Operations>(start: () => Worker): Ask<O> {
  const calls = new Map<number, Waiting>();
  let worker: Worker | undefined;
  let lastId = 0;

  const settle = ({ data: { id, result, progress, error } }: MessageEvent<Answer>) => {
    const call = calls.get(id);
    if (progress) return call?.onProgress?.(...progress);
    calls.delete(id);
    if (!error) return call?.resolve(result);
    return call?.reject(error.code ? new FileError(error.code, error.message) : new Error(error.message));
  };
  const stop = ({ message }: ErrorEvent) => {
    worker?.terminate();
    worker = undefined;
    // The event doesn't tell which call is to blame, so all that wait fail. The next call starts a
    // new worker.
    for (const { reject } of calls.values()) reject(new Error(message || 'A part of the app could not be loaded.'));
    calls.clear();
  };

  return (name, ...args) => {
    if (!worker) {
      worker = start();
      worker.onmessage = settle;
      worker.onerror = stop;
    }
    const id = ++lastId;
    const listener = args.findIndex((arg) => typeof arg === 'function');
    // A function can't be cloned into a message, so null holds its place until the worker puts its
    // own there. Without one, `listener` is -1 and nothing is replaced.
    const call: Call = { id, name, args: args.map((arg, at) => (at === listener ? null : arg)), listener };
    const result = new Promise((resolve, reject) => calls.set(id, { resolve, reject, onProgress: args[listener] }));
    worker.postMessage(call);
    return result as ReturnType<O[typeof name]>;
  };
}

/** In a worker: answers the calls of the page, once `ready` is fulfilled. */
export function answerCalls(operations: Operations, ready?: Promise<unknown>): void {
  addEventListener('message', async ({ data: { id, name, args, listener } }: MessageEvent<Call>) => {
    const answer = (rest: Omit<Answer, 'id'>) => postMessage({ id, ...rest });
    if (listener >= 0) args[listener] = (...progress: unknown[]) => answer({ progress });
    try {
      // Calls that come early wait here; if `ready` fails, each is answered with that error.
      await ready;
      answer({ result: await operations[name](...args) });
    } catch (error) {
      const { message } = error as Error;
      // Only message and code cross over; the page builds a `FileError` from them again.
      answer({ error: { message, code: error instanceof FileError ? error.code : undefined } });
    }
  });
}
