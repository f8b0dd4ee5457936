/*
 * Puts tokens on outgoing requests and recovers when a server refuses one. The base class owns the
 * recovery: a subclass decides which replies count as a refusal and makes sure that a different
 * token is in place, then the base fetches the same request object again. Renewal touches only the
 * stored token or the session; the header changes when `interceptRequest` runs on the repeated
 * request. The two subclasses read a 401 differently, so one reply is never taken as a refusal by
 * both.
 */
import { firstValueFrom, type Observable } from 'rxjs';
import type { AuthService } from '../auth/types';
import type { SdkConfig } from '../config';
import type { DeviceInfo } from '../device/types';
import { ApiKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { singleFlight } from '../util/concurrency';
import { ApiTokenHandler } from './api-token-handler';
import { EncryptedPreference } from './encrypted-preference';
import {
  ResponseCode,
  type ApiService,
  type ApiTokenAuthenticator,
  type Authenticator,
  type ErrorBody,
  type Request,
  type Response,
} from './types';

/** Puts a token on requests. When a server refuses it, the token is renewed and the request sent again, once. */
abstract class TokenAuthenticator implements Authenticator {
  /**
   * Requests whose repetition is under way, told apart by object identity.
   */
  private readonly repeated = new WeakSet<Request>();

  constructor(private readonly apiService: ApiService) {}

  abstract interceptRequest(request: Request): Promise<Request>;
  protected abstract isTokenRefused(response: Response): boolean;
  /** Leaves a token that differs from the one that the request was sent with. */
  protected abstract replaceTokenOf(request: Request): Promise<void>;

  async interceptResponse(request: Request, response: Response): Promise<Response> {
    // The repetition uses the same object, so its own refusal is found in the set and handed back
    // as it is. Without the set, a server that keeps refusing would be asked forever.
    if (!this.isTokenRefused(response) || this.repeated.has(request)) return response;
    this.repeated.add(request);
    try {
      await this.replaceTokenOf(request);
      // The `await` matters: without it the `finally` block would remove the mark while the
      // repetition is still running, and a second refusal would start another round.
      return await firstValueFrom(this.apiService.fetch(request));
    } finally {
      this.repeated.delete(request);
    }
  }
}

/** The token of this installation. */
export class ApiAuthenticator extends TokenAuthenticator implements ApiTokenAuthenticator {
  private readonly tokenHandler: ApiTokenHandler;
  private readonly token: EncryptedPreference;
  private firstToken?: Promise<void>;
  /**
   * The new token is stored before this resolves, so whoever waits for it can read it from the
   * preference straight away.
   */
  private readonly renewToken = singleFlight(async () => {
    await this.token.write(await this.tokenHandler.refreshAuthToken());
  });

  constructor(
    sharedPreferences: SharedPreferences,
    apiConfig: SdkConfig['apiConfig'],
    deviceInfo: DeviceInfo,
    apiService: ApiService,
  ) {
    super(apiService);
    this.tokenHandler = new ApiTokenHandler(apiConfig, apiService, deviceInfo);
    this.token = new EncryptedPreference(sharedPreferences, ApiKeys.KEY_API_TOKEN);
  }

  ensureToken(): Promise<void> {
    const token = this.token.read().then((stored) => (stored ? undefined : this.renewToken()));
    // Requests wait for this copy, which never rejects: if the first token can't be had, they go
    // out without one and may still be cured by a renewal. The caller of `ensureToken` gets the
    // failure itself.
    this.firstToken = token.catch(() => undefined);
    return token;
  }

  async interceptRequest(request: Request): Promise<Request> {
    // Without the token that is on its way the request would be refused, and sent twice.
    await this.firstToken;
    const token = await this.token.read();
    if (token) request.headers['Authorization'] = `Bearer ${token}`;
    return request;
  }

  protected isTokenRefused({ responseCode, body }: Response): boolean {
    if (responseCode === ResponseCode.HTTP_FORBIDDEN) return true;
    // A 401 is ambiguous: with the message "Unauthorized" it concerns this token, with no message
    // it concerns the session token.
    return responseCode === ResponseCode.HTTP_UNAUTHORISED && messageOf(body) === 'Unauthorized';
  }

  protected async replaceTokenOf(request: Request): Promise<void> {
    const token = await this.token.read();
    // Two requests leave with token A and both are refused. The first renews it to B; the second
    // then finds B stored, differing from its own A, and is repeated without another renewal.
    if (!token || request.headers['Authorization'] === `Bearer ${token}`) await this.renewToken();
  }
}

/** The signed-in user's token. */
export class SessionAuthenticator extends TokenAuthenticator {
  constructor(
    apiService: ApiService,
    private readonly authService: AuthService,
  ) {
    super(apiService);
  }

  async interceptRequest(request: Request): Promise<Request> {
    const session = await firstValueFrom(this.authService.getSession());
    // A request without an owner matches any session, as the fallback compares the session's
    // `userToken` with itself. With owner "u1" and a session of "u2" it fails here, before
    // anything is sent.
    if (!session || (request.owner ?? session.userToken) !== session.userToken) throw new Error('No Session Found');
    request.headers['X-Authenticated-User-Token'] = session.access_token;
    return request;
  }

  invokeRefreshSessionTokenApi(): Observable<void> {
    return this.authService.refreshSession();
  }

  protected isTokenRefused({ responseCode, body }: Response): boolean {
    return responseCode === ResponseCode.HTTP_UNAUTHORISED && !messageOf(body);
  }

  protected async replaceTokenOf(request: Request): Promise<void> {
    const session = await firstValueFrom(this.authService.getSession());
    // A session that already carries another token was refreshed in the meantime, so a repetition
    // is enough.
    if (!session || request.headers['X-Authenticated-User-Token'] === session.access_token) {
      await firstValueFrom(this.invokeRefreshSessionTokenApi());
    }
  }
}

const messageOf = (body: unknown) => (body as ErrorBody | null)?.message;
