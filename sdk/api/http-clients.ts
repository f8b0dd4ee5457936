/*
 * Sends requests through the platform's HTTP layer and sorts what comes back. The base class joins
 * host and path, merges the headers and turns a call without a reply into a network error; its
 * subclasses judge each reply by its status and by whether its text parses. Successes and refusals
 * come back as a `Response`, so that response interceptors get to see them, and the rest is thrown
 * as a typed error. Default headers and the serializer are state of the instance and apply to the
 * calls that follow.
 */
import { send, WithheldError, type HttpReply, type HttpRequest } from '@platform/http';
import {
  HttpClient,
  HttpClientError,
  HttpSerializer,
  HttpServerError,
  NetworkError,
  RepliesWithheldError,
  Response,
  ResponseCode,
  type ErrorBody,
} from './types';

abstract class PlatformHttpClient extends HttpClient {
  private readonly headers: Record<string, string> = {};
  private serializer = HttpSerializer.JSON;

  setSerializer(serializer: HttpSerializer): void {
    this.serializer = serializer;
  }
  addHeader(name: string, value: string): void {
    this.headers[name] = value;
  }
  addHeaders(headers: Record<string, string>): void {
    Object.assign(this.headers, headers);
  }

  get(host: string, path: string, headers: Record<string, string>, parameters: Record<string, string>) {
    return this.send({ method: 'GET', url: host + path, headers, parameters });
  }
  post(host: string, path: string, headers: Record<string, string>, body: unknown) {
    return this.send({ method: 'POST', url: host + path, headers, body });
  }
  patch(host: string, path: string, headers: Record<string, string>, body: unknown) {
    return this.send({ method: 'PATCH', url: host + path, headers, body });
  }

  /** Answers successes and refusals (401, 403), which an authenticator may cure; fails with a typed error otherwise. */
  protected abstract judge(url: string, reply: HttpReply): Response;

  private async send(request: HttpRequest): Promise<Response> {
    // A request's own header replaces a default of the same name. The names are plain object keys,
    // so they must match in case too.
    const headers = { ...this.headers, ...request.headers };
    let reply: HttpReply;
    try {
      reply = await send({ ...request, headers, serializer: this.serializer });
    } catch (error) {
      // Both classes are caught as `NetworkError`. Neither gets a status here, which `pauseAfter`
      // takes as no reply at all and answers with 0.
      const ErrorClass = error instanceof WithheldError ? RepliesWithheldError : NetworkError;
      throw new ErrorClass(describe(request.url, error instanceof Error ? error.message : String(error)));
    }
    // Outside the `try`, so that the typed errors of `judge` aren't turned into network errors.
    return this.judge(request.url, reply);
  }
}

/** The client of the phone. */
export class NativeHttpClient extends PlatformHttpClient {
  protected judge(url: string, { status, text, retryAfter }: HttpReply): Response {
    const body = parseJson(text);
    // Only `undefined` means that the text isn't JSON; a parsed `null` is kept as the body. An
    // empty text doesn't parse, so the body is "".
    if (isSuccess(status)) return toResponse(status, body === undefined ? text : body);
    // This comes before the check for refusals: a 401 with an HTML page is thrown and never
    // reaches an authenticator. The status goes along, so that a proxy's 413 page is still
    // recognised as too large.
    if (body === undefined) throw new NetworkError(describe(url, text), status, retryAfter);
    const response = toResponse(status, body, 'SERVER_ERROR', retryAfter);
    if (isRefusal(status)) return response;
    // 404 gives an `HttpClientError` and 500 an `HttpServerError`, as does anything below 200 or
    // from 300 to 399.
    const ErrorClass = status >= 400 && status < 500 ? HttpClientError : HttpServerError;
    throw new ErrorClass(describe(url, text), response as Response<ErrorBody>);
  }
}

/** The client of a plain web page: it expects an object in every reply and knows no `HttpClientError`. */
export class WebHttpClient extends PlatformHttpClient {
  protected judge(url: string, { status, text, retryAfter }: HttpReply): Response {
    const body = parseJson(text);
    // Stricter than the native client: a 200 with an empty text or a bare number fails here.
    // Arrays pass, as their type is "object" too.
    if (typeof body !== 'object' || body === null) throw new NetworkError(describe(url, text), status, retryAfter);
    if (isSuccess(status)) return toResponse(status, body);
    const response = toResponse(status, body, 'SERVER_ERROR', retryAfter);
    if (isRefusal(status)) return response;
    // Client errors such as 404 end up here as well, so callers that tell the two classes apart
    // see a difference between platforms.
    throw new HttpServerError(url, response as Response<ErrorBody>);
  }
}

const isSuccess = (status: number) => status >= 200 && status < 300;
const isRefusal = (status: number) =>
  status === ResponseCode.HTTP_UNAUTHORISED || status === ResponseCode.HTTP_FORBIDDEN;
const describe = (url: string, text: string) => `${url} -\n${text}`;

/** `undefined` for a text that isn't JSON. */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function toResponse(status: number, body: unknown, errorMesg = '', retryAfter?: string): Response {
  // Filled into a real instance, because `instanceof Response` is how failures are recognised
  // later.
  return Object.assign(new Response(), { responseCode: status, body, errorMesg, retryAfter });
}
