import type { Observable } from 'rxjs';
import { SdkError } from '../errors';

/** The signed-in user's tokens; whatever else the server sent with them is kept too. */
export interface OAuthSession {
  access_token: string;
  refresh_token: string;
  /** The user's id on the platform. */
  userToken: string;
  /** Tells the login site whose session a sign-out ends. Standard servers send it when the scope holds "openid". */
  id_token?: string;
}

/** Obtains a session, as a rule by a sign-in page. */
export interface SessionProvider {
  provide(): Promise<OAuthSession>;
}

/** Keeps the signed-in user's session. It knows nothing of profiles. */
export interface AuthService {
  /** Signs in with the provider's session, which is stored when the stream emits. Fails with the provider's error. */
  setSession(sessionProvider: SessionProvider): Observable<void>;
  /** Answers nothing while nobody is signed in. */
  getSession(): Observable<OAuthSession | undefined>;
  resignSession(): Observable<void>;
  /**
   * Exchanges the refresh token for new tokens; callers at the same time share one exchange.
   * Fails with `AuthTokenRefreshError`, also on the event bus, when the server refuses: then the user has to sign in again.
   */
  refreshSession(): Observable<void>;
}

export class AuthTokenRefreshError extends SdkError {
  constructor(message: string) {
    super(message, 'AUTH_TOKEN_REFRESH_ERROR');
  }
}

/** Event types of the namespace AUTH: how the account merge after a sign-in went. They carry no payload. */
export enum AuthEventType {
  AUTO_MIGRATE_SUCCESS = 'AUTO_MIGRATE_SUCCESS',
  AUTO_MIGRATE_FAIL = 'AUTO_MIGRATE_FAIL',
}

export interface WebviewParam {
  key: string;
  value: string;
}

/** Asks for a query parameter: absent when `exists` is "false", else present, and equal to `match` if there is one. */
export interface WebviewParamRule {
  key: string;
  /** The name under which the value is captured. */
  resolveTo: string;
  match?: string;
  exists?: string;
}

export interface WebviewReturnRule {
  /** Rules of a type that a provider doesn't know are ignored. */
  type: string;
  /** `host` is an origin and `path` a path; both are compared exactly. */
  when: { host: string; path: string; params: WebviewParamRule[] };
}

/** The first page of a sign-in, and the pages that end it. */
export interface WebviewSessionProviderConfig {
  target: { host: string; path: string; params: WebviewParam[] };
  return: WebviewReturnRule[];
}

/** Its message is the key of a text, or what the server says. */
export class SignInError extends SdkError {
  /** What the text names, for those who run the login site. */
  readonly detail?: string;

  constructor(message: string, { detail, cause }: { detail?: string; cause?: unknown } = {}) {
    super(message, 'SIGN_IN_ERROR');
    this.detail = detail;
    this.cause = cause;
  }
}

export class WebviewRunnerError extends SdkError {
  constructor(message: string, code: string) {
    super(message, code);
  }
}

export class NoInappbrowserSessionAssertionFailError extends WebviewRunnerError {
  constructor(message: string) {
    super(message, 'NO_INAPPBROWSER_SESSION_ASSERTION_FAIL');
  }
}

export class ParamNotCapturedError extends WebviewRunnerError {
  constructor(message: string) {
    super(message, 'PARAM_NOT_CAPTURED');
  }
}

/** The user left the sign-in page. */
export class InterruptError extends WebviewRunnerError {
  constructor(message: string) {
    super(message, 'INTERRUPT_ERROR');
  }
}
