import { InterruptError, type OAuthSession, type WebviewSessionProviderConfig } from './types';
import { WebviewBaseSessionProvider, type SignInServices } from './webview-base-session-provider';
import { WebviewRunner } from './webview-runner';

/** Signs in to the account that the user wants to merge into the present one. */
export class WebviewManualMergeSessionProvider extends WebviewBaseSessionProvider {
  constructor(
    private readonly manualMergeConfig: WebviewSessionProviderConfig,
    webviewRunner = new WebviewRunner(),
    sdk?: SignInServices,
  ) {
    super(webviewRunner, sdk);
  }

  async provide(): Promise<OAuthSession> {
    const { target, return: rules } = this.manualMergeConfig;
    const params = await this.targetParams(target.params);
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
