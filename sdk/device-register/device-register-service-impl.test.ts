/*
 * Runs the registration service with its real handlers against a played platform, device and
 * preference store. One helper performs a single registration and returns the answer or error
 * message, the posted record and the location left in the store. The table then follows a location
 * that is declared, confirmed, forgotten, refused or replaced midway. The played `fetch` notes
 * each request and decides its outcome: a GET reads the profile, a POST registers.
 */
import { firstValueFrom, type Observable, of, throwError } from 'rxjs';
import { expect, test, vi } from 'vitest';
import type { Request, Response } from '../api/types';
import type { SdkConfig } from '../config';
import { DeviceRegisterServiceImpl } from './device-register-service-impl';
import type { DeviceProfile, DeviceRegisterRequest } from './types';

/**
 * Without an offline mark, this is the form expected in the record and, after a success, in the
 * store.
 */
const PLACE = { state: 'A', stateId: '1', district: 'B', districtId: '2' };
const NEWER = { state: 'C', stateId: '3', district: 'D', districtId: '4', declaredOffline: true };
/**
 * What the service adds by itself. The access time is a number here, although the played app info
 * gives it as text.
 */
const BASICS = { dspec: { os: 'x' }, channel: 'tenant', producer: 'prod', first_access: 1500 };

/** Registers against a platform that answers as told; gives the record that was sent and the location that is stored. */
async function register(options: {
  stored?: string;
  request?: DeviceRegisterRequest;
  profile?: DeviceProfile | 'fails';
  isRefused?: boolean;
  /** A public network answers in the platform's place. */
  isElsewhere?: boolean;
  /** Stored by the app while the first request is under way. */
  chosenMeanwhile?: string;
}) {
  // An object rather than a plain text, so that `fetch` can change the location while the service
  // waits for an answer.
  const preferences = { location: options.stored ?? '' };
  const sent: Request[] = [];
  const fetch = (request: Request): Observable<Response> => {
    sent.push(request);
    // The first request is the GET when a stored place has to be confirmed, and otherwise the
    // POST. So this one option covers a choice made while a place is being forgotten and one made
    // while a place is being sent.
    if (options.chosenMeanwhile && sent.length === 1) preferences.location = options.chosenMeanwhile;
    const fails = request.type === 'GET' ? options.profile === 'fails' : options.isRefused;
    const body = options.isElsewhere
      ? '<html>Please sign in</html>'
      : { ts: 'now', result: request.type === 'GET' ? options.profile : {} };
    // The sign-in page comes with code 200 as well, so nothing but the body tells it from an
    // answer of the platform.
    return fails ? throwError(() => new Error('refused')) : of({ responseCode: 200, errorMesg: '', body });
  };
  const service = new DeviceRegisterServiceImpl(
    {
      deviceRegisterConfig: { apiPath: '/api/v3/device' },
      apiConfig: { api_authentication: { producerId: 'prod' } },
    } as SdkConfig,
    { getDeviceID: () => 'did', getDeviceSpec: () => of({ os: 'x' }) } as never,
    {
      getString: () => of(preferences.location),
      putString: (_key: string, value: string) => of((preferences.location = value)),
    } as never,
    () => ({ getActiveChannelId: () => of('tenant') }) as never,
    { getFirstAccessTimestamp: () => of('1500') } as never,
    { fetch } as never,
  );
  // A failure becomes its message, so that refused cases can still look at what was sent and
  // stored.
  const answer = await firstValueFrom(service.registerDevice(options.request)).catch((error: Error) => error.message);
  // The registration isn't necessarily the first request, as a profile reading may come before it.
  const post = sent.find(({ type }) => type === 'POST');
  // The round trip through JSON shows the record as it travels: a field that is undefined, such as
  // the cleared offline mark, drops out.
  return {
    answer,
    path: post?.path,
    record: JSON.parse(JSON.stringify(post?.body)).request,
    stored: preferences.location,
  };
}

// No location is given or stored here, so the record holds the basics and the caller's own field,
// and no location.
test('the platform learns of the device, and answers', async () => {
  const { answer, path, record } = await register({ request: { note: 'n' } });
  expect(answer).toEqual({ ts: 'now', result: {} });
  expect(path).toBe('/api/v3/device/register/did');
  expect(record).toEqual({ note: 'n', ...BASICS });
});

// `sent` is the location in the posted record and `keeps` the one in the store afterwards. Where
// `keeps` is undefined, the store must hold an empty text.
test.each([
  {
    name: 'a location just declared is sent without a look at the stored one',
    request: { userDeclaredLocation: { ...PLACE, declaredOffline: true } },
    stored: '{"state":"Z"}',
    sent: PLACE,
    keeps: PLACE,
  },
  {
    name: 'one declared offline is sent once without asking',
    stored: JSON.stringify({ ...PLACE, declaredOffline: true }),
    profile: 'fails' as const,
    sent: PLACE,
    keeps: PLACE,
  },
  {
    name: 'one that the platform confirms is sent again',
    stored: JSON.stringify(PLACE),
    profile: { userDeclaredLocation: { state: 'A', district: 'B' } },
    sent: PLACE,
    keeps: PLACE,
  },
  {
    name: 'one that the platform has not is forgotten',
    stored: JSON.stringify(PLACE),
    profile: { userDeclaredLocation: { state: 'A' } },
    sent: undefined,
    keeps: undefined,
  },
  {
    name: 'one that can not be confirmed now is kept for later',
    stored: JSON.stringify(PLACE),
    profile: 'fails' as const,
    sent: undefined,
    keeps: PLACE,
  },
  {
    name: 'one that the platform refused stays as it was',
    stored: JSON.stringify({ ...PLACE, declaredOffline: true }),
    isRefused: true,
    sent: PLACE,
    keeps: { ...PLACE, declaredOffline: true },
  },
  {
    name: "one that met a public network's sign-in page stays as it was",
    stored: JSON.stringify({ ...PLACE, declaredOffline: true }),
    isElsewhere: true,
    sent: PLACE,
    keeps: { ...PLACE, declaredOffline: true },
  },
  {
    name: 'one chosen while another is being sent is not overwritten',
    stored: JSON.stringify({ ...PLACE, declaredOffline: true }),
    chosenMeanwhile: JSON.stringify(NEWER),
    sent: PLACE,
    keeps: NEWER,
  },
  {
    name: 'one chosen while another is being forgotten stays',
    stored: JSON.stringify(PLACE),
    profile: {},
    chosenMeanwhile: JSON.stringify(NEWER),
    sent: undefined,
    keeps: NEWER,
  },
])('$name', async ({ sent, keeps, ...options }) => {
  // Some cases fail on purpose; this keeps their messages out of the test output.
  const consoleError = vi.spyOn(console, 'error').mockReturnValue();
  const { record, stored } = await register(options);
  expect(record.userDeclaredLocation).toEqual(sent);
  // Texts are compared, so the order of the keys counts, and a leftover offline mark would show.
  expect(stored).toBe(keeps ? JSON.stringify(keeps) : '');
  consoleError.mockRestore();
});
