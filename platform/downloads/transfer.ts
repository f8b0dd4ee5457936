/** One attempt at a file; what came of earlier attempts lies at `partial` and is continued. */
export interface TransferOrder {
  uri: string;
  /** Places in the browser's private file system: of the file in the making, and of the complete one. */
  partial: string;
  place: string;
  /** The version of the file that `partial` holds a piece of. */
  version?: string;
}

export interface TransferProgress {
  received: number;
  total: number;
  version?: string;
}

/** How an attempt ended: with the file in its place, for now, or for good. */
export type TransferEnd =
  | { is: 'done' }
  | {
      is: 'interrupted' | 'failed';
      reason: string;
      isFull?: boolean;
      isRefused?: boolean;
      /** No reply came although the server runs: perhaps the browser keeps its replies from the app. */
      isWithheld?: boolean;
      /** The server can't deliver this file, or says nothing, though it isn't busy and the line works. */
      isServerFailure?: boolean;
      /** The server asks to be tried again later. */
      isBusy?: boolean;
    };

/** "silence": for some seconds nothing has come from this server, though the line works. */
export type TransferMessage = { progress: TransferProgress } | { end: TransferEnd } | 'silence';

/** A worker that has done its work: to start another one can take longer than a small file. */
let idle: Worker | undefined;

/** Runs one attempt in a worker, which has no other meanwhile. An abort ends it as soon as its file is closed. */
export function transfer(
  order: TransferOrder,
  onProgress: (progress: TransferProgress) => void,
  onSilence: () => void,
  stop: AbortSignal,
): Promise<TransferEnd> {
  const worker = idle ?? new Worker(new URL('./transfer.worker', import.meta.url), { type: 'module' });
  idle = undefined;
  let isBroken = false;
  const halt = () => worker.postMessage('stop');
  return new Promise<TransferEnd>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<TransferMessage>) => {
      if (data === 'silence') onSilence();
      else if ('progress' in data) onProgress(data.progress);
      else resolve(data.end);
    };
    worker.onerror = (event) => {
      isBroken = true;
      resolve({ is: 'interrupted', reason: event.message || 'the download could not start' });
    };
    stop.addEventListener('abort', halt);
    worker.postMessage(order);
  }).finally(() => {
    stop.removeEventListener('abort', halt);
    if (idle || isBroken) worker.terminate();
    else idle = worker;
  });
}
