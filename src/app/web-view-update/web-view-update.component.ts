/*
 * Lays a dialog over the app that asks for an update of the web view. Its button tries the store
 * through WebViewService; once that reports that there is none, a hint takes the button's place.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, inject } from '@angular/core';
import { backButton, BackPriority } from '@platform/back-button';
import { exitApp } from '@platform/lifecycle';
import { WebViewService } from '@src/app/start-up/web-view.service';
import { TranslatePipe } from '@src/pipes/translate.pipe';

/** Covers the app for as long as the web view is too old to draw it. */
@Component({
  selector: 'app-web-view-update',
  imports: [TranslatePipe],
  template: `
    <div class="box" role="alertdialog" aria-modal="true" aria-labelledby="web-view-title">
      <h2 id="web-view-title">{{ 'UPDATE_REQUIRED' | translate }}</h2>
      <p>{{ 'WEBVIEW_UPDATE_TEXT' | translate }}</p>
      @if (webView.hasNoStore()) {
        <p class="hint" role="alert">{{ 'UPDATE_BROWSER_HINT' | translate }}</p>
      } @else {
        <button type="button" class="qv-btn qv-btn-normal qv-btn-info block" (click)="webView.openPlaystore()">
          {{ 'DOWNLOAD_NOW' | translate }}
        </button>
      }
    </div>
  `,
  styleUrl: './web-view-update.component.scss',
  host: { id: 'update-webview-container' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WebViewUpdateComponent {
  protected readonly webView = inject(WebViewService);

  constructor() {
    // Back leaves the app instead of reaching the screens beneath the cover. The subscription
    // returns its own removal, which is handed to onDestroy, so this handler lasts no longer than
    // the cover.
    inject(DestroyRef).onDestroy(backButton.subscribeWithPriority(BackPriority.COVER, () => void exitApp()));
  }
}
