/*
 * Drives the connection toasts from two sides. The first test feeds statuses through a subject to
 * a real service whose toasts only write to a log, so the order of showing and dismissing can be
 * compared. The second opens a real screen and checks that leaving it clears an offline toast.
 */
import { TestBed } from '@angular/core/testing';
import { ToastController } from '@ionic/angular/toast-controller';
import type { ToastOptions } from '@ionic/angular';
import { NetworkStatus } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { NETWORK_INFO_SERVICE } from '@src/config/sdk-tokens';
import { button, openScreen } from '@src/testing';
import { BehaviorSubject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { NetworkAvailabilityToastService } from './network-availability-toast.service';
import { TextService } from './text.service';
import { ToastService } from './toast.service';

it('tells of a change in place of the one before, and of several in quick succession only the last', async () => {
  // A new subscriber gets this value at once, and `init` skips it, so it never reaches the log.
  const networkStatus$ = new BehaviorSubject(NetworkStatus.OFFLINE);
  const log: string[] = [];
  const create = async ({ message }: ToastOptions) => ({
    present: async () => log.push(`show ${message}`),
    dismiss: async () => log.push(`dismiss ${message}`),
  });
  TestBed.configureTestingModule({
    providers: [
      { provide: NETWORK_INFO_SERVICE, useValue: { networkStatus$ } },
      { provide: TextService, useValue: { translateMessage: (key: string) => key } },
      { provide: ToastController, useValue: { create } },
    ],
  });
  TestBed.inject(NetworkAvailabilityToastService).init();

  const { ONLINE, OFFLINE } = NetworkStatus;
  // The repeats are dropped, which leaves ONLINE, OFFLINE, ONLINE, OFFLINE. The first is shown at
  // once; the middle two are outdated when their turn comes.
  for (const status of [OFFLINE, ONLINE, ONLINE, OFFLINE, ONLINE, OFFLINE]) networkStatus$.next(status);

  await vi.waitFor(() =>
    expect(log).toEqual(['show INTERNET_AVAILABLE', 'dismiss INTERNET_AVAILABLE', 'show NO_INTERNET_TITLE']),
  );
});

it('leaves what was said of the missing connection behind with the screen', async () => {
  const app = await openScreen(RouterLinks.SETTINGS);
  app
    .inject(ToastService)
    .showToast('NO_INTERNET_TITLE', { cssClass: 'toastHeader offline', duration: 60_000, position: 'top' });
  await app.expectToast('You are offline');
  await button('Permissions').click();
  // With a duration of a minute, only the navigation can have removed it this soon.
  await expect.poll(() => document.querySelector('ion-toast')).toBeNull();
});
