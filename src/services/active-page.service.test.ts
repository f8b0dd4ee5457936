/*
 * Checks which page name an address yields, including addresses that fit nothing.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { ActivePageService } from './active-page.service';

// A query keeps a tab from matching, hence `home`. Where two paths fit, the one listed earlier in
// `SCREENS` wins.
it.each([
  ['/tabs/resources', 'library'],
  ['/tabs/download-manager', 'downloads'],
  ['/tabs/resources?x=1', 'home'],
  ['/collection-detail-qrx/textbook-toc', 'collection-detail'],
  ['/qrcoderesult;n=2', 'zorv-code-scan-result'],
  ['/enrolled-course-details/course-batches', 'course-detail'],
  ['/search', 'home'],
  ['', 'home'],
])('names the page at "%s" %s', (url, pageId) => {
  expect(TestBed.inject(ActivePageService).computePageId(url)).toBe(pageId);
});
