/*
 * Drives a sample platform over HTTP as the app would and checks status, headers and bodies. Most
 * tests begin with an installation, which registers a new random device and returns helpers that
 * send its headers, and they steer the server through paths under `/_test/`. The platform at the
 * injected address is shared, so tests stay apart through random device ids and, in one case, a
 * version number of their own. The last test starts a server itself, because it needs a folder of
 * app files.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { describe, expect, inject, test } from 'vitest';
import type { Json } from './http';
import { startSamplePlatform } from './server';
import { challengeOf, signToken } from './tokens';

const platform = inject('platformUrl');
/**
 * Sends the body just as it is given and returns the raw response. The `post` that an installation
 * returns differs: it wraps the request in an envelope and unwraps the result. Tests that take
 * that one from `install` hide this one.
 */
const post = (path: string, body: unknown, headers = {}) =>
  fetch(platform + path, { method: 'POST', body: JSON.stringify(body), headers });

/** An installation of the app that has registered itself; with a sample account's name it is signed in as a copy of it. */
async function install(like?: string) {
  // A new id for each call gives each installation its own consumer key, so revoking a token or
  // forcing a fault in one test leaves the others alone.
  const device = crypto.randomUUID();
  const consumer = `tests-${device}`;
  const app = { Authorization: `Bearer ${signToken({ iss: 'dev-key' }, 'dev-only-not-a-secret')}` };
  const registered = await post(
    '/api/api-manager/v1/consumer/dev-consumer/credential/register',
    { request: { key: consumer } },
    app,
  );
  // Registration takes two keys in turn: a token signed with the shared development key asks for
  // the consumer's credential, and the secret that comes back signs the consumer's own token
  // below.
  const { secret } = (await registered.json()).result;
  // Without an account the session is an empty object, so reading a user id or token from it gives
  // undefined rather than an error.
  const session: Json = like ? await (await post('/_test/accounts', { like })).json() : {};
  const headers: Record<string, string> = {
    Authorization: `Bearer ${signToken({ iss: consumer }, secret)}`,
    'X-Device-Id': device,
  };
  // The same headers object is returned to the test and read again by `call` at each request. A
  // test can therefore swap the session token later by assigning to it.
  if (like) headers['X-Authenticated-User-Token'] = session['access_token'];
  // With no request the body stays undefined, which a GET needs because fetch refuses one with a
  // body. An empty object still counts as a request and is sent as `{"request":{}}`. The reply is
  // always parsed as JSON, so replies of another kind need a plain fetch.
  const call = async (method: string, path: string, request?: Json) => {
    const reply = await fetch(platform + path, { method, headers, body: request && JSON.stringify({ request }) });
    return { status: reply.status, body: (await reply.json()) as Json };
  };
  return {
    ...{ device, consumer, headers, session, call },
    // Both shortcuts drop the status and give undefined if the reply has no `result`. Use `call`
    // where a refusal is expected.
    get: async (path: string): Promise<Json> => (await call('GET', path)).body['result'],
    post: async (path: string, request: Json): Promise<Json> => (await call('POST', path, request)).body['result'],
    // This `post` is the one at the top of the module, not the property above, so settings travel
    // without an envelope or headers. The device goes in the body.
    control: (name: string, settings: Json) => post(`/_test/${name}`, { device, ...settings }),
  };
}

/**
 * Keeps the order of the list, so comparing its result with `toEqual` also checks the ranking.
 */
const idsOf = (list: Json[]) => list.map((each) => each['identifier']);

describe('tokens', () => {
  test('a revoked API token is refused until the device registers again', async () => {
    const { call, control, consumer } = await install();
    const read = () => call('GET', '/api/data/v1/system/settings/get/custodianOrgId');
    expect((await read()).body['result']['response']['value']).toBe('sample-channel');
    await control('revoke', { kind: 'consumer', owner: consumer });
    expect(await read()).toEqual({ status: 401, body: { message: 'Unauthorized' } });
    // A request without a token gets 403, while the revoked token above gets 401, so the two cases
    // stay distinct.
    expect((await fetch(`${platform}/api/channel/v1/read/sample-channel`)).status).toBe(403);
  });

  test('an old session is told apart from an old API token, and can be renewed once its user comes back', async () => {
    const { call, control, session, headers } = await install('meera.joshi');
    const read = () => call('GET', `/api/user/v2/read/${session['userId']}`);
    expect((await read()).status).toBe(200);
    // The shift is 2 × 3,600,000 = 7,200,000 milliseconds, two hours. That outlasts the access
    // token but not the refresh token, which is still exchanged below.
    await control('clock', { shift: 2 * 60 * 60 * 1000 });
    const refused = await read();
    // Both refusals have status 401. What separates them is the body: a refused API token brings a
    // top-level `message`, as in the test above, and a refused session has none.
    expect([refused.status, refused.body['message']]).toEqual([401, undefined]);

    const refresh = (refresh_token: string) =>
      fetch(`${platform}/auth/v1/refresh/token`, {
        method: 'POST',
        headers,
        body: new URLSearchParams({ refresh_token }),
      });
    const renewed = await (await refresh(session['refresh_token'])).json();
    // Changes the object that `call` reads, so the same `read` now goes out with the renewed
    // token.
    headers['X-Authenticated-User-Token'] = renewed.result.access_token;
    expect((await read()).status).toBe(200);
    // An access token must not pass for a refresh token, even one from the same session.
    expect((await refresh(session['access_token'])).status).toBe(400);
  });

  test('a sign-in returns to the app only, with a code that is good for one session', async () => {
    const realm = `${platform}/auth/realms/quorvel/protocol/openid-connect`;
    // The redirect is left unfollowed because the code is in its Location header, which `codeFor`
    // reads. An empty challenge stands for a sign-in without one.
    const signIn = (redirect: string, password = 'namaste', challenge = '') =>
      fetch(`${realm}/auth?redirect_uri=${encodeURIComponent(redirect)}&code_challenge=${challenge}`, {
        method: 'POST',
        body: new URLSearchParams({ username: 'arjun.verma', password }),
        redirect: 'manual',
      });
    // The password is right here, so the 400 can come only from the foreign redirect address. The
    // next line turns this round: a good address with a wrong password gives 401.
    expect((await signIn('https://elsewhere.example/oauth2callback')).status).toBe(400);
    expect((await signIn(`${platform}/oauth2callback`, 'wrong')).status).toBe(401);
    const codeFor = async (challenge?: string) => {
      const reply = await signIn(`${platform}/oauth2callback`, undefined, challenge);
      // The platform's address is the base in case the location is relative; an absolute one
      // ignores it.
      return new URL(reply.headers.get('location')!, platform).searchParams.get('code')!;
    };
    const exchange = (code: string, code_verifier = '') =>
      fetch(`${realm}/token`, {
        method: 'POST',
        body: new URLSearchParams({ code, grant_type: 'authorization_code', code_verifier }),
      });
    const code = await codeFor();
    expect(await (await exchange(code)).json()).toMatchObject({
      access_token: expect.any(String),
      refresh_token: expect.any(String),
    });
    // The same code again: the first exchange has used it up.
    expect((await exchange(code)).status).toBe(400);
    // Each exchange that tests the verifier fetches a new code, so the 400 is due to the wrong
    // verifier and not to a code already spent.
    expect((await exchange(await codeFor(challengeOf('right')), 'wrong')).status).toBe(400);
    expect((await exchange(await codeFor(challengeOf('right')), 'right')).status).toBe(200);
  });
});

describe('content', () => {
  // Each row holds a title, a search request and the exact ids expected, in order. An unknown id
  // is left out without an error, as "nothing" shows. In the row on portions, the courses are
  // sorted by name downwards, the first is skipped and the next two are returned.
  test.each([
    [
      'names and codes of terms',
      { filters: { contentType: ['TextBook'], medium: ['urdu'], gradeLevel: ['Class 5'] } },
      ['mahol5', 'nk-mahol5'],
    ],
    ['words', { query: 'knife cuts' }, ['pressure']],
    ['identifiers', { filters: { identifier: ['magnets', 'nothing'] } }, ['magnets']],
    ['the code of a chapter', { filters: { zorvcodes: 'SC6E02' } }, ['science6-2']],
    [
      'order and portion',
      { filters: { contentType: ['Course'] }, sort_by: { name: 'desc' }, offset: 1, limit: 2 },
      ['bird-watch', 'midday-meal'],
    ],
    ['no unlisted quiz', { query: 'quiz of the week' }, []],
  ])('search by %s', async (_, request, found) => {
    const { post } = await install();
    expect(idsOf((await post('/api/content/v1/search', request))['content'])).toEqual(found);
  });

  test('the middleware forwards a library search and corrects a misspelt one', async () => {
    const { call } = await install();
    // The middleware gets the address of the real search together with the body meant for it. The
    // forwarded answer comes back whole inside its own, hence the `result.result` below.
    const envelope = (request: Json) => JSON.stringify({ url: `${platform}/api/content/v1/search`, body: { request } });
    const send = async (path: string, request: Json) =>
      (await fetch(`${platform}/quorvel/api/v1/vesk/${path}`, { method: 'POST', body: envelope(request) })).json();
    const library = await send('request/middleware', {
      mimeType: ['application/epub'],
      grade: ['Class 6'],
      audience: ['learner'],
      facets: ['medium'],
    });
    expect(idsOf(library.result.result.content)).toEqual(['lakadhara']);
    expect(library.result.result.facets).toEqual([{ name: 'medium', values: [{ name: 'hindi', count: 1 }] }]);
    // A value of 0 leaves the correction on. This path nests the forwarded answer one level
    // deeper, under `data`, beside the suggested word.
    const corrected = await send('search/middleware?skipAutoCorrect=0', { query: 'magnits' });
    expect(corrected.result.did_you_mean).toBe('magnets');
    expect(idsOf(corrected.result.data.result.content)).toContain('magnets');
    // `call` wraps the empty request in its envelope, so the body names no address to forward to,
    // and 400 is expected.
    expect((await call('POST', '/quorvel/api/v1/vesk/request/middleware', {})).status).toBe(400);
  });

  test.each([
    ['hi', 'Hindi'],
    ['ur', 'Urdu'],
  ])(
    'the partner answers textbooks first, and those in the language %s before the others',
    async (languageCode, name) => {
      const body = JSON.stringify({ url: `${platform}/api/content/v1/search`, body: { request: { languageCode } } });
      const reply = await fetch(`${platform}/quorvel/api/v1/vesk/request/middleware`, { method: 'POST', body });
      const hits: Json[] = (await reply.json()).result.result.content;
      // Each hit becomes a pair of flags: whether it is a textbook, and whether it is in the
      // wanted language. A hit without a medium counts as not in it.
      const kinds = hits.map((hit) => `${hit['contentType'] === 'TextBook'} ${!!hit['medium']?.includes(name)}`);
      // Keeps a pair only where it differs from the one before, so each unbroken run shrinks to
      // one entry. Hits of "true true", "true true", "true false" leave two entries. Exactly four
      // entries in this order prove that no group is split or mixed with another.
      expect(kinds.filter((kind, at) => kind !== kinds[at - 1])).toEqual([
        'true true',
        'true false',
        'false true',
        'false false',
      ]);
    },
  );

  test('a textbook comes as a whole and as an outline', async () => {
    const { get } = await install();
    const { content: book } = await get('/api/content/v1/read/science6');
    const read = async (url: string) => {
      const entries = unzipSync(new Uint8Array(await (await fetch(url)).arrayBuffer()));
      return { entries, manifest: JSON.parse(strFromU8(entries['manifest.json'])) };
    };
    const whole = await read(book['downloadUrl']);
    const { ver, archive } = whole.manifest;
    // The book itself must be the first item and the only one with visibility "Default"; the items
    // after it are "Parent" and follow the order of `childNodes`.
    expect([ver, archive.count, archive.items[0].identifier, archive.items[0].visibility]).toEqual([
      '1.1',
      archive.items.length,
      'science6',
      'Default',
    ]);
    expect(new Set(archive.items.slice(1).map((item: Json) => item['visibility']))).toEqual(new Set(['Parent']));
    expect(archive.items.slice(1).map((item: Json) => item['identifier'])).toEqual(book['childNodes']);
    // These fields hold names of entries within the archive, not web addresses. Items that lack
    // one of them are filtered out.
    const files = archive.items
      .flatMap((item: Json) => [item['appIcon'], item['artifactUrl'], item['itemSetPreviewUrl']])
      .filter(Boolean);
    // Compares both ways: each file that an item names is in the archive, and the archive holds
    // nothing that no item names, apart from the manifest.
    expect(Object.keys(whole.entries).sort()).toEqual(['manifest.json', ...files].sort());
    const magnets = archive.items.find((item: Json) => item['identifier'] === 'magnets');
    // A lesson's artifact is itself a zip inside the zip, so it is unpacked a second time.
    expect(Object.keys(unzipSync(whole.entries[magnets.artifactUrl]))).toContain('index.vkml');

    // The outline lists as many items as the whole package but carries only covers, the printable
    // PDF and the manifest, without the lessons' own files.
    const outline = await read(book['variants'].spine.vkarUrl);
    expect(outline.manifest.archive.items.length).toBe(archive.items.length);
    expect(Object.keys(outline.entries).filter((name) => !/cover\.svg|print\.pdf|manifest/.test(name))).toEqual([]);
  });

  test('a download that was cut goes on where it stopped', async () => {
    const { get, control } = await install();
    // A version of its own gives this test an address of its own.
    const pkgVersion = Date.now();
    await control('versions', { id: 'counting', pkgVersion });
    const { content } = await get('/api/content/v1/read/counting');
    const url = content['downloadUrl'];
    // The fault is set by path alone, without a device, because the plain fetches below send no
    // device header.
    await post('/_test/faults', { path: new URL(url).pathname, cutAfter: 10_000 });
    // The headers may arrive before the line breaks, so fetch itself can succeed. Reading the body
    // is what makes the failure certain to show.
    await expect(fetch(url).then((reply) => reply.arrayBuffer())).rejects.toThrow();

    // The fault is spent by now, so the same address gives the complete file to compare with.
    const whole = Buffer.from(await (await fetch(url)).arrayBuffer());
    const part = async (range: string, headers = {}) =>
      fetch(url, { headers: { Range: `bytes=${range}`, ...headers } });
    // The last position is inclusive: a file of 25,000 bytes would answer `bytes
    // 10000-24999/25000`.
    const rest = await part('10000-');
    expect([rest.status, rest.headers.get('content-range')]).toEqual([
      206,
      `bytes 10000-${whole.length - 1}/${whole.length}`,
    ]);
    expect(whole.subarray(10_000).equals(Buffer.from(await rest.arrayBuffer()))).toBe(true);
    // A tag that doesn't match means the file may have changed, so the range is ignored and the
    // whole file comes with 200. Joining parts of two versions would corrupt it.
    expect((await part('10000-', { 'If-Range': '"another"' })).status).toBe(200);
    // Positions count from 0, so a start equal to the length lies one past the last byte and can't
    // be met.
    expect((await part(`${whole.length}-`)).status).toBe(416);
  });
});

describe('the textbook that has everything', () => {
  const bytesAt = async (url: string | URL) => new Uint8Array(await (await fetch(url)).arrayBuffer());
  // Walks the tree depth first and returns the ids of its leaves in reading order. A collection
  // without children adds nothing.
  const lessonsIn = (node: Json): string[] =>
    node['mimeType'].endsWith('collection') ? (node['children'] ?? []).flatMap(lessonsIn) : [node['identifier']];

  test('comes first, and a search by ids finds all of its lessons, each with a package', async () => {
    const { post } = await install();
    const [book] = (await post('/api/content/v1/search', {}))['content'];
    expect(book.identifier).toBe('water7');
    const found = (await post('/api/content/v1/search', { filters: { identifier: book.leafNodes } }))['content'];
    // Only the set of ids matters here, so both sides are sorted. The spread copies the book's
    // list, since sorting changes an array in place.
    expect(idsOf(found).sort()).toEqual([...book.leafNodes].sort());
    const packages = found.map((lesson: Json) => bytesAt(lesson['downloadUrl']).then(unzipSync));
    // The name is given as an array because a plain string would be split at its dot and read as a
    // property `json` of `manifest`.
    for (const files of await Promise.all(packages)) expect(files).toHaveProperty(['manifest.json']);
  });

  test.each([
    [1, 'well-depth', 'well-diary'],
    [2, 'well-diary', 'well-depth'],
  ])('in version %i its tree and its outline hold %s and not %s', async (pkgVersion, held, lacking) => {
    const { get, control } = await install();
    await control('versions', { id: 'water7', pkgVersion });
    const { content: book } = await get('/api/course/v1/hierarchy/water7');
    expect(lessonsIn(book)).toContain(held);
    expect(lessonsIn(book)).not.toContain(lacking);
    const { items } = JSON.parse(
      strFromU8(unzipSync(await bytesAt(book.variants.online.vkarUrl))['manifest.json']),
    ).archive;
    const lessons = items.filter((item: Json) => !item['mimeType'].endsWith('collection'));
    // The outline's manifest is flat, yet its lessons must stand in the same order as in the
    // walked tree.
    expect(idsOf(lessons)).toEqual(lessonsIn(book));
    expect(new Set(lessons.map((item: Json) => item['contentDisposition']))).toEqual(new Set(['attachment']));
  });

  test('its film is streamed in three heights, each a minute long', async () => {
    const { get } = await install();
    const { streamingUrl } = (await get('/api/content/v1/read/water-cycle'))['content'];
    const choice = strFromU8(await bytesAt(streamingUrl));
    const seconds: Record<string, number> = {};
    // In the main playlist, the line after each resolution holds the address of that height's own
    // list. The address is resolved against the main one because it may be relative.
    for (const [, height, address] of choice.matchAll(/RESOLUTION=\d+x(\d+)\n(.+)/g)) {
      const list = strFromU8(await bytesAt(new URL(address, streamingUrl)));
      // Adds up the whole seconds of the segments; digits after a decimal point are not counted.
      seconds[height] = [...list.matchAll(/EXTINF:(\d+)/g)].reduce((sum, [, length]) => sum + Number(length), 0);
    }
    expect(seconds).toEqual({ 240: 60, 360: 60, 720: 60 });
  });
});

test('of the textbook whose downloads fail, one lesson is unknown, one has no package, and one breaks off', async () => {
  const { get, post } = await install();
  const { leafNodes } = (await get('/api/content/v1/read/tanks7'))['content'];
  const found = (await post('/api/content/v1/search', { filters: { identifier: leafNodes } }))['content'];
  // The search leaves out an id that it doesn't know, so the gap shows only by comparing with the
  // book's own list. The lesson without a package is found but has no download address.
  expect(leafNodes.filter((id: string) => !idsOf(found).includes(id))).toEqual(['tank-unknown']);
  expect(idsOf(found.filter((lesson: Json) => !lesson['downloadUrl']))).toEqual(['tank-no-package']);
  const broken = found.find((lesson: Json) => lesson['identifier'] === 'tank-breaks').downloadUrl;
  // The download must break both from the start and when resumed at byte 15,000, so this failure
  // isn't used up by one request as a forced one is.
  for (const headers of [{}, { Range: 'bytes=15000-' }] as Record<string, string>[])
    await expect(fetch(broken, { headers }).then((reply) => reply.arrayBuffer())).rejects.toThrow();
});

describe('changes come back from the next read', () => {
  test('the place of a device and its telemetry', async () => {
    const { device, get, post, headers } = await install();
    const userDeclaredLocation = {
      state: 'Neelkot',
      stateId: 'neelkot',
      district: 'Himsagar',
      districtId: 'neelkot-himsagar',
    };
    await post(`/api/v3/device/register/${device}`, { userDeclaredLocation });
    // A later registration that names no place must not erase the declared one.
    await post(`/api/v3/device/register/${device}`, {});
    expect(await get(`/api/v3/device/profile/${device}`)).toMatchObject({ userDeclaredLocation });

    // The packet is compressed, but the request carries no Content-Encoding header, so the server
    // has to accept it without that hint.
    const packet = new Blob([JSON.stringify({ params: { did: device }, events: [{ eid: 'START' }] })])
      .stream()
      .pipeThrough(new CompressionStream('gzip'));
    const body = await new Response(packet).arrayBuffer();
    expect((await fetch(`${platform}/api/data/v1/telemetry`, { method: 'POST', headers, body })).status).toBe(200);
    const received = await (await fetch(`${platform}/_test/telemetry/${device}`)).json();
    expect(received).toMatchObject([{ events: [{ eid: 'START' }] }]);
  });

  test('an event that is sent twice counts once', async () => {
    const { device, headers } = await install();
    // The device id in each `mid` keeps these events distinct from those of other tests and runs
    // on the shared server.
    const [a, b, c] = ['a', 'b', 'c'].map((name) => ({ mid: `${device}-${name}` }));
    for (const events of [
      [a, b, a, {}],
      [b, c, {}],
    ]) {
      await fetch(`${platform}/api/data/v1/telemetry`, {
        method: 'POST',
        headers,
        body: JSON.stringify({ params: { did: device }, events }),
      });
    }
    const packets: { events: object[] }[] = await (await fetch(`${platform}/_test/telemetry/${device}`)).json();
    // The first packet keeps a, b and {}, dropping the second a. The next drops b, which came in
    // the earlier packet, and keeps c and {}. Events without a `mid` can't be compared, so both
    // stay.
    expect(packets.flatMap(({ events }) => events)).toEqual([a, b, {}, c, {}]);
  });

  test('a profile and the terms', async () => {
    const { call, get, post, session } = await install('farida.khan');
    const path = `/api/user/v2/read/${session['userId']}`;
    expect((await get(path))['response']).toMatchObject({ promptTnC: true, userLocations: [] });
    await post('/api/user/v1/tnc/accept', { version: 'v3' });
    // The update also tries to change `rootOrgId`. The read below expects the old value, so that
    // field must be ignored while the location codes take effect.
    await call('PATCH', '/api/user/v1/update', {
      userId: session['userId'],
      locationCodes: ['09', '0901'],
      rootOrgId: 'stolen',
    });
    expect((await get(path))['response']).toMatchObject({
      promptTnC: false,
      rootOrgId: 'sample-channel',
      userLocations: [{ name: 'Vasantpur' }, { name: 'Amrapur' }],
    });
  });

  test('the way through a course to its certificate', async () => {
    const { call, get, post, session, headers } = await install('arjun.verma');
    const enrolment = { courseId: 'storytelling', batchId: 'storytelling-now', userId: session['userId'] };
    const enrolled = async () => (await get(`/api/course/v1/user/enrollment/list/${session['userId']}`))['courses'];
    expect(await enrolled()).toEqual([]);
    await post('/api/course/v1/enrol', enrolment);
    expect((await call('POST', '/api/course/v1/enrol', enrolment)).body['params'].err).toBe(
      'USER_ALREADY_ENROLLED_COURSE',
    );

    const lessons = (await get('/api/content/v1/read/storytelling'))['content']['leafNodes'] as string[];
    const contents = lessons.map((contentId) => ({ ...enrolment, contentId, status: 2, progress: 100 }));
    // Leaves out the first lesson. The 75 below fits a course of four lessons with three done: 3 /
    // 4 = 75%.
    await call('PATCH', '/api/course/v1/content/state/update', { contents: contents.slice(1) });
    expect(await enrolled()).toMatchObject([{ completionPercentage: 75, status: 1, certificates: [] }]);
    const pdfUrl = `${platform}/certificates/${session['userId']}/storytelling-now.pdf`;
    // The certificate's address can be worked out beforehand, so asking for it must fail until the
    // course is complete. The text after the status is shown if the check fails.
    expect((await call('POST', '/api/certreg/v1/certs/download', { pdfUrl })).status, 'not earned yet').toBe(400);
    await call('PATCH', '/api/course/v1/content/state/update', { contents });
    const stranger = await install('meera.joshi');
    expect((await stranger.call('POST', '/api/certreg/v1/certs/download', { pdfUrl })).status).toBe(400);
    // The stranger's own session is sent with another user's id, both at the top and in each entry
    // of `contents`.
    const inHisName = { userId: session['userId'], contents };
    expect((await stranger.call('PATCH', '/api/course/v1/content/state/update', inHisName)).status).toBe(400);
    const [{ status, certificates }] = await enrolled();
    expect(status).toBe(2);
    const { signedUrl } = await post('/api/certreg/v1/certs/download', { pdfUrl: certificates[0].url });
    // The signed address works without any headers. In the pattern, `[^]*` also matches line
    // breaks, so the name and the course may stand anywhere after the PDF's opening mark, in that
    // order.
    expect(await (await fetch(signedUrl)).text()).toMatch(/^%PDF[^]*Arjun Verma[^]*Teaching with Stories/);
    // The plain address is refused even with the owner's headers; the file is reached through the
    // signed one.
    expect((await fetch(certificates[0].url, { headers })).status).toBe(403);
  });
});

test('a forced reply meets only the next request of its device', async () => {
  const [first, second] = [await install(), await install()];
  const path = '/api/channel/v1/read/sample-channel';
  await first.control('faults', { path, status: 502, body: '<h1>Bad gateway</h1>' });
  // The other device asks first, while the fault is still waiting. This shows that its request
  // neither meets the fault nor uses it up.
  expect((await second.call('GET', path)).status).toBe(200);
  // A plain fetch, because the forced body is HTML and `call` would fail to parse it.
  expect((await fetch(platform + path, { headers: first.headers })).status).toBe(502);
  expect((await first.call('GET', path)).status).toBe(200);
});

test('a page of another origin may send the headers that it asks for', async () => {
  const headers = {
    'Access-Control-Request-Method': 'PATCH',
    'Access-Control-Request-Headers': 'authorization, x-device-id',
  };
  const reply = await fetch(`${platform}/api/user/v1/update`, { method: 'OPTIONS', headers });
  expect(reply.headers.get('access-control-allow-headers')).toBe('authorization, x-device-id');
  expect(reply.headers.get('access-control-allow-methods')).toContain('PATCH');
});

test('the app is served beside the platform, and nothing outside its folder', async () => {
  // The folder holds the app's root and, beside it, a file that must stay out of reach. The paths
  // tried below include one that climbs up to it.
  const folder = mkdtempSync(join(tmpdir(), 'app-'));
  const appRoot = join(folder, 'app');
  mkdirSync(appRoot);
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  writeFileSync(join(appRoot, 'index.html'), 'the app');
  writeFileSync(join(appRoot, 'main-ABCD1234.js'), 'let a;'.repeat(1000));
  // Port 0 lets the system choose a free port, so this server can run beside the shared one; its
  // address is then read from `server.url`.
  const server = await startSamplePlatform({ port: 0, appRoot });
  try {
    // No such file exists: a path of the app's own router gets the index page. It must be checked
    // again on each load, while the script with a hash in its name may be cached for 86,400
    // seconds, one day.
    const page = await fetch(`${server.url}/tabs/resources`);
    expect([await page.text(), page.headers.get('cache-control')]).toEqual(['the app', 'no-cache']);
    // Brotli wins over gzip when both are accepted, though gzip is named first. Fetch unpacks the
    // body itself, so the text is the same in all three cases and only the header tells them
    // apart.
    for (const [accepted, encoding] of [
      ['gzip, br', 'br'],
      ['gzip', 'gzip'],
      ['identity', null],
    ]) {
      const script = await fetch(`${server.url}/main-ABCD1234.js`, { headers: { 'Accept-Encoding': accepted! } });
      expect(script.headers.get('content-encoding')).toBe(encoding);
      expect(script.headers.get('cache-control')).toBe('max-age=86400');
      expect(await script.text()).toBe('let a;'.repeat(1000));
    }
    // The slash is written as `%2f` because fetch would resolve a plain `../` before sending it.
    // These paths must get 404 and not the index page.
    for (const path of ['/missing.js', '/..%2fsecret.txt', '/_test/telemetry/x.y'])
      expect((await fetch(server.url + path)).status).toBe(404);
  } finally {
    // Runs even when a check fails. The server stops before its folder is deleted.
    await server.close();
    rmSync(folder, { recursive: true });
  }
});
