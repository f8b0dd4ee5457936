import { encodeBody, sizeOf } from './body';
import { chunksOf } from './chunks';
import { SilenceTimer } from './silence';
import type { HttpReply, HttpRequest } from './types';
import { replyArrived, whyWithheld, WithheldError } from './withheld';

export * from './types';
export { WithheldError };

/** As long as a loader covers the screen. */
const PATIENCE = 30_000;
/** Bytes per second. The browser doesn't tell how much of a body has left, so it gets the time that it takes on such a line. */
const SLOWEST_LINE = 500;

/** Sends one request. Rejects only when no reply came; with `WithheldError` when the browser keeps all such replies back. */
export async function send(request: HttpRequest): Promise<HttpReply> {
  const address = withParameters(request);
  const { body, contentType } = encodeBody(request);
  const given = headersOf(request.headers);
  const headers = isOpenForm(request, address, given) ? new Headers({ Accept: given.get('Accept') ?? '*/*' }) : given;
  if (contentType) headers.set('Content-Type', contentType);
  const silence = new SilenceTimer(PATIENCE, (sizeOf(body) / SLOWEST_LINE) * 1000);
  const question = { address, method: request.method, headers };
  try {
    const reply = await fetch(address, {
      method: request.method,
      headers,
      body,
      // Answers hold tokens and people's records, which the browser's cache would keep after a sign-out.
      cache: 'no-store',
      signal: silence.signal,
    });
    silence.heard();
    replyArrived(question);
    const retryAfter = reply.headers.get('Retry-After') ?? undefined;
    return { status: reply.status, text: await readText(reply, silence), retryAfter };
  } catch (error) {
    const withheld = error instanceof TypeError && navigator.onLine && (await whyWithheld(question));
    if (withheld) throw new WithheldError(`The browser keeps back the replies of ${withheld}`, { cause: error });
    throw new Error(`${address.host} gave no reply: ${reasonOf(error)}`, { cause: error });
  } finally {
    silence.end();
  }
}

/**
 * A form for another origin, without credentials: the exchange of a sign-in's code. With headers of the app's own the
 * browser would first ask the server to allow them, which a standard sign-in server doesn't.
 */
function isOpenForm({ serializer }: HttpRequest, address: URL, headers: Headers): boolean {
  return serializer === 'urlencoded' && address.origin !== location.origin && !headers.has('Authorization');
}

function withParameters({ url, parameters }: HttpRequest): URL {
  const address = new URL(url, location.href);
  const query = new URLSearchParams(parameters).toString();
  if (query) address.search += (address.search ? '&' : '?') + query;
  return address;
}

function headersOf(given: Record<string, string> = {}): Headers {
  const headers = new Headers();
  for (const [name, value] of Object.entries(given)) {
    if (value !== undefined && value !== null) headers.set(name, asBytes(String(value)));
  }
  return headers;
}

/** Header values are bytes; text beyond Latin-1 travels as UTF-8, which the browser would refuse to encode by itself. */
function asBytes(value: string): string {
  return /^[\0-\xff]*$/.test(value) ? value : String.fromCharCode(...new TextEncoder().encode(value));
}

async function readText(reply: Response, silence: SilenceTimer): Promise<string> {
  const decoder = new TextDecoder();
  let text = '';
  for await (const chunk of chunksOf(reply)) {
    silence.heard();
    text += decoder.decode(chunk, { stream: true });
  }
  return text + decoder.decode();
}

function reasonOf(error: unknown): string {
  if (!navigator.onLine) return 'the device is offline';
  return error instanceof TypeError ? 'the connection failed' : (error as Error).message;
}
