/*
 * Renders the download popup into a live page and checks its texts, its header events, cancelling
 * and what happens to the focus. `show` builds the component, puts it into a page, sets its inputs
 * and hands back helpers that tap it, change its inputs or take it away. The expected texts
 * contain translation keys such as HIDE, because no translations are loaded. The input sets differ
 * in which branch of the component they reach: a collection, a single content, or an update of
 * one.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { Events } from '@src/services/events.service';
import type { InputsOf } from '@src/services/popover.service';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { QvDownloadPopupComponent } from './qv-download-popup.component';

/**
 * The string spreads into eight identifiers, so one finished content makes 100 * 1 / 8 = 12.5
 * percent. The sheet shows that rounded to 13%, while the bar's position keeps 12.5%.
 */
const BOOK = { collectionName: 'Water', queuedIdentifiers: [...'abcdefgh'], currentCount: 1 };
const LESSON = { contentName: 'Rain', downloadProgress: 42, contentSize: 1536 };
/**
 * Both flags together with a content name make `popupUpdate` true, which keeps the popup visible
 * whatever `showDownload` says.
 */
const UPDATE = { ...LESSON, isUpdateAvail: true, contentAvailableLocally: true };

function show(inputs: InputsOf<QvDownloadPopupComponent>, page = document.body) {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const fixture = TestBed.createComponent(QvDownloadPopupComponent);
  const element: HTMLElement = fixture.nativeElement;
  page.append(element);
  const find = (selector: string) => element.querySelector<HTMLElement>(selector)!;
  // All values are set before the one change detection, so `ngOnChanges` sees them together.
  const set = (values: object) => {
    for (const [name, value] of Object.entries(values)) fixture.componentRef.setInput(name, value);
    fixture.detectChanges();
  };
  set({ showDownload: true, ...inputs });
  return {
    popup: fixture.componentInstance,
    /** In the order in which a page removes it. */
    close() {
      // The element leaves the page first, so the focus is already lost when the destroy callback
      // has to bring it back.
      element.remove();
      fixture.destroy();
    },
    find,
    set,
    text: () => element.innerText.replace(/\s+/g, ' ').trim(),
    tap(selector: string) {
      find(selector).click();
      fixture.detectChanges();
    },
  };
}

// The rows without counts, progress or size check the fallbacks: an empty queue gives 0% rather
// than a division by zero.
it.each([
  [BOOK, 'DOWNLOADING_2 HIDE 13% Water 1 / 8', 'DOWNLOADING_2 1 / 8 SHOW', '12.5%'],
  [{ collectionName: 'Water' }, 'DOWNLOADING_2 HIDE 0% Water 0 / 0', 'DOWNLOADING_2 0 / 0 SHOW', '0%'],
  [LESSON, 'DOWNLOADING_2 HIDE 42% Rain 1.50 KB CANCEL', 'DOWNLOADING_2 1.50 KB SHOW', '42%'],
  [{ contentName: 'Rain' }, 'DOWNLOADING_2 HIDE 0% Rain 0 KB CANCEL', 'DOWNLOADING_2 0 KB SHOW', '0%'],
  [UPDATE, 'UPDATING HIDE 42% Rain 1.50 KB CANCEL', 'UPDATING 1.50 KB SHOW', '42%'],
])('shows a download as a sheet and as a bar (%#)', (inputs, sheet, bar, done) => {
  const { text, tap, find } = show(inputs);
  expect(text()).toBe(sheet);
  tap('.qv-modal-close');
  expect([text(), find('.progress-highlight').style.insetInlineStart]).toEqual([bar, done]);
});

it('lets the header come forward for the bar, and step back for the sheet', () => {
  const { tap } = show(BOOK);
  const publish = vi.spyOn(TestBed.inject(Events), 'publish');
  tap('.backdrop');
  tap('.qv-modal-close');
  expect(publish.mock.calls.flat()).toEqual(['header:setzIndexToNormal', 'header:decreasezIndex']);
});

it.each([
  ['a download goes at once, also when its progress goes on', LESSON, ''],
  ['an update stays until its screen removes it', UPDATE, 'UPDATING HIDE 43% Rain 1.50 KB CANCEL'],
])('cancelled, %s', (_, inputs, left) => {
  // A cancel clears only the popup's own `isDownloading`. `showDownload` stays true and unchanged,
  // so new progress does not set it again; the update remains because `popupUpdate` does not
  // depend on it.
  const { popup, tap, set, text } = show(inputs);
  const cancelled = vi.fn();
  popup.cancelDownloadEmit.subscribe(cancelled);
  tap('.qv-popover-action-btn');
  set({ downloadProgress: 43 });
  expect(cancelled).toHaveBeenCalledOnce();
  expect(text()).toBe(left);
});

describe.each(['sheet', 'bar'])('as a sheet it keeps the focus and all else out of reach. From the %s', (shape) => {
  it.each([
    ['to where it was', undefined],
    ['near it, if that goes when the download begins', 'before'],
    ['near it, if that goes meanwhile', 'meanwhile'],
  ])('the focus comes back %s', (_, gone) => {
    const page = document.body.appendChild(document.createElement('main'));
    onTestFinished(() => page.remove());
    page.className = 'ion-page';
    page.innerHTML = '<div><button>Download</button><button>Share</button></div>';
    const content = page.querySelector('div')!;
    const [opener, neighbour] = content.querySelectorAll('button');
    const focused = () => document.activeElement!.textContent.trim();

    opener.focus();
    if (gone === 'before') opener.remove();
    const { tap, close } = show(BOOK, page);
    expect([focused(), content.inert]).toEqual(['HIDE', true]);
    if (shape === 'bar') {
      tap('.qv-modal-close');
      expect([focused(), content.inert]).toEqual(['SHOW', false]);
    }
    // When the opener went before the popup came, this second removal does nothing.
    if (gone) opener.remove();
    close();
    expect(document.activeElement).toBe(gone ? neighbour : opener);
  });
});

// Progress for a content that is available locally clears `isDownloading`, and without
// `isUpdateAvail` nothing else keeps the popup visible.
it('shows no download of what is on the phone already', () => {
  expect(show({ ...LESSON, contentAvailableLocally: true }).text()).toBe('');
});
