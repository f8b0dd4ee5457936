import { PATIENCE } from '../../host/web-service';
import { noteProgress } from '../../player/standstill';

type Bytes = Uint8Array<ArrayBuffer>;

/** A fetch that fails when the server falls silent, be it in the middle. `onBytes` hears how many bytes have come. */
export async function patientFetch(
  url: string,
  { signal, headers, onBytes }: { signal: AbortSignal; headers?: HeadersInit; onBytes?: (count: number) => void },
): Promise<Response> {
  const silence = new AbortController();
  let limit: number | undefined;
  const hear = () => {
    noteProgress();
    clearTimeout(limit);
    limit = window.setTimeout(() => silence.abort(new Error('The server has fallen silent.')), PATIENCE);
  };
  hear();
  const response = await fetch(url, { headers, signal: AbortSignal.any([signal, silence.signal]) });
  const listener = new TransformStream<Bytes, Bytes>({
    transform(bytes, onward) {
      hear();
      onBytes?.(bytes.length);
      onward.enqueue(bytes);
    },
    flush: () => clearTimeout(limit),
  });
  return new Response(response.body?.pipeThrough(listener), response);
}
