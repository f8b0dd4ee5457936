import { APP_BASE_HREF, PlatformLocation } from '@angular/common';
import { FetchBackend, HttpBackend } from '@angular/common/http';
import { type ApplicationRef, ErrorHandler, mergeApplicationConfig } from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import { NavigationEnd, Router } from '@angular/router';
import { scanner } from '@platform/scanner';
import { EventNamespace, QuorvelSdk, type QuorvelTelemetry, TelemetryEventType } from '@sdk';
import { shutDown } from '@sdk/testing/phone';
import { AppComponent } from '@src/app/app.component';
import { appConfig } from '@src/app/app.config';
import { NavigationService } from '@src/services/navigation.service';
import styles from '@src/styles.scss?inline';
import { vi } from 'vitest';
import { noteLeftovers, removeStrays } from './leftovers';
import { dropRequests } from './server';

/** A stored telemetry event, flat. */
export interface StoredEvent {
  eid: string;
  type?: string;
  subtype?: string;
  id?: string;
  pageId?: string;
  env?: string;
  values?: Record<string, unknown>;
  correlation: { id?: unknown; type: string }[];
  /** All of it, as it is stored. */
  event: QuorvelTelemetry.Telemetry;
}

export interface OpenedRoute {
  /** Without the first "/", as in `RouterLinks`. */
  path: string;
  state: Record<string, unknown>;
}

/** What the app has done so far, oldest first. */
export class Journal {
  readonly telemetry: StoredEvent[] = [];
  readonly routes: OpenedRoute[] = [];
  readonly toasts: string[] = [];
  /** Errors that nobody caught. They fail the test, unless it takes them out. */
  readonly errors: unknown[] = [];
}

// Ionic ends a closing with its animation. The browser queues the end of one that takes no time, and drops it if a window
// opens meanwhile, since Playwright halts the page for that. Any other one ends within a frame.
const { animate } = Element.prototype;
Element.prototype.animate = function (keyframes, timing) {
  const hasNoTime = typeof timing === 'object' && !timing.duration;
  return animate.call(this, keyframes, hasNoTime ? { ...timing, duration: 1 } : timing);
};

/** One run of the app, from its start until it is closed. It is the real one but for its history and its animations. */
export class Run {
  private readonly root = document.createElement('app-root');
  private readonly sheet = Object.assign(document.createElement('style'), { textContent: styles });

  private constructor(
    readonly app: ApplicationRef,
    private readonly endLeftovers: () => void,
  ) {}

  /** Starts the SDK. No screen and no service of the app exists until `show`. */
  static async start(history: PlatformLocation): Promise<Run> {
    const endLeftovers = noteLeftovers();
    const providers = [
      { provide: PlatformLocation, useValue: history },
      { provide: APP_BASE_HREF, useValue: '/' },
      // So that all requests take one way.
      FetchBackend,
      { provide: HttpBackend, useExisting: FetchBackend },
    ];
    const app = await createApplication(mergeApplicationConfig(appConfig, { providers }));
    (window as unknown as { Ionic: { config: Map<string, unknown> } }).Ionic.config.set('animated', false);
    return new Run(app, endLeftovers);
  }

  /** Shows the screen that the history names. */
  async show(journal: Journal): Promise<void> {
    removeStrays();
    this.writeTo(journal);
    document.head.append(this.sheet);
    document.body.append(this.root);
    let hasEntered = false;
    this.root.addEventListener('ionViewDidEnter', () => (hasEntered = true), { capture: true });
    this.app.bootstrap(AppComponent, this.root);
    await this.app.injector.get(NavigationService).settled();
    await vi.waitUntil(() => hasEntered, { interval: 10 });
    await this.pageInFront();
  }

  /** Changes pages by `go`, and waits until the new one is in front. */
  async changePage(go: (navigation: NavigationService) => Promise<unknown>): Promise<void> {
    const entered = new Promise((resolve) =>
      this.root.addEventListener('ionViewDidEnter', resolve, { capture: true, once: true }),
    );
    await go(this.app.injector.get(NavigationService));
    await entered;
    await this.pageInFront();
  }

  /** Waits while Ionic changes pages: both are there, and the new one doesn't hear the back button yet. */
  pageInFront(): Promise<unknown> {
    const isAlone = (outlet: Element) => outlet.querySelectorAll(':scope > :not(.ion-page-hidden)').length === 1;
    const isInFront = () =>
      !this.root.querySelector('.ion-page-invisible') &&
      [...this.root.querySelectorAll('ion-router-outlet')].every(isAlone);
    return vi.waitUntil(isInFront, { interval: 10 });
  }

  async close(): Promise<void> {
    // Its view and the camera are the phone's: they outlast the app.
    scanner.stop();
    await shutDown(QuorvelSdk.instance);
    dropRequests();
    this.app.destroy();
    this.root.remove();
    this.sheet.remove();
    this.endLeftovers();
    Object.assign(document.documentElement, { lang: 'en', dir: 'ltr' });
    document.body.classList.remove('backdrop-no-scroll');
  }

  private writeTo({ telemetry, routes, toasts, errors }: Journal): void {
    const { injector } = this.app;
    QuorvelSdk.instance.eventsBusService.events(EventNamespace.TELEMETRY).subscribe(({ type, payload }) => {
      if (type === TelemetryEventType.SAVE) telemetry.push(flatten(payload as QuorvelTelemetry.Telemetry));
    });

    const router = injector.get(Router);
    router.events.subscribe((event) => {
      if (!(event instanceof NavigationEnd)) return;
      const path = event.urlAfterRedirects.slice(1).replace(/;[^/?]*/g, '');
      const { state, info } = router.currentNavigation()?.extras ?? {};
      routes.push({ path, state: { ...state, ...(info as object) } });
    });

    this.root.addEventListener('ionToastWillPresent', ({ target }) => {
      toasts.push(String((target as HTMLIonToastElement).message));
    });

    const handler = injector.get(ErrorHandler);
    const handleError = handler.handleError.bind(handler);
    handler.handleError = (error) => {
      errors.push(error);
      handleError(error);
    };
  }
}

function flatten(event: QuorvelTelemetry.Telemetry): StoredEvent {
  type Details = Pick<StoredEvent, 'type' | 'subtype' | 'id'> & {
    pageid?: string;
    extra?: { values?: StoredEvent['values'][] };
  };
  const { eid, context, edata } = event;
  const { type, subtype, id, pageid: pageId, extra } = edata as Details;
  const { env, cdata: correlation = [] } = context;
  return { eid, type, subtype, id, pageId, env, values: extra?.values?.[0], correlation, event };
}
