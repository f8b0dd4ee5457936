import { DOCUMENT, ErrorHandler, inject, Injectable } from '@angular/core';
import { MissingProgramError } from '@platform/http/silence';
import { showNotice } from '@platform/lifecycle/notice';
import { NavigationService } from '@src/services/navigation.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';

/** Chromium, Firefox and Safari each have their own words for it. */
const isMissingScript = (error: unknown) =>
  error instanceof MissingProgramError ||
  (error instanceof TypeError && /dynamically imported module|module script failed/.test(error.message));

/** How long the button stays, in milliseconds. */
const TO_DECIDE = 10_000;

/** Screens and popups are loaded when they are first needed. Tells the user when that fails, or the tap would do nothing. */
@Injectable({ providedIn: 'root' })
export class MissingScriptService {
  private readonly document = inject(DOCUMENT);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly navigation = inject(NavigationService);
  private readonly errors = inject(ErrorHandler);

  /** A popup's failure comes as a rejection that nobody has handled. */
  watchPopups(): void {
    this.document.defaultView?.addEventListener('unhandledrejection', (event) => {
      if (!isMissingScript(event.reason)) return;
      event.preventDefault();
      this.tell();
    });
  }

  screenFailed(error: unknown): void {
    if (!isMissingScript(error)) this.errors.handleError(error);
    const isFirstScreen = this.navigation.url === '/';
    if (!isFirstScreen) return this.tell();
    // There is no screen with anything to tap.
    showNotice(this.texts.translateMessage('SCREEN_NOT_LOADED'), '', {
      label: this.texts.translateMessage('TRY_AGAIN'),
      run: () => this.startAnew(),
    });
  }

  private tell(): void {
    const action = { text: this.texts.translateMessage('TRY_AGAIN'), run: () => this.startAnew() };
    this.toasts.showToast('SCREEN_NOT_LOADED', { duration: TO_DECIDE, action });
  }

  /** The browser asks for each script once in the life of a page. The app opens again at the page in front. */
  private startAnew(): void {
    this.document.location.reload();
  }
}
