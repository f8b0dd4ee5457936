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

/** Runs one attempt in a worker of its own. An abort ends it as soon as its file is closed. */
export function transfer(
  order: TransferOrder,
  onProgress: (progress: TransferProgress) => void,
  onSilence: () => void,
  stop: AbortSignal,
): Promise<TransferEnd> {
  const worker = new Worker(new URL('./transfer.worker', import.meta.url), { type: 'module' });
  const halt = () => worker.postMessage('stop');
  return new Promise<TransferEnd>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<TransferMessage>) => {
      if (data === 'silence') onSilence();
      else if ('progress' in data) onProgress(data.progress);
      else resolve(data.end);
    };
    worker.onerror = (event) => resolve({ is: 'interrupted', reason: event.message || 'the download could not start' });
    stop.addEventListener('abort', halt);
    worker.postMessage(order);
  }).finally(() => {
    stop.removeEventListener('abort', halt);
    worker.terminate();
  });
}
