/*
 * Checks which errors given to Angular's error handler are reported to the platform and which are
 * only written to the console. A fake SDK behind the static `instance` getter records the reports,
 * and a plain object with a `url` takes the router's place.
 */
import { ErrorHandler } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { QuorvelSdk } from '@sdk';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CrashAnalyticsErrorLogger } from './crash-analytics-error-logger';

/**
 * The subject never emits or completes, so the handler has to return without waiting for the
 * report.
 */
const report = vi.fn(() => new Subject<boolean>());
const isInitialised = vi.fn();
const log = vi.fn();
/**
 * An omitted `stack` overwrites the one that the engine has made, which gives an error without a
 * stack.
 */
const failure = (name: string, stack?: string) => Object.assign(new Error('broken'), { name, stack });
const handle = (error: unknown) => TestBed.inject(ErrorHandler).handleError(error);

beforeEach(() => {
  report.mockClear();
  isInitialised.mockReturnValue(true);
  vi.spyOn(console, 'error').mockImplementation(log.mockClear());
  vi.spyOn(QuorvelSdk, 'instance', 'get').mockReturnValue({
    // Read at each access, so a test can still change the answer after this setup.
    get isInitialised() {
      return isInitialised();
    },
    telemetryService: { error: report },
  } as unknown as QuorvelSdk);
  TestBed.configureTestingModule({
    providers: [
      { provide: ErrorHandler, useClass: CrashAnalyticsErrorLogger },
      { provide: Router, useValue: { url: '/tabs/courses' } },
    ],
  });
});
afterEach(() => vi.restoreAllMocks());

it('reports an error with the start of its stack and its page', () => {
  // The empty name falls back to 'Error', and of the 1000 characters the first 250 are sent.
  handle(failure('', 'x'.repeat(1000)));
  const request = { errorCode: 'Error', errorType: 'Error', stacktrace: 'x'.repeat(250), pageId: 'courses' };
  expect(report).toHaveBeenCalledExactlyOnceWith(request);
  expect(log).toHaveBeenCalledOnce();
});

it('reports an error also when there is no router', () => {
  // The factory runs only when the page is looked up, where the failure is caught and gives an
  // empty `pageId`.
  TestBed.overrideProvider(Router, {
    useFactory: () => {
      throw new Error('no router');
    },
  });
  handle(failure('TypeError', 'stack'));
  expect(report).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ errorCode: 'TypeError', pageId: '' }));
});

it.each([
  ['a text', 'broken', true],
  ['an error without a stack', failure('Error'), true],
  ['an error before the SDK has started', failure('Error', 'stack'), false],
])('only writes %s to the console', (_, error, isStarted) => {
  isInitialised.mockReturnValue(isStarted);
  handle(error);
  expect(report).not.toHaveBeenCalled();
  expect(log).toHaveBeenCalledOnce();
});
