import { firstValueFrom } from 'rxjs';
import { AuthKeys } from '../preference-keys';
import { QuorvelSdk } from '../quorvel-sdk';
import { SignInUnderWay, type TakenUp } from './sign-in-under-way';
import { InterruptError, type OAuthSession, type WebviewSessionProviderConfig } from './types';
import { WebviewBaseSessionProvider, type SignInServices } from './webview-base-session-provider';
import { WebviewRunner } from './webview-runner';

/** Signs in to the account that the user wants to merge into the present one. */
export class WebviewManualMergeSessionProvider extends WebviewBaseSessionProvider {
  private readonly underWay: SignInUnderWay;

  constructor(
    private readonly manualMergeConfig: WebviewSessionProviderConfig,
    webviewRunner = new WebviewRunner(),
    sdk?: SignInServices,
  ) {
    super(webviewRunner, sdk);
    this.underWay = new SignInUnderWay(AuthKeys.KEY_MERGE_UNDER_WAY, this.sdk);
  }

  /** Ends a sign-in that an earlier page has begun. Its note is the id of the user who was signed in then. */
  static takeUp(sdk: SignInServices = QuorvelSdk.instance): Promise<TakenUp | undefined> {
    return new SignInUnderWay(AuthKeys.KEY_MERGE_UNDER_WAY, sdk).takeUp();
  }

  provide(): Promise<OAuthSession> {
    return this.untilEnded(this.underWay, this.signIn());
  }

  private async signIn(): Promise<OAuthSession> {
    const { target, return: rules } = this.manualMergeConfig;
    const params = await this.targetParams(target.params);
    const present = await firstValueFrom(this.sdk.authService.getSession());
    await this.underWay.remember(this.asked, present?.userToken);
    this.runner.launchWebview({ host: target.host, path: target.path, params });
    return this.follow(rules, {
      password: (capture) => this.passwordSession(capture),
      google: (capture) => this.googleSession(capture),
      exit: async () => {
        this.runner.closeWebview();
        throw new InterruptError('EXIT param found');
      },
    });
  }
}
