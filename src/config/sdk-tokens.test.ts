/*
 * Checks with a mocked SDK that a service's token and its name give the very same object.
 */
import { TestBed } from '@angular/core/testing';
import { QuorvelSdk } from '@sdk';
import { afterEach, expect, it, vi } from 'vitest';
import { NETWORK_INFO_SERVICE, sdkDriverFactory } from './sdk-tokens';

afterEach(() => vi.restoreAllMocks());

it('finds the one instance of a service by its token and by its name', () => {
  const networkInfoService = {};
  vi.spyOn(QuorvelSdk, 'instance', 'get').mockReturnValue({ networkInfoService } as QuorvelSdk);
  TestBed.configureTestingModule({ providers: sdkDriverFactory() });
  expect(TestBed.inject(NETWORK_INFO_SERVICE)).toBe(networkInfoService);
  expect(TestBed.inject('NETWORK_INFO_SERVICE' as never)).toBe(networkInfoService);
  // One provider for each token that sdk-tokens.ts declares; the number has to change with the
  // list there.
  expect(sdkDriverFactory()).toHaveLength(30);
});
