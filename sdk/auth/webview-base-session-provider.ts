import { firstValueFrom } from 'rxjs';
import { HttpRequestType, HttpSerializer, Request } from '../api/types';
import { QuorvelSdk } from '../quorvel-sdk';
import type { Capture, Values } from './return-rules';
import {
  ParamNotCapturedError,
  SignInError,
  type OAuthSession,
  type SessionProvider,
  type WebviewParam,
  type WebviewReturnRule,
} from './types';
import { parseUserTokenFromAccessToken } from './user-token';
import type { WebviewRunner } from './webview-runner';

export type SignInServices = Pick<QuorvelSdk, 'sdkConfig' | 'apiService' | 'eventsBusService' | 'telemetryService'>;

/** What to do when a rule of a type has matched. */
export type RuleActions = Record<string, (capture: Capture) => Promise<OAuthSession>>;

type Tokens = Partial<Pick<OAuthSession, 'access_token' | 'refresh_token'>>;

/** What the sign-ins on the platform's pages share. They can be built once the SDK has been initialised. */
export abstract class WebviewBaseSessionProvider implements SessionProvider {
  /** Where the first page was told to return to. The exchange of its code has to name the same address. */
  private redirectUri?: string;

  constructor(
    protected readonly runner: WebviewRunner,
    protected readonly sdk: SignInServices = QuorvelSdk.instance,
  ) {}

  /** Fails with `SignInError`, or with `InterruptError` when the user gave up. */
  abstract provide(): Promise<OAuthSession>;

  /** Acts on the first page that fulfils a rule whose type has an action. */
  protected async follow(rules: WebviewReturnRule[], actions: RuleActions): Promise<OAuthSession> {
    const capture = await this.runner.capture(rules.filter((rule) => Object.hasOwn(actions, rule.type)));
    return actions[capture.rule.type](capture);
  }

  /** The configured parameters of a first page, and which app it is that asks. */
  protected async targetParams(params: WebviewParam[]): Promise<Values> {
    const { pdata } = await firstValueFrom(this.sdk.telemetryService.buildContext());
    const configured = Object.fromEntries(params.map(({ key, value }) => [key, value]));
    this.redirectUri = configured['redirect_uri'];
    return { ...configured, pdata: JSON.stringify(pdata) };
  }

  protected async passwordSession({ captured }: Capture): Promise<OAuthSession> {
    this.runner.closeWebview();
    const { host, user_authentication } = this.sdk.sdkConfig.apiConfig;
    return this.requestSession(
      new Request.Builder()
        .withType(HttpRequestType.POST)
        .withPath(`${user_authentication.authUrl}/token`)
        .withSerializer(HttpSerializer.URLENCODED)
        .withBody({
          redirect_uri: this.redirectUri ?? `${host}/oauth2callback`,
          code: captured['code'],
          grant_type: 'authorization_code',
          client_id: 'android',
        })
        .build(),
    );
  }

  protected async stateSession({ captured }: Capture): Promise<OAuthSession> {
    this.runner.closeWebview();
    return this.requestSession(
      new Request.Builder()
        .withType(HttpRequestType.GET)
        .withPath('/v1/sso/create/session')
        .withParameters({ id: captured['id'] })
        .build(),
    );
  }

  /** Goes on in a tab of the system's browser, which comes back with the tokens themselves. */
  protected async googleSession({ captured, extras }: Capture): Promise<OAuthSession> {
    this.runner.closeWebview();
    const googleRedirectUrl = captured['googleRedirectUrl'];
    if (!googleRedirectUrl) throw new ParamNotCapturedError('googleRedirectUrl was not captured');
    const address = new URL(googleRedirectUrl);
    const { redirectUrl } = this.sdk.sdkConfig.apiConfig.user_authentication;
    const params = { ...extras, redirect_uri: redirectUrl, error_callback: redirectUrl };
    for (const [name, value] of Object.entries(params)) address.searchParams.set(name, value);
    const returned = await this.runner.launchCustomTab(address.href);
    return toSession(returned, returned['error_message']);
  }

  private async requestSession(request: Request): Promise<OAuthSession> {
    const reply = await firstValueFrom(this.sdk.apiService.fetch<Tokens>(request)).catch(() => undefined);
    return toSession(reply?.body ?? {});
  }
}

function toSession({ access_token, refresh_token }: Tokens, error?: string): OAuthSession {
  if (!access_token || !refresh_token) throw new SignInError(error || 'Server Error');
  return { access_token, refresh_token, userToken: parseUserTokenFromAccessToken(access_token) };
}
