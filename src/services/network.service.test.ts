/*
 * Checks how the service turns window events into its signal and its stream, and how it picks the
 * text for a failed read. The toast service is replaced in both tests, so no toast is drawn.
 */
import { TestBed } from '@angular/core/testing';
import { NetworkError } from '@sdk';
import { expect, it, vi } from 'vitest';
import { NetworkService } from './network.service';
import { ToastService } from './toast.service';

it('follows the network, tells of changes only, and says why something has to wait', () => {
  const showToast = vi.fn();
  TestBed.configureTestingModule({ providers: [{ provide: ToastService, useValue: { showToast } }] });
  const network = TestBed.inject(NetworkService);
  const told: boolean[] = [];
  const subscription = network.networkAvailability$.subscribe((isAvailable) => told.push(isAvailable));
  // The second event of each pair must not be told again. The service's own subscription, made in
  // its constructor, comes before the test's and has set `networkInfo` by the time the
  // expectations run.
  for (const type of ['offline', 'offline']) window.dispatchEvent(new Event(type));
  expect(network.networkInfo().isNetworkAvailable).toBe(false);
  expect(network.refusesOffline('NEED_INTERNET_TO_CHANGE')).toBe(true);
  for (const type of ['online', 'online']) window.dispatchEvent(new Event(type));
  expect(network.networkInfo().isNetworkAvailable).toBe(true);
  expect(network.refusesOffline('NEED_INTERNET_TO_CHANGE')).toBe(false);
  expect(told).toEqual([false, true]);
  // The call made while online returned false without a toast, so only the offline one counts.
  expect(showToast).toHaveBeenCalledExactlyOnceWith('NEED_INTERNET_TO_CHANGE');
  subscription.unsubscribe();
});

it.each([
  ['a broken line without a connection', new NetworkError(''), false, 'NO_INTERNET'],
  ["a proxy's page in place of an answer", new NetworkError('', 502), true, 'ERROR_FETCHING_DATA'],
  ['a refusal', new Error(), true, 'NO_DATA_FOUND'],
])('explains %s', (_, failure, isNetworkAvailable, text) => {
  TestBed.configureTestingModule({ providers: [{ provide: ToastService, useValue: {} }] });
  const network = TestBed.inject(NetworkService);
  // Set by hand, since the same NetworkError gives the offline text or ERROR_FETCHING_DATA
  // depending on this signal.
  network.networkInfo.set({ isNetworkAvailable });
  expect(network.readFailure(failure, 'NO_INTERNET', 'NO_DATA_FOUND')).toBe(text);
});
