import { DestroyRef, ElementRef, inject, type Signal, signal } from '@angular/core';
import { AppHeaderService, type HeaderEvent } from '@src/services/app-header.service';
import { Events } from '@src/services/events.service';
import type { Topic, TopicHandler } from '@src/services/topics';
import { Subscription } from 'rxjs';

/** One stay of the user on a page. What is added to it ends when the page is left; `closed` tells a late answer so. */
export class Visit extends Subscription {
  constructor(
    private readonly events: Events,
    private readonly header: AppHeaderService,
  ) {
    super();
  }

  onTopic<T extends Topic>(topic: T, handler: TopicHandler<T>): void {
    this.add(this.events.subscribe(topic, handler));
  }

  /** Hears the taps on the header's buttons. */
  onHeader(handler: (event: HeaderEvent) => unknown): void {
    this.add(this.header.headerEventEmitted$.subscribe(handler));
  }

  /** For the page of a tab: sets the header now, and again whenever the tab bar asks for it. */
  keepHeader(show: (header: AppHeaderService) => void): void {
    if (this.closed) return;
    this.onTopic('update_header', () => show(this.header));
    show(this.header);
  }
}

/**
 * Calls `begin` each time the page comes to the front, and answers whether the user is there: true from the start, as a page
 * is made to be shown, and false while it is left. Call it while the page, or a class that the page provides, is created.
 */
export function whileShown(begin?: (visit: Visit) => unknown): Signal<boolean> {
  const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const events = inject(Events);
  const header = inject(AppHeaderService);
  const isShown = signal(true);
  let visit: Visit | undefined;
  const end = () => {
    isShown.set(false);
    visit?.unsubscribe();
  };
  const enter = () => {
    end();
    visit = new Visit(events, header);
    isShown.set(true);
    begin?.(visit);
  };
  page.addEventListener('ionViewWillEnter', enter);
  page.addEventListener('ionViewWillLeave', end);
  inject(DestroyRef).onDestroy(() => {
    // A page that is left before it has opened is still told that it enters.
    page.removeEventListener('ionViewWillEnter', enter);
    end();
  });
  return isShown.asReadonly();
}
