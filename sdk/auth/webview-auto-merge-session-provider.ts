/*
 * Sends the open login window on to the merge pages, waits for the page that ends the sign-in, and
 * asks the server to merge before it hands over the session. The window belongs to the runner
 * passed in, so one must be open when provide runs. The merge request is a function of its own,
 * because a sign-in taken up by a later page needs it without any window.
 */
import { askPlatform } from '../api/ask-platform';
import { HttpRequestType, Request } from '../api/types';
import { EventNamespace } from '../events/types';
import { AuthKeys } from '../preference-keys';
import { CLIENT_ID } from './code-request';
import type { Capture, Values } from './return-rules';
import { SignInUnderWay } from './sign-in-under-way';
import { AuthEventType, type OAuthSession, type WebviewSessionProviderConfig } from './types';
import { WebviewBaseSessionProvider, type SignInServices } from './webview-base-session-provider';
import type { WebviewRunner } from './webview-runner';

/** Goes on with a sign-in, in its open window, when the server wants two accounts of the user merged. */
export class WebviewAutoMergeSessionProvider extends WebviewBaseSessionProvider {
  constructor(
    private readonly autoMergeConfig: WebviewSessionProviderConfig,
    webviewRunner: WebviewRunner,
    private readonly captured: Values,
    sdk?: SignInServices,
  ) {
    super(webviewRunner, sdk);
  }

  async provide(): Promise<OAuthSession> {
    const { target, return: rules } = this.autoMergeConfig;
    // Must come first: it sets this.asked, which remember stores and follow reads for the refusal
    // rule. Captured values replace configured ones of the same name, but not the new state and
    // code challenge.
    const params = await this.targetParams(target.params, this.captured);
    // In the place of the sign-in that has led here.
    await new SignInUnderWay(AuthKeys.KEY_SIGN_IN_UNDER_WAY, this.sdk).remember(this.asked, this.captured['payload']);
    // Comes after the note: if this page is dropped from here on, a later one can find the new
    // state and the payload to merge with.
    this.runner.redirectTo({ host: target.host, path: target.path, params });
    return this.follow(rules, {
      password: async (capture) => this.merge(capture, await this.passwordSession(capture)),
      google: async (capture) => this.merge(capture, await this.googleSession(capture)),
      // Hands over the session without a merge request.
      state: (capture) => this.stateSession(capture),
    });
  }

  /** Merges the accounts and answers the session. */
  async performAutoMerge({ payload, session }: { payload: string; session: OAuthSession }): Promise<OAuthSession> {
    await mergeAtSignIn(this.sdk, payload, session);
    return session;
  }

  private merge({ captured }: Capture, session: OAuthSession): Promise<OAuthSession> {
    // The ending page's payload goes first; the one that led here serves when the matched rule
    // names none.
    return this.performAutoMerge({ payload: captured['payload'] ?? this.captured['payload'] ?? '', session });
  }
}

/** Never fails: the outcome is told on the event bus, and a failure doesn't undo the sign-in. */
export async function mergeAtSignIn(
  { apiService, eventsBusService, sdkConfig }: SignInServices,
  payload: string,
  { access_token }: OAuthSession,
): Promise<void> {
  const request = new Request.Builder()
    .withType(HttpRequestType.GET)
    .withPath(sdkConfig.apiConfig.user_authentication.autoMergeApiPath)
    .withHeaders({ 'x-authenticated-user-token': access_token, 'x-authenticated-user-data': payload })
    .withParameters({ client_id: CLIENT_ID })
    .build();
  let type = AuthEventType.AUTO_MIGRATE_SUCCESS;
  try {
    await askPlatform(apiService, request);
  } catch (error) {
    console.error('The accounts could not be merged', error);
    type = AuthEventType.AUTO_MIGRATE_FAIL;
  }
  // Stands after the try, so one event goes out whichever way the request ended.
  eventsBusService.emit({ namespace: EventNamespace.AUTH, event: { type } });
}
