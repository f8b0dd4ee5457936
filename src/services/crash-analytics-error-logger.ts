import { DOCUMENT, ErrorHandler, inject, Injectable, Injector } from '@angular/core';
import { QuorvelSdk, type TelemetryErrorRequest } from '@sdk';
import { defer } from 'rxjs';
import { ActivePageService } from './active-page.service';

/** The most that the server takes. */
const STACK_LENGTH = 250;

/** Also reports the errors that nobody has caught to the platform. */
@Injectable()
export class CrashAnalyticsErrorLogger extends ErrorHandler {
  private readonly injector = inject(Injector);

  constructor() {
    super();
    // Such an event is no error object, so it is written to the console and not reported.
    inject(DOCUMENT).defaultView?.addEventListener('unhandledrejection', (event) => this.handleError(event));
  }

  override handleError(error: unknown): void {
    if (error instanceof Error && error.stack && QuorvelSdk.instance.isInitialised) this.report(error, error.stack);
    super.handleError(error);
  }

  private report({ name }: Error, stack: string): void {
    const request: TelemetryErrorRequest = {
      errorCode: name || 'Error',
      errorType: name || 'Error',
      stacktrace: stack.slice(0, STACK_LENGTH),
      pageId: this.pageId(),
    };
    defer(() => QuorvelSdk.instance.telemetryService.error(request)).subscribe({ error: () => undefined });
  }

  private pageId(): string {
    try {
      // Looked up only now: the router needs an error handler when it is made.
      return this.injector.get(ActivePageService).currentPageId();
    } catch {
      return '';
    }
  }
}
