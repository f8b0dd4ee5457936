/** How long a line may bring nothing before a part of the app counts as not to be had, in milliseconds. */
const PATIENCE = 20_000;

/** Ends a request on which nothing was heard for a while: a slow connection may take its time, a dead one may not. */
export class SilenceTimer {
  readonly signal: AbortSignal;
  private readonly controller = new AbortController();
  private timer?: ReturnType<typeof setTimeout>;

  /** `sending`: the milliseconds that the request itself may take before anything can be heard. */
  constructor(
    private readonly milliseconds: number,
    sending = 0,
  ) {
    this.signal = this.controller.signal;
    this.wait(milliseconds + sending);
  }

  /** Something came: the time begins anew. */
  heard(): void {
    this.wait(this.milliseconds);
  }

  /** Ends the request if it still runs. */
  end(reason = 'it was ended'): void {
    clearTimeout(this.timer);
    this.controller.abort(new Error(reason));
  }

  private wait(milliseconds: number): void {
    clearTimeout(this.timer);
    const reason = `nothing was heard for ${Math.round(milliseconds / 1000)} seconds`;
    this.timer = setTimeout(() => this.end(reason), milliseconds);
  }
}

interface PatientRequest extends RequestInit {
  /** The silence after which it fails, in milliseconds. */
  patience?: number;
  /** Hears how many bytes have come. */
  onBytes?: (count: number) => void;
}

/** A fetch that fails when the server falls silent, be it in the middle: the browser itself would wait for minutes. */
export async function fetchUntilSilent(
  address: RequestInfo,
  { signal, patience = PATIENCE, onBytes, ...request }: PatientRequest = {},
): Promise<Response> {
  const silence = new SilenceTimer(patience);
  const signals = signal ? [signal, silence.signal] : [silence.signal];
  const response = await fetch(address, { ...request, signal: AbortSignal.any(signals) }).catch((error) => {
    silence.end();
    throw error;
  });
  const listener = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(bytes, onward) {
      silence.heard();
      onBytes?.(bytes.length);
      onward.enqueue(bytes);
    },
    flush: () => silence.end(),
  });
  if (!response.body) silence.end();
  return new Response(response.body?.pipeThrough(listener), response);
}

/** A part of the program that doesn't come. */
export class MissingProgramError extends Error {}

/** Passes on a part of the program that is loaded when it is first needed. Rejects when the line brings nothing any more. */
export function untilSilent<T>(loading: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const silence = new SilenceTimer(PATIENCE);
    const arrivals = new PerformanceObserver(() => silence.heard());
    arrivals.observe({ type: 'resource' });
    silence.signal.addEventListener('abort', () => {
      arrivals.disconnect();
      reject(new MissingProgramError('A part of the program does not come.', { cause: silence.signal.reason }));
    });
    loading.then(resolve, reject).finally(() => silence.end());
  });
}
