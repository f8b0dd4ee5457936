import { inject, Injectable, signal } from '@angular/core';
import { getCurrentWebViewPackageInfo, OLDEST_WEB_VIEW, openWebViewStorePage } from '@platform/web-view';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { screenTelemetry } from '@src/util/screen-telemetry';

/** Sees to it that the web view, which draws the app, is new enough. */
@Injectable({ providedIn: 'root' })
export class WebViewService {
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly telemetry = screenTelemetry(PageId.UPDATE_WEBVIEW_POPUP, Environment.HOME);

  /** Nothing works well until the user has updated it. */
  readonly isTooOld = signal(false);
  /** No store could be opened, as in a browser: the user has to be told the way. */
  readonly hasNoStore = signal(false);

  async checkAndroidWebViewVersion(): Promise<void> {
    const version = await this.majorVersion();
    this.isTooOld.set(version < OLDEST_WEB_VIEW);
    // The platform may ask for a newer one.
    if (version <= (await this.forms.getWebviewConfig())) this.isTooOld.set(true);
    if (this.isTooOld()) this.telemetry.viewed();
  }

  async majorVersion(): Promise<number> {
    return parseInt((await getCurrentWebViewPackageInfo()).versionName, 10);
  }

  openPlaystore(): void {
    openWebViewStorePage().catch(() => this.hasNoStore.set(true));
    this.telemetry.touched(InteractSubtype.UPDATE_WEBVIEW_CLICKED);
  }
}
