import { defer, type Observable } from 'rxjs';
import { appRequest, tellPlatform } from '../api/ask-platform';
import { EncryptedPreference } from '../api/encrypted-preference';
import {
  HttpClientError,
  HttpRequestType,
  HttpSerializer,
  NetworkError,
  ResponseCode,
  type ApiService,
} from '../api/types';
import { ErrorEventType, EventNamespace, type EventsBusService } from '../events/types';
import { AuthKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { NoActiveSessionError } from '../profile/types';
import { serialQueue, singleFlight } from '../util/concurrency';
import { AuthTokenRefreshError, type AuthService, type OAuthSession, type SessionProvider } from './types';
import { parseUserTokenFromAccessToken } from './user-token';

/** Requests sent together learn one after the other that their session has expired: for so long they share one refusal. */
const REFUSAL_HOLDS_MS = 10_000;

export class AuthServiceImpl implements AuthService {
  private readonly stored: EncryptedPreference;
  /** Encrypting takes time, in which a sign-out must not be overtaken. */
  private readonly inTurn = serialQueue();
  private readonly refresh = singleFlight(() => this.exchangeTokens());
  private refusal?: { refreshToken: string; time: number; error: AuthTokenRefreshError };

  constructor(
    private readonly apiService: ApiService,
    sharedPreferences: SharedPreferences,
    private readonly eventsBusService: EventsBusService,
  ) {
    this.stored = new EncryptedPreference(sharedPreferences, AuthKeys.KEY_OAUTH_SESSION);
  }

  setSession(sessionProvider: SessionProvider): Observable<void> {
    return defer(async () => {
      const session = await sessionProvider.provide();
      await this.inTurn(() => this.startSession(session));
    });
  }

  getSession(): Observable<OAuthSession | undefined> {
    return defer(() => this.readSession());
  }

  resignSession(): Observable<void> {
    return defer(() => this.inTurn(() => this.stored.write('')));
  }

  refreshSession(): Observable<void> {
    return defer(() => this.refresh());
  }

  private async readSession(): Promise<OAuthSession | undefined> {
    const text = await this.stored.read();
    return text ? JSON.parse(text) : undefined;
  }

  private startSession(session: OAuthSession): Promise<void> {
    return this.stored.write(JSON.stringify(session));
  }

  private async exchangeTokens(): Promise<void> {
    const session = await this.readSession();
    const refreshToken = session?.refresh_token;
    if (!refreshToken) throw new NoActiveSessionError('No Active Sessions found');
    if (this.refusal?.refreshToken === refreshToken && Date.now() - this.refusal.time < REFUSAL_HOLDS_MS) {
      throw this.refusal.error;
    }
    try {
      // Not every server sends a new id token with it.
      const renewed = { id_token: session.id_token, ...(await this.requestSession(refreshToken)) };
      await this.inTurn(async () => {
        await this.requireActive(refreshToken);
        await this.startSession(renewed);
      });
    } catch (error) {
      if (error instanceof AuthTokenRefreshError) {
        await this.inTurn(() => this.requireActive(refreshToken));
        this.refusal = { refreshToken, time: Date.now(), error };
        const event = { type: ErrorEventType.AUTH_TOKEN_REFRESH_ERROR, payload: error };
        this.eventsBusService.emit({ namespace: EventNamespace.ERROR, event });
      }
      throw error;
    }
  }

  /** Fails when the user has signed out in the meantime: neither new tokens nor their refusal concern whoever came next. */
  private async requireActive(refreshToken: string): Promise<void> {
    const isActive = (await this.readSession())?.refresh_token === refreshToken;
    if (!isActive) throw new NoActiveSessionError('No Active Sessions found');
  }

  private async requestSession(refreshToken: string): Promise<OAuthSession> {
    const request = appRequest(HttpRequestType.POST, '/auth/v1/refresh/token')
      .withSerializer(HttpSerializer.URLENCODED)
      .withBody({ refresh_token: refreshToken })
      .build();
    const answer = await tellPlatform<{ result?: Partial<OAuthSession> }>(this.apiService, request).catch((error) => {
      throw isRefusal(error) ? new AuthTokenRefreshError(error.message) : error;
    });
    const session = answer?.result;
    // Only a refusal is a reason to sign the user out. All else is a bad moment, of the line or of the server.
    if (!session?.access_token || !session.refresh_token)
      throw new NetworkError('No token found in server response', ResponseCode.HTTP_SUCCESS);
    const { access_token, refresh_token } = session;
    return {
      ...session,
      access_token,
      refresh_token,
      userToken: parseUserTokenFromAccessToken(access_token),
    };
  }
}

/** Some platforms say with status 200, too, that it is the token that is wrong. */
const isRefusal = (error: unknown): error is HttpClientError =>
  error instanceof HttpClientError &&
  [ResponseCode.HTTP_BAD_REQUEST, ResponseCode.HTTP_SUCCESS].includes(error.response.responseCode);
