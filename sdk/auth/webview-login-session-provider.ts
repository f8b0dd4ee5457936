/*
 * Runs a sign-in from its first page to a session: it makes a code request, notes it for a later
 * page, opens the window and hands the first matching address to the action for its rule's type.
 * An action ends with a session or an error, moves the same window on to a merge, or begins again
 * in a new one. If the page is lost meanwhile, takeUp can finish from the note.
 */
import { AuthKeys } from '../preference-keys';
import { QuorvelSdk } from '../quorvel-sdk';
import type { Capture, Values } from './return-rules';
import { SignInUnderWay } from './sign-in-under-way';
import { SignInError, type OAuthSession, type WebviewReturnRule, type WebviewSessionProviderConfig } from './types';
import { mergeAtSignIn, WebviewAutoMergeSessionProvider } from './webview-auto-merge-session-provider';
import { WebviewBaseSessionProvider, type SignInServices } from './webview-base-session-provider';
import { WebviewRunner } from './webview-runner';

const RESET_PAUSE_MS = 500;

/** Signs a user in on the platform's own pages. */
export class WebviewLoginSessionProvider extends WebviewBaseSessionProvider {
  private readonly underWay: SignInUnderWay;

  constructor(
    private readonly loginConfig: WebviewSessionProviderConfig,
    private readonly autoMergeConfig: WebviewSessionProviderConfig,
    webviewRunner = new WebviewRunner(),
    sdk?: SignInServices,
  ) {
    super(webviewRunner, sdk);
    this.underWay = new SignInUnderWay(AuthKeys.KEY_SIGN_IN_UNDER_WAY, this.sdk);
  }

  /** Ends a sign-in that an earlier page has begun, with the merge of accounts that it may have led to. */
  static async takeUp(sdk: SignInServices = QuorvelSdk.instance): Promise<OAuthSession | undefined> {
    const taken = await new SignInUnderWay(AuthKeys.KEY_SIGN_IN_UNDER_WAY, sdk).takeUp();
    // The note is the payload that the merge provider stored under the same key; a plain sign-in
    // leaves none.
    if (taken?.note) await mergeAtSignIn(sdk, taken.note, taken.session);
    return taken?.session;
  }

  provide(): Promise<OAuthSession> {
    // Restarts and merges run inside signIn, so the note isn't dropped between them.
    return this.untilEnded(this.underWay, this.signIn({}));
  }

  private async signIn(resetParams: Values): Promise<OAuthSession> {
    const { target, return: rules } = this.loginConfig;
    // Later spreads win: a `state=old` carried over from a reset page gives way to the new state,
    // while an `x=1` that isn't configured stays.
    const params = { ...resetParams, ...(await this.targetParams(target.params)) };
    await this.underWay.remember(this.asked);
    // The window must be open before follow, which asks the runner about it and fails without one.
    this.runner.launchWebview({ host: target.host, path: target.path, params });
    return this.follow(rules.map(narrowReset), {
      password: (capture) => this.passwordSession(capture),
      state: (capture) => this.stateSession(capture),
      google: (capture) => this.googleSession(capture),
      'state-error': (capture) => this.failed(capture),
      // Leaves the window open, unlike the other actions: the merge provider redirects it through
      // the same runner.
      migrate: ({ captured }) =>
        new WebviewAutoMergeSessionProvider(this.autoMergeConfig, this.runner, captured, this.sdk).provide(),
      reset: (capture) => this.restart(capture),
    });
  }

  private async failed({ captured }: Capture): Promise<never> {
    this.runner.closeWebview();
    throw new SignInError(captured['error_message'] || 'Server Error');
  }

  private async restart({ extras }: Capture): Promise<OAuthSession> {
    this.runner.closeWebview();
    await new Promise((resolve) => setTimeout(resolve, RESET_PAUSE_MS));
    return this.signIn(extras);
  }
}

/** Only the portal's own pages, outside a merge, start the sign-in again. */
function narrowReset(rule: WebviewReturnRule): WebviewReturnRule {
  if (rule.type !== 'reset') return rule;
  // Added to the configured conditions: `client_id=portal` alone passes, but with `automerge=1`
  // beside it the rule fails and captureFrom tries the next one.
  const params = [
    ...rule.when.params,
    { key: 'client_id', resolveTo: 'client_id', match: 'portal' },
    { key: 'automerge', resolveTo: 'automerge', exists: 'false' },
  ];
  return { ...rule, when: { ...rule.when, params } };
}
