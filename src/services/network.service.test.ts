import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { NetworkService } from './network.service';
import { ToastService } from './toast.service';

it('follows the network, tells of changes only, and says why something has to wait', () => {
  const showToast = vi.fn();
  TestBed.configureTestingModule({ providers: [{ provide: ToastService, useValue: { showToast } }] });
  const network = TestBed.inject(NetworkService);
  const told: boolean[] = [];
  const subscription = network.networkAvailability$.subscribe((isAvailable) => told.push(isAvailable));
  for (const type of ['offline', 'offline']) window.dispatchEvent(new Event(type));
  expect(network.networkInfo().isNetworkAvailable).toBe(false);
  expect(network.refusesOffline('NEED_INTERNET_TO_CHANGE')).toBe(true);
  for (const type of ['online', 'online']) window.dispatchEvent(new Event(type));
  expect(network.networkInfo().isNetworkAvailable).toBe(true);
  expect(network.refusesOffline('NEED_INTERNET_TO_CHANGE')).toBe(false);
  expect(told).toEqual([false, true]);
  expect(showToast).toHaveBeenCalledExactlyOnceWith('NEED_INTERNET_TO_CHANGE');
  subscription.unsubscribe();
});
