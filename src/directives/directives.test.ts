/*
 * Tests two directives on small host pages: readMore, which shortens a text behind a button, and
 * hide-header-footer, which sets a class on the app's root while a finger scrolls the page. The
 * second runs on fake timers, so its waits can be measured to the millisecond.
 */
import { Component, provideZonelessChangeDetection, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { HideHeaderFooterDirective } from './hide-header-footer.directive';
import { ReadMoreDirective } from './read-more.directive';

describe('readMore', () => {
  @Component({
    imports: [ReadMoreDirective],
    template: `<p [readMore]="text()" [length]="10">as it stood</p>`,
  })
  class Page {
    readonly text = signal('<b>0123456789');
  }

  it('shows the beginning, then all, then the beginning again, always as plain text', async () => {
    const page = TestBed.createComponent(Page);
    await page.whenStable();
    const host: HTMLElement = page.nativeElement.querySelector('p');
    const tap = async () => {
      host.querySelector('button')!.click();
      await page.whenStable();
      return host.textContent;
    };
    // The limit is ten characters and the three of the tag count too, so seven of the ten digits
    // are left.
    expect(host.textContent).toBe('<b>0123456...Show More');
    expect(await tap()).toBe('<b>0123456789 Show Less');
    expect(await tap()).toBe('<b>0123456...Show More');

    // Exactly ten characters aren't over the limit, so the directive gives back what the template
    // had.
    page.componentInstance.text.set('0123456789');
    await page.whenStable();
    expect(host.textContent).toBe('as it stood');
  });
});

describe('hide-header-footer', () => {
  @Component({
    selector: 'app-root',
    imports: [HideHeaderFooterDirective],
    template: `<div hide-header-footer></div>`,
  })
  class Page {}

  let root: HTMLElement;
  let content: HTMLElement;
  const isMarked = () => root.classList.contains('hide-header-footer');
  const scrollTo = (scrollTop: number) =>
    content.dispatchEvent(new CustomEvent('ionScroll', { detail: { scrollTop } }));
  const touch = (type: string) => content.dispatchEvent(new Event(type));

  beforeEach(() => {
    // Faked before the page is created, so that the directive's timers are the fake ones.
    vi.useFakeTimers();
    root = document.body.appendChild(document.createElement('app-root'));
    TestBed.configureTestingModule({ providers: [provideZonelessChangeDetection()] });
    content = TestBed.createComponent(Page).nativeElement.querySelector('div');
  });
  afterEach(() => {
    vi.useRealTimers();
    root.remove();
  });

  it('marks the app from the first scroll beyond the header until the page rests', () => {
    touch('touchstart');
    scrollTo(58);
    expect(isMarked()).toBe(false);
    scrollTo(59);
    expect(isMarked()).toBe(true);
    vi.advanceTimersByTime(500);
    expect(isMarked()).toBe(true);

    // A scroll after the finger is lifted starts the wait of 100 ms anew: 90 + 90 ms after
    // touchend the mark is still there, and it goes 10 ms later, 100 ms after the last scroll.
    touch('touchend');
    vi.advanceTimersByTime(90);
    scrollTo(300);
    vi.advanceTimersByTime(90);
    expect(isMarked()).toBe(true);
    vi.advanceTimersByTime(10);
    expect(isMarked()).toBe(false);
  });

  it.each(['touchend', 'touchcancel'])('follows only a finger: after %s a scroll marks nothing', (end) => {
    touch('touchstart');
    touch(end);
    vi.advanceTimersByTime(100);
    scrollTo(300);
    expect(isMarked()).toBe(false);
  });
});
