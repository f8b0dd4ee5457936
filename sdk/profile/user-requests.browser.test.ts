/*
 * Runs `UserRequests` against two kinds of platform: a live test server, where `signInLike` makes
 * an account for each caller, and scripted answers, where `startScripted` records the calls.
 * `requestsOf` puts the same object under test on top of either, with a cache in memory that is
 * given two hours. Tests about old records therefore move the clock by three. Most checks look at
 * what a caller gets; the scripted ones also look at the path and body that went out.
 */
import { firstValueFrom } from 'rxjs';
import { afterEach, expect, inject, it, test, vi } from 'vitest';
import { createServices, startScripted } from '../api/testing/scripted-platform';
import { NetworkError } from '../api/types';
import type { FileService } from '../file/types';
import { memoryCache } from '../framework/testing/memory-cache';
import { CachedItemRequestSourceFrom } from '../store/types';
import { NoActiveSessionError } from './types';
import { UserRequests } from './user-requests';

const { SERVER } = CachedItemRequestSourceFrom;
const HOUR = 3_600_000;
/**
 * Holds a single shipped file, the districts of `suryagarh`. Any other path rejects, so the search
 * for states at the end has to get its places from the server.
 */
const files = {
  readFileFromAssets: async (path: string) => {
    if (!path.endsWith('/assets/data/location/district-suryagarh.json')) throw new Error('There is no such file');
    return '{"result":{"response":[{"name":"Shipped"}]}}';
  },
} as FileService;

const requestsOf = ({ sdkConfig, api, auth, preferences }: ReturnType<typeof createServices>) =>
  new UserRequests(sdkConfig, api, memoryCache(2 * HOUR, preferences), files, auth, preferences);

/** Somebody with an account of his own that starts as a copy of a sample one. */
async function signInLike(like: string) {
  const host = inject('platformUrl');
  const body = JSON.stringify({ like });
  const account = await (await fetch(`${host}/_test/accounts`, { method: 'POST', body })).json();
  const services = createServices(host);
  // The account's id doubles as `userToken`, which is what `getUserFeed` puts into its path.
  const session = { ...account, userToken: account.userId };
  await firstValueFrom(services.auth.setSession({ provide: async () => session }));
  return { userId: account.userId as string, accessToken: account.access_token as string, users: requestsOf(services) };
}

// A mocked `fetch` or a moved clock that outlived its test would break the ones that talk to the
// live server.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('reads a user from the cache first, from the server on demand, and offline all the same', async () => {
  const { userId, users } = await signInLike('meera.joshi');
  const nameFrom = async (from?: CachedItemRequestSourceFrom) =>
    (await users.getServerProfilesDetails({ userId, requiredFields: ['organisations'], from })).firstName;
  expect(await nameFrom()).toBe('Meera');
  expect(await users.updateServerProfile({ userId, firstName: 'Mira' })).toMatchObject({ response: 'SUCCESS' });
  // An update does not touch the stored copy. The read above has filled the cache with "Meera", so
  // a read without `from` still gives that name after the server has changed it.
  expect(await nameFrom()).toBe('Meera');
  // Goes past the cache and also stores the new name, on which the offline steps below rely.
  expect(await nameFrom(SERVER)).toBe('Mira');

  // `fetch` rejects with a `TypeError` when there is no connection. Even a read that asks for the
  // server then falls back on the stored copy.
  const network = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
  expect(await nameFrom(SERVER)).toBe('Mira');
  // This answer arrives but has no `response`, hence no record. It must count as a failure, or the
  // good copy would give way to nothing.
  network.mockResolvedValue(Response.json({ result: {} }));
  expect(await nameFrom(SERVER)).toBe('Mira');
  network.mockRejectedValue(new TypeError('offline'));
  // No copy exists for this id, so there is nothing to fall back on and the caller gets the error
  // itself.
  const stranger = { userId: 'nobody', requiredFields: [], from: SERVER };
  await expect(users.getServerProfilesDetails(stranger)).rejects.toThrow(NetworkError);
  expect(network).toHaveBeenCalled();
});

it('refreshes an old record for a caller who needs no fields, with the fields that others need', async () => {
  // Each answer carries the next number, so a name tells which request it came from.
  let version = 0;
  const services = startScripted(() => [200, { result: { response: { firstName: `Version ${++version}` } } }]);
  const session = { access_token: 'a', refresh_token: 'r', userToken: 'u' };
  await firstValueFrom(services.auth.setSession({ provide: async () => session }));
  const users = requestsOf(services);
  await users.getServerProfilesDetails({ userId: 'u', requiredFields: ['organisations', 'locations'] });

  // Only `Date` is faked: the timers that `expect.poll` waits with have to keep running. Three
  // hours are more than the two given to the cache.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * HOUR });
  const name = async () => (await users.getServerProfilesDetails({ userId: 'u', requiredFields: [] })).firstName;
  // Polls because the old record may be handed out while the new one is still on its way.
  await expect.poll(name).toBe('Version 2');
  // This caller named no fields; the two come from the list that the first call left in the
  // preferences. `%2C` is the encoded comma between them.
  expect(services.calls.at(-1)!.path).toBe('/api/user/v2/read/u?fields=organisations%2Clocations');
});

it('speaks with the platform about terms, addresses, passwords, tenants and invitations', async () => {
  const { userId, users } = await signInLike('farida.khan');
  expect(await users.acceptTermsAndConditions({ version: 'v3' })).toBe(true);
  // The first read of this user, so it cannot come from a copy made before the terms were
  // accepted.
  expect(await users.getServerProfilesDetails({ userId, requiredFields: [] })).toMatchObject({ promptTnC: false });
  expect(await users.getTenantInfo({ slug: '' })).toMatchObject({ logo: expect.any(String) });

  // The slash and the plus try the encoding of the key: left as it is, the slash would split the
  // key into two parts of the path. The user's id keeps the address apart from those of other
  // runs.
  const email = { type: 'email', key: `a/b+${userId}@example.org` } as const;
  const taken = { type: 'email', key: 'arjun.verma@example.org' } as const;
  expect(await users.isProfileAlreadyInUse(taken)).toMatchObject({ response: { id: 'user-arjun-verma' } });
  // An address that nobody uses comes back as an error and not as an empty result, so a caller has
  // to catch it to learn that the address is free.
  await expect(users.isProfileAlreadyInUse(email)).rejects.toMatchObject({
    response: { body: { params: { err: 'USER_NOT_FOUND' } } },
  });
  expect(await users.generateOTP(email)).toBe(true);
  await expect(users.verifyOTP({ ...email, otp: '000000' })).rejects.toMatchObject({ code: 'HTTP_CLIENT_ERROR' });
  expect(await users.verifyOTP({ ...email, otp: '123456' })).toBe(true);

  const [invitation] = await users.getUserFeed();
  expect(invitation).toMatchObject({ userId, data: { prospectChannels: expect.any(Array) } });
  // Declining an invitation is enough to take it out of the feed, as the next read shows.
  await users.userMigrate({ userId, action: 'reject', feedId: invitation.id });
  expect(await users.getUserFeed()).toEqual([]);
});

it('merges accounts and signs the browser out, whether or not the merge succeeded', async () => {
  const [from, to] = [await signInLike('arjun.verma'), await signInLike('meera.joshi')];
  // Takes the hidden frame out of the page after finding it, so that a later check cannot pass on
  // the frame of an earlier merge.
  const openedPage = () => {
    const frame = document.querySelector('iframe[hidden]');
    frame?.remove();
    return decodeURIComponent(frame?.getAttribute('src') ?? '');
  };
  // A token can run out while the user signs in to the other account.
  const stale = JSON.stringify({ kind: 'access', owner: to.userId });
  // Withdraws the access token of the account that stays; the merge below has to succeed all the
  // same.
  await fetch(`${inject('platformUrl')}/_test/revoke`, { method: 'POST', body: stale });
  const logout = expect.stringMatching(/openid-connect\/logout\?redirect_uri=http.*\/oauth2callback$/);
  await to.users.mergeServerProfiles({ from, to });
  expect(openedPage()).toEqual(logout);
  // An account cannot be merged into itself. The refusal reaches the caller, and the logout page
  // is opened nevertheless.
  await expect(to.users.mergeServerProfiles({ from: to, to })).rejects.toThrow();
  expect(openedPage()).toEqual(logout);
  // A web page with status 200 in place of JSON: it must count as a network failure and not as a
  // merge that worked.
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('<html>Please sign in</html>'));
  await expect(to.users.mergeServerProfiles({ from, to })).rejects.toThrow(NetworkError);
  expect(openedPage()).toEqual(logout);

  // With an `idToken` the logout address takes another form, which names the client and the token.
  // Only that address matters here, so the outcome of the merge is ignored.
  await to.users.mergeServerProfiles({ from: { ...from, idToken: 'id' }, to }).catch(() => undefined);
  expect(openedPage()).toMatch(/logout\?client_id=android&id_token_hint=id&post_logout_redirect_uri=http.*callback$/);
});

it('knows the places before anybody signs in: shipped ones first, then those of the server', async () => {
  const users = requestsOf(createServices(inject('platformUrl')));
  const names = async (type: 'state' | 'district', parentId?: string, from?: CachedItemRequestSourceFrom) =>
    (await users.searchLocation({ from, filters: { type, parentId } })).map(({ name }) => name);
  // The three district reads depend on their order: the shipped file answers while nothing is
  // stored, the read from the server stores its list, and from then on that list goes before the
  // file.
  expect(await names('district', 'suryagarh')).toEqual(['Shipped']);
  expect(await names('district', 'suryagarh', SERVER)).toContain('Hiranpur');
  expect(await names('district', 'suryagarh')).toContain('Hiranpur');
  expect(await names('state')).toContain('Vasantpur');
});

test('the copy of a user is not replaced by a smaller one for callers without needs', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { calls, ...services } = startScripted(() => [200, { result: { response: { id: 'asha' } } }]);
  const session = { access_token: 'a', refresh_token: 'r', userToken: 'asha' };
  await firstValueFrom(services.auth.setSession({ provide: async () => session }));
  const users = requestsOf(services);
  const read = (...requiredFields: string[]) => users.getServerProfilesDetails({ userId: 'asha', requiredFields });
  const full = '/api/user/v2/read/asha?fields=organisations%2Clocations';
  await read('organisations', 'locations');
  vi.setSystemTime(Date.now() + 3 * HOUR);
  await read();
  // The record is past its time, yet the caller without needs has been answered from the copy,
  // with no second request seen so far.
  expect(calls.map(({ path }) => path)).toEqual([full]);
  await read('organisations', 'locations');
  // Whoever causes the refresh, it asks for the full set of fields again; a path without them
  // would mean a smaller record in the place of the full one.
  await vi.waitFor(() => expect(calls.map(({ path }) => path)).toEqual([full, full]));
});

test('a user who is not signed in has no feed', async () => {
  const { calls, ...services } = startScripted(() => [200, {}]);
  await expect(requestsOf(services).getUserFeed()).rejects.toThrow(new NoActiveSessionError('No Active Session Found'));
  // The session is looked up before a request is built, so the platform hears nothing.
  expect(calls).toEqual([]);
});

test('a password is checked by its text alone, and anything but a plain yes is a no', async () => {
  const { calls, ...services } = startScripted(() => [200, { result: { response: 'FAILED' } }]);
  const session = { access_token: 'a', refresh_token: 'r', userToken: 'asha' };
  await firstValueFrom(services.auth.setSession({ provide: async () => session }));
  const otp = { type: 'phone', key: '9800000001', otp: '123456' } as const;
  // The status is 200 and only the text says "FAILED", so the result hangs on the text. `userId`
  // goes in here to show below that it is not sent on.
  expect(await requestsOf(services).verifyOTP({ ...otp, userId: 'asha' })).toBe(false);
  const sent = calls.map(({ path, body }) => [path, JSON.parse(body)]).at(-1);
  expect(sent).toEqual(['/api/otp/v1/verify', { request: otp }]);
});
