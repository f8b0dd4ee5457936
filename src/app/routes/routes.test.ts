/*
 * Opens the addresses of the route table one by one without a state, as after a reload, and checks
 * where each leads. The addresses are derived from the table itself, so a new route is tested
 * without being added here; only one that leads elsewhere needs an entry in PARENTS. After the
 * route, the test checks that something is visible, that no loader stays, and that title and focus
 * fit the heading.
 */
import type { Routes } from '@angular/router';
import { openScreen } from '@src/testing';
import { expect, test } from 'vitest';
import { routes } from '.';
import { developmentRoutes } from './development.routes';
import type { RoutePath } from './route-states';

/** Where an address leads when it comes without a state. Every other one shows its own screen. */
const PARENTS: Record<string, string[]> = {
  tabs: [
    // For a user who has been through the first start.
    ...['', 'language-setting', 'user-type-selection', 'profile-settings', 'terms-and-conditions'],
    ...['view-more-activity', 'filters', 'page-filter', 'page-filter-options', 'qrcoderesult'],
    ...['collection-detail-qrx', 'collection-details', 'collection-detail-qrx/textbook-toc'],
    ...['content-details', 'content-details/true', 'player', 'enrolled-course-details', 'course-batches'],
    ...['guest-edit', 'profile/guest-edit'],
  ],
  '/tabs/profile': ['profile/personal-details-edit'],
  resources: ['textbook-view-more'],
  'faq-help': ['faq-report-issue'],
  reports: ['reports/reports-list', 'reports/user-report', 'reports/group-report'],
  'user-and-groups': ['group-details', 'group-members', 'add-or-remove-group-user'].flatMap((path) => [
    path,
    `user-and-groups/${path}`,
  ]),
};

/**
 * Opened with a signed-in user; the other addresses are opened as a guest.
 */
const FOR_SIGNED_IN = ['tabs/profile', 'profile', 'profile/personal-details-edit', 'profile/categories-edit'];

/** They stand inside other screens, which have the heading. */
const PARTS = ['download-manager/no-downloads', 'download-manager/downloads-tab', 'qrscanner-alert'];

/**
 * A route with children isn't listed itself, only through them: 'reports' comes from its child
 * with the empty path.
 */
function addressesOf(family: Routes, parent?: string): string[] {
  return family.flatMap(({ path, children }) => {
    // Parameters get the value 'true', so 'content-details/:id' becomes 'content-details/true'.
    // Empty parts are dropped, which avoids stray slashes.
    const address = [parent, path?.replace(/:\w+/, 'true')].filter(Boolean).join('/');
    return children ? addressesOf(children, address) : address;
  });
}

/**
 * The comparison is by object identity. It works because the development routes are spread into
 * the table as they are, while inTime makes copies.
 */
const addresses = addressesOf(routes.filter((route) => !developmentRoutes.includes(route)));

test.for(addresses)('/%s, loaded without its state, shows its screen or its parent', async (address) => {
  const user = FOR_SIGNED_IN.includes(address) ? 'meera.joshi' : 'guest';
  const app = await openScreen(address as RoutePath, { user });
  const parent = Object.keys(PARENTS).find((each) => PARENTS[each].includes(address));
  await app.expectRoute((parent ?? address) as RoutePath);

  const pages = () => document.querySelectorAll<HTMLElement>('ion-router-outlet > .ion-page:not(.ion-page-hidden)');
  // During a change of screens two pages can be visible; the last in the document is taken.
  const front = () => [...pages()].at(-1);
  // The search begins with nothing but its field.
  await expect.poll(() => front()?.innerText.trim() || front()?.querySelector('input')).toBeTruthy();
  await expect.poll(() => document.querySelector('ion-loading:not(.overlay-hidden)')).toBeNull();

  // Who hears the screen is told where she is.
  if (PARTS.includes(address)) return;
  const headings = () => [...document.querySelectorAll('h1')].map((each) => `${each.textContent.trim()} – Quorvel`);
  await expect.poll(() => headings().includes(document.title)).toBe(true);
  // The search has its field focused instead of a heading.
  await expect.poll(() => document.activeElement!.matches('h1, input[type=search]')).toBe(true);
});
