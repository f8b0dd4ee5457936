import { ContentType, PageId, RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, type Situation } from '@src/testing';
import { expect } from 'vitest';
import type { SearchNavState } from './nav-state';

/** The partner forwards its searches to this path too. */
export const SEARCH = '/api/content/v1/search';
export const FROM_LIBRARY = { contentType: ContentType.FOR_LIBRARY_TAB, source: PageId.LIBRARY };

export const input = () => control('searchbox');
export const hits = () => [...document.querySelectorAll('app-search .hit .title')].map((title) => title.textContent);

/** Waits for the focus: it would take a later tap's. */
export async function openSearch(situation: Situation<SearchNavState> = {}) {
  const app = await openScreen(RouterLinks.SEARCH, { state: FROM_LIBRARY, ...situation });
  await expect.element(input()).toHaveFocus();
  return app;
}

/** Doesn't wait for the answer. */
export async function submit(words: string): Promise<void> {
  await input().fill(words);
  await button('Search').click();
}

export async function find(words: string): Promise<void> {
  await submit(words);
  await see(/^Results for/);
}
