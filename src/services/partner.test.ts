/*
 * Checks which requests get the user's token from the interceptor and when it gives up waiting,
 * and how a request is wrapped for the partner to make. Calls pass through Angular's HttpClient
 * and the interceptor and end at HttpTestingController, so nothing reaches the network. One mocked
 * session serves the whole file, and a test that needs another sets it before it sends.
 */
import { HTTP_INTERCEPTORS, HttpClient, provideHttpClient, withInterceptorsFromDi } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { AppConfig } from '@src/config/app-config';
import { AUTH_SERVICE } from '@src/config/sdk-tokens';
import { of, throwError } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { ApiInterceptor } from './api-interceptor';
import { CvutilService } from './cvutil.service';

const getSession = vi.fn();

beforeEach(() => {
  // The mock outlives a test, so its recorded calls must go as well: the check that no session was
  // asked for would otherwise count those of earlier tests.
  getSession.mockReset().mockReturnValue(of({ access_token: 'secret' }));
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(withInterceptorsFromDi()),
      provideHttpClientTesting(),
      { provide: HTTP_INTERCEPTORS, useClass: ApiInterceptor, multi: true },
      { provide: AUTH_SERVICE, useValue: { getSession } },
    ],
  });
});

function headersOf(url: string) {
  const request = TestBed.inject(HttpClient).get(url).subscribe();
  // expectOne() does not wait: the request has to be through the interceptor already, which works
  // because the mocked session answers synchronously.
  const { headers } = TestBed.inject(HttpTestingController).expectOne(url).request;
  request.unsubscribe();
  return [headers.get('Authorization'), headers.get('X-authenticated-user-token')];
}

it("gives the user's token to the partner", () => {
  expect(headersOf(`${AppConfig.apiBaseUrl}/quorvel/api/v1`)).toEqual(['Bearer secret', 'secret']);
});

it('gives up a request that the partner does not answer', () => {
  // Replaced before the request starts, so that its time limit runs on the fake clock. After 20 s
  // the request must still be open; after 20 + 10 = 30 s it must be cancelled, with one error for
  // the caller.
  vi.useFakeTimers();
  const error = vi.fn();
  TestBed.inject(HttpClient).get(`${AppConfig.apiBaseUrl}/quorvel/api/v1`).subscribe({ error });
  const request = TestBed.inject(HttpTestingController).expectOne(() => true);
  vi.advanceTimersByTime(20_000);
  const wasPatient = !request.cancelled;
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  expect([wasPatient, request.cancelled, error.mock.calls.length]).toEqual([true, true, 1]);
});

// The last two begin with the base URL's own text and still name another host: before a dot it is
// a mere subdomain, before an @ mere user information.
it.each([
  './assets/i18n/en.json',
  'https://elsewhere.example/quorvel/api/v1',
  `${AppConfig.apiBaseUrl}.attacker.example/quorvel/api/v1`,
  `${AppConfig.apiBaseUrl}@attacker.example/quorvel/api/v1`,
])('keeps the token from %s, and does not even ask for it', (url) => {
  expect(headersOf(url)).toEqual([null, null]);
  expect(getSession).not.toHaveBeenCalled();
});

it.each([
  ['nobody is signed in', of(undefined)],
  ['the session cannot be read', throwError(() => new Error('broken'))],
])('asks the partner without a token when %s', (_, session) => {
  getSession.mockReturnValue(session);
  expect(headersOf(`${AppConfig.apiBaseUrl}/quorvel/api/v1`)).toEqual([null, null]);
});

it('has the partner make a request in the name of the app', async () => {
  const url = AppConfig.environment + AppConfig.apiConstants.pageAssemble;
  const answer = TestBed.inject(CvutilService).apiMiddleWare({
    url,
    method: 'POST',
    headers: { 'X-Source': 'mobile', Cookie: 'c' },
    body: { request: { name: 'Course', source: 'web' } },
  });
  const outer = TestBed.inject(HttpTestingController).expectOne(
    `${AppConfig.apiBaseUrl}/quorvel/api/v1/vesk/request/middleware`,
  );
  // The inner request travels as the body of the outer one. Both sources, `mobile` and `web`,
  // become `app`, and the caller's Cookie is left out.
  expect(outer.request.body).toEqual({
    url,
    method: 'POST',
    body: { request: { name: 'Course', source: 'app' } },
    headers: {
      'X-Channel-Id': AppConfig.rootOrgId,
      ts: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
      'X-Org-code': AppConfig.rootOrgId,
      'X-App-Id': 'production.production.mobile',
      'Content-Type': 'application/json',
      Accept: 'application/json',
      'X-Source': 'app',
    },
  });
  outer.flush({ result: { result: { response: { sections: [] } } } });
  expect(await answer).toEqual({ sections: [] });
});
