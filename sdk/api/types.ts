import type { Observable } from 'rxjs';
import { SdkError } from '../errors';

export enum HttpRequestType {
  GET = 'GET',
  POST = 'POST',
  PATCH = 'PATCH',
}

/** How the body of a request is encoded: `UTF8` sends a text and `RAW` a byte array as it is. */
export enum HttpSerializer {
  JSON = 'json',
  URLENCODED = 'urlencoded',
  UTF8 = 'utf8',
  RAW = 'raw',
}

export enum ResponseCode {
  HTTP_SUCCESS = 200,
  HTTP_BAD_REQUEST = 400,
  HTTP_UNAUTHORISED = 401,
  HTTP_FORBIDDEN = 403,
  HTTP_TOO_LARGE = 413,
  HTTP_TOO_MANY = 429,
}

export enum JWTokenType {
  HS256 = 'HS256',
}

/** May change the headers of a request before it is sent. */
export interface RequestInterceptor {
  interceptRequest(request: Request): Promise<Request>;
}

/** Answers the reply to go on with: the given one, or that of a request sent again. */
export interface ResponseInterceptor {
  interceptResponse(request: Request, response: Response): Promise<Response>;
}

export interface Authenticator extends RequestInterceptor, ResponseInterceptor {}

/** Looks after the token of this installation. */
export interface ApiTokenAuthenticator extends Authenticator {
  /** Obtains a token when none is stored. */
  ensureToken(): Promise<void>;
}

class RequestBuilder {
  private readonly request = new Request();

  /** Scheme and host, without a closing "/"; the platform's own server when unset. */
  withHost(host: string | undefined): this {
    this.request.host = host;
    return this;
  }
  withPath(path: string): this {
    this.request.path = path;
    return this;
  }
  withType(type: HttpRequestType): this {
    this.request.type = type;
    return this;
  }
  withAuthenticator(authenticator: Authenticator): this {
    this.request.authenticators.push(authenticator);
    return this;
  }
  withRequestInterceptor(interceptor: RequestInterceptor): this {
    this.request.requestInterceptors.push(interceptor);
    return this;
  }
  withResponseInterceptor(interceptor: ResponseInterceptor): this {
    this.request.responseInterceptors.push(interceptor);
    return this;
  }
  withHeaders(headers: Record<string, string>): this {
    this.request.headers = { ...headers };
    return this;
  }
  withBody(body: unknown): this {
    this.request.body = body;
    return this;
  }
  withParameters(parameters: Record<string, string>): this {
    this.request.parameters = parameters;
    return this;
  }
  /** Sends the token of this installation along and renews it when it is refused. */
  withApiToken(flag: boolean): this {
    this.request.withApiToken = flag;
    return this;
  }
  /** Sends the signed-in user's token along and refreshes the session when it has expired; fails while nobody is signed in. */
  withSessionToken(flag: boolean): this {
    this.request.withSessionToken = flag;
    return this;
  }
  /** Lets the session token go along only while this user is signed in: what is hers never goes with another one's. */
  withOwner(userId: string): this {
    this.request.owner = userId;
    return this;
  }
  withSerializer(serializer: HttpSerializer): this {
    this.request.serializer = serializer;
    return this;
  }
  build(): Request {
    if (!this.request.path) throw new RequestBuildError('withPath() is required');
    if (!this.request.type) throw new RequestBuildError('withType() is required');
    return this.request;
  }
}

/** One call to a server. GET sends the parameters, POST and PATCH send the body. */
export class Request {
  static readonly Builder = RequestBuilder;

  host?: string;
  path!: string;
  type!: HttpRequestType;
  serializer = HttpSerializer.JSON;
  headers: Record<string, string> = {};
  body: unknown = {};
  parameters: Record<string, string> = {};
  withApiToken = false;
  withSessionToken = false;
  /** The user's id on the platform; anybody's session will do when it is unset. */
  owner?: string;
  authenticators: Authenticator[] = [];
  readonly requestInterceptors: RequestInterceptor[] = [];
  responseInterceptors: ResponseInterceptor[] = [];
}

/** A server's reply. Long tasks also fail with one, whose `errorMesg` is their error code. */
export class Response<T = unknown> {
  responseCode!: number;
  errorMesg = '';
  /** The parsed JSON, or the text itself when it isn't JSON. */
  body!: T;
  /** The header by which a busy server says when to come back: seconds, or a date. */
  retryAfter?: string;
}

/** What the platform's servers say of a call that failed: `params.err` names the cause. */
export interface ErrorBody {
  message?: string;
  params?: { err?: string; errmsg?: string; status?: string };
  responseCode?: string;
  result?: Record<string, unknown>;
}

export class RequestBuildError extends SdkError {
  constructor(message: string) {
    super(message, 'REQUEST_BUILD_ERROR');
  }
}

/** No reply came, or one that can't be read. */
export class NetworkError extends SdkError {
  constructor(
    message: string,
    /** That of a reply that can't be read, such as a proxy's page. */
    readonly status?: number,
    /** As in `Response`. */
    readonly retryAfter?: string,
  ) {
    super(message, 'NETWORK_ERROR');
  }
}

/** The server replies, but doesn't allow the app's address to read it: no repetition will help. */
export class RepliesWithheldError extends NetworkError {}

/** A reply of status 400 to 499, other than 401 and 403. */
export class HttpClientError extends SdkError {
  constructor(
    message: string,
    readonly response: Response<ErrorBody>,
  ) {
    super(message, 'HTTP_CLIENT_ERROR');
  }
}

/** A reply of any other failure status. */
export class HttpServerError extends SdkError {
  constructor(
    message: string,
    readonly response: Response<ErrorBody>,
  ) {
    super(message, 'HTTP_SERVER_ERROR');
  }
}

/** The HTTP client of one platform. Its headers go with every request; a request's own ones come on top. */
export abstract class HttpClient {
  abstract setSerializer(serializer: HttpSerializer): void;
  abstract addHeader(name: string, value: string): void;
  abstract addHeaders(headers: Record<string, string>): void;
  abstract get(
    host: string,
    path: string,
    headers: Record<string, string>,
    parameters: Record<string, string>,
  ): Promise<Response>;
  abstract post(host: string, path: string, headers: Record<string, string>, body: unknown): Promise<Response>;
  abstract patch(host: string, path: string, headers: Record<string, string>, body: unknown): Promise<Response>;
}

/** The SDK's only road to the servers. */
export interface ApiService {
  /**
   * Sends the request at once, whether or not the stream is subscribed, and answers the reply of status 200.
   * Fails with `NetworkError`, `HttpClientError`, `HttpServerError`, or with the `Response` itself for any other status,
   * such as a 401 or 403 that no new token could cure.
   */
  fetch<T = unknown>(request: Request): Observable<Response<T>>;
  setDefaultApiAuthenticators(authenticators: ApiTokenAuthenticator[]): void;
  setDefaultSessionAuthenticators(authenticators: Authenticator[]): void;
  /** Obtains the first API token when none is stored; never fails. */
  onInit(): Observable<undefined>;
}
