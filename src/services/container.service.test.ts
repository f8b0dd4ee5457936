/*
 * Runs the tab bar's state through guest, signed-in, scanner and empty sets on one injected
 * service, reading it back after each change.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it } from 'vitest';
import { ContainerService, GUEST_TEACHER_TABS, initTabs, LOGIN_TEACHER_TABS, SCANNER_TAB } from './container.service';

let container: ContainerService;
const roots = () => container.getAllTabs().map(({ root }) => root);
beforeEach(() => (container = TestBed.inject(ContainerService)));

// A list handed out earlier must stay as it was, so `former` still ends with the guest's profile.
// The scanner's index 3 sorts between 2 and 4, hence position 2.
it('shows one tab set at a time, in the order of the bar', () => {
  initTabs(container, GUEST_TEACHER_TABS);
  const former = container.getAllTabs();
  initTabs(container, LOGIN_TEACHER_TABS);
  expect(roots()).toEqual(['resources', 'courses', 'download-manager', 'profile']);
  expect(former.at(-1)?.root).toBe('guest-profile');

  container.addTab(SCANNER_TAB);
  expect(container.getAllTabs()[2]).toBe(SCANNER_TAB);

  initTabs(container);
  expect(roots()).toEqual([]);
});
