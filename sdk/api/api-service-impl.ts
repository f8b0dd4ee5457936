/*
 * Sends requests over a client for the configured platform, after adding the authenticators that
 * each request asks for. Authenticators act as interceptors on both the request and its response,
 * which is how a refused request can be renewed and sent again. Failures of certain classes are
 * put on the events bus and still reach the caller. The default authenticators have to be set
 * before a request is sent, since they are read at that moment.
 */
import { defer, from, type Observable } from 'rxjs';
import type { SdkConfig } from '../config';
import type { DeviceInfo } from '../device/types';
import { ErrorEventType, EventNamespace, type EventsBusService } from '../events/types';
import { BaseConnection } from './base-connection';
import { NativeHttpClient, WebHttpClient } from './http-clients';
import {
  HttpClientError,
  HttpServerError,
  RepliesWithheldError,
  type ApiService,
  type ApiTokenAuthenticator,
  type Authenticator,
  type HttpClient,
  type Request,
  type Response,
} from './types';

/**
 * Errors of other classes, such as network errors, and refusals that arrive as plain responses
 * find no entry here and are not announced.
 */
const EVENTS = [
  [HttpServerError, ErrorEventType.HTTP_SERVER_ERROR],
  [HttpClientError, ErrorEventType.HTTP_CLIENT_ERROR],
  [RepliesWithheldError, ErrorEventType.REPLIES_WITHHELD],
] as const;

export class ApiServiceImpl implements ApiService {
  private apiAuthenticators: ApiTokenAuthenticator[] = [];
  private sessionAuthenticators: Authenticator[] = [];
  /** A request that was sent again fails in both fetches with one error, which is announced once. */
  private readonly announced = new WeakSet<Error>();

  constructor(
    private readonly sdkConfig: SdkConfig,
    private readonly deviceInfo: DeviceInfo,
    private readonly eventsBusService: EventsBusService,
  ) {}

  setDefaultApiAuthenticators(authenticators: ApiTokenAuthenticator[]): void {
    this.apiAuthenticators = authenticators;
  }

  setDefaultSessionAuthenticators(authenticators: Authenticator[]): void {
    this.sessionAuthenticators = authenticators;
  }

  fetch<T>(request: Request): Observable<Response<T>> {
    // Sending starts now, not on subscription, and subscribers share this one promise: subscribing
    // again repeats the result, not the request.
    const response = this.send(request) as Promise<Response<T>>;
    // The stream reports the failure; without a subscriber nobody asked for it.
    response.catch(() => undefined);
    return from(response);
  }

  onInit(): Observable<undefined> {
    // Unlike a fetch, this waits for a subscription, and each one checks the tokens anew.
    return defer(async () => {
      try {
        await Promise.all(this.apiAuthenticators.map((authenticator) => authenticator.ensureToken()));
      } catch {
        // The first request that is refused for want of a token obtains it.
      }
      return undefined;
    });
  }

  private async send(request: Request): Promise<Response> {
    this.attachAuthenticators(request);
    try {
      return await new BaseConnection(this.createClient(), this.sdkConfig.apiConfig, this.deviceInfo).invoke(request);
    } catch (error) {
      this.announce(error);
      throw error;
    }
  }

  /** A request that is sent again has them already. */
  private attachAuthenticators(request: Request): void {
    const authenticators = [
      ...request.authenticators,
      ...(request.withApiToken ? this.apiAuthenticators : []),
      ...(request.withSessionToken ? this.sessionAuthenticators : []),
    ];
    // Changes the request in place. The check compares by identity, so sending the same request
    // again doesn't make an authenticator run twice.
    for (const authenticator of authenticators) {
      if (!request.requestInterceptors.includes(authenticator)) request.requestInterceptors.push(authenticator);
      if (!request.responseInterceptors.includes(authenticator)) request.responseInterceptors.push(authenticator);
    }
  }

  private createClient(): HttpClient {
    switch (this.sdkConfig.platform) {
      case 'native':
        return new NativeHttpClient();
      case 'web':
        return new WebHttpClient();
      default:
        // Thrown within the async send, so the caller sees it as a failed stream and not as an
        // exception from fetch.
        throw new Error('FATAL_ERROR: Invalid platform');
    }
  }

  private announce(error: unknown): void {
    const type = EVENTS.find(([ErrorClass]) => error instanceof ErrorClass)?.[1];
    if (!type || this.announced.has(error as Error)) return;
    // Remembered before the event goes out, so the outer fetch, failing with the same object,
    // stays silent. The weak set doesn't keep old errors in memory.
    this.announced.add(error as Error);
    this.eventsBusService.emit({ namespace: EventNamespace.ERROR, event: { type, payload: error } });
  }
}
