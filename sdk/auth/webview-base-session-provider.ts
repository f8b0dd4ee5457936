import { RETURN_PATH } from '@platform/browser/return';
import { firstValueFrom } from 'rxjs';
import { HttpRequestType, Request } from '../api/types';
import { QuorvelSdk } from '../quorvel-sdk';
import { exchangeCode, requestSession } from './code-exchange';
import { codeParams, newCodeRequest, type CodeRequest } from './code-request';
import type { Capture, Values } from './return-rules';
import { notSetUp, refusal } from './sign-in-faults';
import type { SignInUnderWay } from './sign-in-under-way';
import { toSession } from './token-reply';
import {
  InterruptError,
  ParamNotCapturedError,
  SignInError,
  type OAuthSession,
  type SessionProvider,
  type WebviewParam,
  type WebviewReturnRule,
} from './types';
import type { WebviewRunner } from './webview-runner';

/** The type of the rule for `error=…`, which every standard server knows and no configuration names. */
const REFUSAL = 'refusal';

export type SignInServices = Pick<
  QuorvelSdk,
  'sdkConfig' | 'apiService' | 'authService' | 'eventsBusService' | 'telemetryService' | 'sharedPreferences'
>;

/** What to do when a rule of a type has matched. */
export type RuleActions = Record<string, (capture: Capture) => Promise<OAuthSession>>;

/** What the sign-ins on the platform's pages share. They can be built once the SDK has been initialised. */
export abstract class WebviewBaseSessionProvider implements SessionProvider {
  protected asked!: CodeRequest;

  constructor(
    protected readonly runner: WebviewRunner,
    protected readonly sdk: SignInServices = QuorvelSdk.instance,
  ) {}

  /** Fails with `SignInError`, or with `InterruptError` when the user gave up. */
  abstract provide(): Promise<OAuthSession>;

  /** A sign-in that has ended needs no memory any more, but a window that only seems to be closed may still come back. */
  protected async untilEnded(underWay: SignInUnderWay, session: Promise<OAuthSession>): Promise<OAuthSession> {
    const isOver = await session.then(
      () => true,
      (error) => !(error instanceof InterruptError),
    );
    if (isOver) await underWay.forget();
    return session;
  }

  /** Acts on the first page that fulfils a rule whose type has an action, or that says why nobody is signed in. */
  protected async follow(rules: WebviewReturnRule[], actions: RuleActions): Promise<OAuthSession> {
    const known = rules.filter((rule) => Object.hasOwn(actions, rule.type));
    const told = known.filter(({ when }) => this.runner.tellsOf(when.host));
    if (!told.length) {
      this.runner.closeWebview();
      throw notSetUp('config/login');
    }
    const capture = await this.runner.capture([this.refusalRule(), ...told]).catch((error) => {
      // The user may have come to the end of a way that leads past the app, and then there was nothing left but to close it.
      const isLost = error instanceof InterruptError && told.length < known.length;
      throw isLost ? new SignInError('SIGN_IN_NOT_RETURNED') : error;
    });
    if (capture.rule.type !== REFUSAL) return actions[capture.rule.type](capture);
    this.runner.closeWebview();
    throw refusal(capture.captured['error']);
  }

  private refusalRule(): WebviewReturnRule {
    const { origin, pathname } = new URL(this.asked.redirectUri);
    return { type: REFUSAL, when: { host: origin, path: pathname, params: [{ key: 'error', resolveTo: 'error' }] } };
  }

  /** The configured parameters of a first page, which app it is that asks, and what proves it when it fetches the tokens. */
  protected async targetParams(params: WebviewParam[], more: Values = {}): Promise<Values> {
    const { pdata } = await firstValueFrom(this.sdk.telemetryService.buildContext());
    const configured = Object.fromEntries(params.map(({ key, value }) => [key, value]));
    this.asked = newCodeRequest(configured['redirect_uri'] ?? `${this.sdk.sdkConfig.apiConfig.host}${RETURN_PATH}`);
    return { ...configured, pdata: JSON.stringify(pdata), ...more, ...codeParams(this.asked) };
  }

  protected async passwordSession({ captured, extras }: Capture): Promise<OAuthSession> {
    this.runner.closeWebview();
    return exchangeCode(this.sdk, this.asked, { ...extras, ...captured });
  }

  protected async stateSession({ captured }: Capture): Promise<OAuthSession> {
    this.runner.closeWebview();
    return requestSession(
      this.sdk.apiService,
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
    return toSession(await this.runner.launchCustomTab(address.href));
  }
}
