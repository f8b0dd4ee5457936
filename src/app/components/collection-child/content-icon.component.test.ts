/*
 * Follows the address of the icon's image while pictures load and fail. The load and error events
 * are sent by hand, in the order in which a browser would report them.
 */
import { TestBed } from '@angular/core/testing';
import type { Content } from '@sdk';
import { NetworkService } from '@src/services/network.service';
import { expect, test } from 'vitest';
import { ContentIconComponent } from './content-icon.component';

test('keeps the picture that it has until there is another', async () => {
  const networkInfo = () => ({ isNetworkAvailable: true });
  TestBed.configureTestingModule({ providers: [{ provide: NetworkService, useValue: { networkInfo } }] });
  const fixture = TestBed.createComponent(ContentIconComponent);
  const image = () => (fixture.nativeElement as HTMLElement).querySelector('img')!;
  const show = (appIcon: string, basePath = '') => {
    fixture.componentRef.setInput('content', { contentData: { appIcon }, basePath } as Content);
    fixture.detectChanges();
  };
  // Out of the page the browser fetches no picture, so it has nothing to say of them.
  fixture.nativeElement.remove();
  // An absolute address, because the src property of an image reads back resolved and is compared
  // whole below.
  const served = `${location.origin}/logo.svg`;
  show(served);
  image().dispatchEvent(new Event('load'));
  show('sums/cover.svg', '/device/internal/files/content/sums/');
  expect(image().src).toContain('/sums/sums/cover.svg');
  // The cover never loaded, so the served logo is still the last one shown and comes back. When
  // that fails as well, only the app's own picture is left.
  image().dispatchEvent(new Event('error'));
  await expect.poll(() => image().src).toBe(served);
  image().dispatchEvent(new Event('error'));
  await expect.poll(() => image().src).toContain('ic_launcher');
});
