/*
 * Renders both kinds of content card against a fake connection and reads the result from the DOM.
 * The cards take `networkInfo` through the provided `NetworkService`, so a test goes offline by
 * setting that signal and running change detection again.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { Content } from '@sdk';
import { NetworkService } from '@src/services/network.service';
import { beforeEach, expect, it } from 'vitest';
import { ViewAllCardComponent } from '../view-all-card/view-all-card.component';
import { TextBookCardComponent } from './text-book-card.component';

/**
 * Shared by all tests here, so `beforeEach` has to put it back online; otherwise a test that ends
 * offline would leak into the next.
 */
const networkInfo = signal({ isNetworkAvailable: true });
const BOOK = {
  identifier: 'b',
  name: 'Science',
  courseName: '',
  subject: ['Physics', 'Biology'],
  gradeLevel: ['1', '2'],
};

beforeEach(() => {
  networkInfo.set({ isNetworkAvailable: true });
  TestBed.configureTestingModule({
    providers: [{ provide: NetworkService, useValue: { networkInfo } }],
  });
});

/**
 * Sets the inputs before the first `detectChanges`, because `content` of the list card is required
 * and throws when read unset.
 */
function draw(component: typeof TextBookCardComponent | typeof ViewAllCardComponent, inputs: object) {
  const fixture = TestBed.createComponent<unknown>(component);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.detectChanges();
  return fixture;
}
/**
 * Title and `bdi` texts in document order; the dot between subject and class isn't among them.
 */
const words = (card: HTMLElement) => [...card.querySelectorAll('.title, bdi')].map((part) => part.textContent);

it.each([
  ['textbook', ['Science', 'Physics, Biology', '1,2']],
  ['search', ['Science', 'Physics, Biology', '1,2']],
  ['explore', ['Science', 'Physics, Biology', '1,2', 'State Board']],
  [undefined, []],
])('shows a content in the layout "%s"', (layoutName, facts) => {
  const { nativeElement } = draw(TextBookCardComponent, { content: { ...BOOK, board: 'State Board' }, layoutName });
  expect(words(nativeElement)).toEqual(facts);
});

// The last column tells whether the card looks offline once the connection is gone. A textbook
// does unless it is on the phone; a hit of a search doesn't.
it.each([
  ['a textbook', TextBookCardComponent, { layoutName: 'textbook', content: BOOK }, true],
  [
    'a textbook on the phone',
    TextBookCardComponent,
    { layoutName: 'textbook', content: { ...BOOK, isAvailableLocally: true } },
    false,
  ],
  ['a hit of a search', TextBookCardComponent, { layoutName: 'search', content: BOOK }, false],
  ['an entry of a list', ViewAllCardComponent, { content: { contentData: BOOK } as unknown as Content }, true],
])('follows the connection: %s', (_, component, inputs, isOffline) => {
  const fixture = draw(component, inputs);
  // Asks for the class and the offline picture together, so either one alone doesn't count.
  const looksOffline = () => !!fixture.nativeElement.querySelector('.offline img[src*="offline"]');
  expect(looksOffline()).toBe(false);
  networkInfo.set({ isNetworkAvailable: false });
  fixture.detectChanges();
  expect(looksOffline()).toBe(isOffline);
});

it("finds the picture of a list's downloaded entry in its folder", () => {
  const content = {
    contentData: { ...BOOK, appIcon: 'b/cover.svg' },
    basePath: 'file:///b/',
    isAvailableLocally: true,
  };
  const picture = draw(ViewAllCardComponent, { content }).nativeElement.querySelector('img');
  expect(picture.getAttribute('src')).toBe('file:///b/b/cover.svg');
});
