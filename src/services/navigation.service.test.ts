/*
 * Checks how `NavigationService` moves between pages and hands them their state, using the real
 * router and an Ionic outlet that keeps earlier pages alive. Each test starts with the tabs as the
 * first page, opens books on top, and judges the result by the text of the visible page.
 */
import { provideLocationMocks } from '@angular/common/testing';
import { Component, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router, RouteReuseStrategy } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import type { ExploreBooksNavState } from '@src/app/resources/explore-books/nav-state';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { NavigationService } from './navigation.service';

@Component({ selector: 'app-book', template: `{{ state.selectedGrade }}` })
class BookPage {
  /**
   * Read once, when the page is built. A page that is found again therefore shows its own name,
   * not that of the book opened last.
   */
  readonly state = inject(NavigationService).state<ExploreBooksNavState>();
}
@Component({ selector: 'app-tabs', template: 'tabs' })
class TabsPage {}
@Component({ selector: 'app-shell', imports: [IonRouterOutlet], template: '<ion-router-outlet />' })
class App {}

let app: HTMLElement;
let navigation: NavigationService;
/**
 * Pages that were left stay in the DOM, so the hidden ones have to be excluded.
 */
const shown = () => app.querySelector('.ion-page:not(.ion-page-hidden, .ion-page-invisible)')?.textContent;
/**
 * The template prints the list as text: `['first']` is shown as `first`.
 */
const book = (name: string) => navigation.open('explore-book', { selectedGrade: [name] });

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [
      provideRouter([
        { path: 'tabs', component: TabsPage },
        { path: 'explore-book', component: BookPage },
      ]),
      provideLocationMocks(),
      { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    ],
  });
  app = TestBed.createComponent(App).nativeElement;
  // Nothing bootstraps an app here, so the router has to be started by hand.
  TestBed.inject(Router).initialNavigation();
  navigation = TestBed.inject(NavigationService);
  await navigation.open('tabs');
});

it('opens a second book as a page of its own, even in the same millisecond, and finds the first one again', async () => {
  // Stops the clock, so that two pages can't be told apart by the time at which they were opened.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  onTestFinished(() => clock.mockRestore());
  await book('first');
  await book('second');
  await vi.waitFor(() => expect(shown()).toBe('second'));
  await navigation.back();
  await vi.waitFor(() => expect(shown()).toBe('first'));
});

it.each([
  ['two pages back', 2, 'one'],
  ['to the tabs', 3, 'tabs'],
  ['to the tabs, when there are not so many pages', 9, 'tabs'],
])('goes %s', async (_, steps, page) => {
  // Gives tabs, one, two, three: two steps back from the last reach `one`, three reach the tabs,
  // and nine stop there too.
  for (const name of ['one', 'two', 'three']) await book(name);
  await navigation.back(steps);
  await vi.waitFor(() => expect(shown()).toBe(page));
});

it('goes where it is told when there is no page before', async () => {
  // Only the tabs have been opened, so the second argument has to say where to go.
  await navigation.back(1, 'explore-book');
  await vi.waitFor(() => expect(app.querySelector('app-book')).toBeTruthy());
});

it('does not go back beyond the tabs, whatever the user saw before them', async () => {
  await book('first start');
  await navigation.open('tabs');
  await book('a book');
  // Counted plainly, two steps from `a book` would end at `first start`; the tabs in between stop
  // it.
  await navigation.back(2);
  await vi.waitFor(() => expect(shown()).toBe('tabs'));
});

it('leaves out a page that was replaced', async () => {
  await book('one');
  await book('two');
  // `three` takes the place of `two`, so one step back leads to `one`.
  await navigation.open('explore-book', { selectedGrade: ['three'] }, { replace: true });
  await navigation.back();
  await vi.waitFor(() => expect(shown()).toBe('one'));
});

it('keeps its count of pages out of the state, where a book has a depth of its own', async () => {
  let seen: unknown;
  const router = TestBed.inject(Router);
  router.resetConfig([...router.config, { path: 'collection-detail-qrx', component: BookPage }]);
  router.events.subscribe(() => (seen = navigation.state()));
  const state = { content: { identifier: 'unit' }, depth: '1.2' };
  await navigation.open('collection-detail-qrx', state);
  // Pages must get exactly what was passed, while the router's own copy below may hold more.
  expect(seen).toEqual(state);
  expect(router.lastSuccessfulNavigation()?.extras.state).toMatchObject(state);
});

it('hands big things over without writing them into the history', async () => {
  let seen: unknown;
  const { events } = TestBed.inject(Router);
  events.subscribe(() => (seen = navigation.state()));
  await navigation.open(
    'explore-book',
    { selectedGrade: ['small'], selectedMedium: ['big'] },
    { inMemory: ['selectedMedium'] },
  );
  expect(seen).toMatchObject({ selectedGrade: ['small'], selectedMedium: ['big'] });
  // The big value reaches the page through the service, although the router's state doesn't have
  // it.
  expect(TestBed.inject(Router).lastSuccessfulNavigation()?.extras.state).not.toHaveProperty('selectedMedium');
});
