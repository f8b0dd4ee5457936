/*
 * Runs `UpgradeCheckService` with a real router, a fixed upgrade and fake timers, and collects
 * what it publishes. The single test makes four checks in a row that share the route and the
 * `offers` list, so the expected counts build on each other: 1, 2, 3 and still 3.
 */
import { provideLocationMocks } from '@angular/common/testing';
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router } from '@angular/router';
import { Events } from '@src/services/events.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { NetworkService } from '@src/services/network.service';
import { expect, it, onTestFinished, vi } from 'vitest';
import { UpgradeCheckService } from './upgrade-check.service';

@Component({ selector: 'app-any-screen', template: '' })
class AnyScreen {}

it('keeps an upgrade until the first start is over, and offers it some seconds after a later one with a connection', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const upgrade = { type: 'forced' };
  const networkInfo = signal({ isNetworkAvailable: true });
  TestBed.configureTestingModule({
    providers: [
      provideRouter([{ path: '**', component: AnyScreen }]),
      provideLocationMocks(),
      { provide: FormAndFrameworkUtilService, useValue: { checkNewAppVersion: async () => upgrade } },
      { provide: NetworkService, useValue: { networkInfo } },
    ],
  });
  const router = TestBed.inject(Router);
  const offers: unknown[] = [];
  TestBed.inject(Events).subscribe('force_optional_upgrade', (offer) => offers.push(offer));

  await router.navigateByUrl('/user-type-selection');
  void TestBed.inject(UpgradeCheckService).checkForUpgrade();
  // Far beyond the delay of 5000 ms, so only the wait for home still holds the offer back.
  await vi.advanceTimersByTimeAsync(60_000);
  await router.navigateByUrl('/profile-settings');
  expect(offers).toEqual([]);
  await router.navigateByUrl('/tabs/resources');
  // Moves the clock by nothing, but lets the waiting promises go on to the publishing.
  await vi.advanceTimersByTimeAsync(0);
  expect(offers).toEqual([upgrade]);

  void TestBed.inject(UpgradeCheckService).checkForUpgrade();
  // 4000 ms fall short of the delay; the 2000 after them make 6000 and pass it.
  await vi.advanceTimersByTimeAsync(4000);
  expect(offers).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(2000);
  expect(offers).toHaveLength(2);

  void TestBed.inject(UpgradeCheckService).checkForUpgrade();
  // The player is open when the delay ends, so the check waits for home a second time.
  await router.navigateByUrl('/player');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(offers).toHaveLength(2);
  await router.navigateByUrl('/tabs/resources');
  await vi.advanceTimersByTimeAsync(0);
  expect(offers).toHaveLength(3);

  // The network is looked at after the delay. Offline, the check ends there and the offer is
  // dropped, not postponed.
  networkInfo.set({ isNetworkAvailable: false });
  void TestBed.inject(UpgradeCheckService).checkForUpgrade();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(offers).toHaveLength(3);
});
