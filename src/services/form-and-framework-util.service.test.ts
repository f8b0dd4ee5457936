/*
 * Tests how forms, content types, upgrades and a signed-in user's categories are read, against
 * fakes of the SDK services. `forms` plays the server's content: a test fills it under
 * `type/subType/action`, and a key it lacks makes `readForm` fail as if offline. Within a test
 * `service()` gives the same instance, so its cache of forms carries over from call to call. The
 * last block looks up framework terms in the same manner and checks which profile is stored.
 */
import { TestBed } from '@angular/core/testing';
import { type FormRequest, type Profile, type ServerProfile, SignInError } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import * as tokens from '@src/config/sdk-tokens';
import { defer } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Events } from './events.service';
import { FormAndFrameworkUtilService } from './form-and-framework-util.service';

const forms: Record<string, object[]> = {};
const readForm = vi.fn(async ({ type, subType, action }: FormRequest) => {
  const fields = forms[`${type}/${subType}/${action}`];
  if (!fields) throw new Error('offline');
  return { form: { data: { fields } } };
});
const readTerms = vi.fn();
const updateProfile = vi.fn(async (profile: Profile) => profile);
const service = () => TestBed.inject(FormAndFrameworkUtilService);

beforeEach(() => {
  // The object is shared by the tests, so an entry left over would answer a read that should fail
  // in the next one.
  for (const name of Object.keys(forms)) delete forms[name];
  readForm.mockClear();
  readTerms.mockReset();
  updateProfile.mockClear();
  vi.spyOn(console, 'error').mockReturnValue();
  TestBed.configureTestingModule({
    providers: [
      { provide: tokens.FORM_SERVICE, useValue: { getForm: (request: FormRequest) => defer(() => readForm(request)) } },
      { provide: tokens.FRAMEWORK_SERVICE, useValue: {} },
      { provide: tokens.SYSTEM_SETTINGS_SERVICE, useValue: {} },
      { provide: tokens.SHARED_PREFERENCES, useValue: new MemoryPreferences() },
      {
        provide: tokens.FRAMEWORK_UTIL_SERVICE,
        useValue: { getFrameworkCategoryTerms: (request: object) => defer(() => readTerms(request)) },
      },
      {
        provide: tokens.PROFILE_SERVICE,
        useValue: { updateProfile: (profile: Profile) => defer(() => updateProfile(profile)) },
      },
    ],
  });
});
afterEach(() => vi.restoreAllMocks());

it('reads a form once, and again only after a failure', async () => {
  // Nothing is there yet, so the read fails: the caller gets an empty list, and the service drops
  // the key so that the next call asks again.
  expect(await service().getCourseFilterConfig()).toEqual([]);
  forms['pageassemble/course/filter_v2'] = [{ code: 'board' }];
  // The second call finds the promise that the first has stored before it settled, so both share
  // one request.
  const askedAtOnce = [service().getCourseFilterConfig(), service().getCourseFilterConfig()];
  expect(await Promise.all(askedAtOnce)).toEqual([[{ code: 'board' }], [{ code: 'board' }]]);
  expect(await service().getCourseFilterConfig()).toEqual([{ code: 'board' }]);
  expect(readForm).toHaveBeenCalledTimes(2);
});

it('has the patterns of codes and links at hand after the start', async () => {
  expect(await service().getDeeplinkRegexFormApi()).toBe('');
  forms['config/supportedUrlRegex/get'] = [
    { code: 'zorvcode', values: 'zorv/(?<code>.*)' },
    { code: 'identifier', values: 'play/(?<content>.*)' },
  ];
  // Not awaited, yet the request goes out before `init` returns, because nothing is awaited on the
  // way to `getForm`. So `mockClear` forgets just this read, and both patterns then come from the
  // cached form.
  void service().init();
  readForm.mockClear();
  expect(await service().getZorvcodeRegexFormApi()).toBe('zorv/(?<code>.*)');
  expect(await service().getDeeplinkRegexFormApi()).toBe('play/(?<content>.*)');
  expect(readForm).not.toHaveBeenCalled();
});

it('knows the content types of a list also without the server, but the server has the last word', async () => {
  // The form can't be read here, so the built-in list for the name is given; a name without one
  // gives undefined.
  expect(await service().getSupportedContentFilterConfig('course')).toEqual(['Course']);
  expect(await service().getSupportedContentFilterConfig('other')).toBeUndefined();
  forms['config/content/filter'] = [{ name: 'course', code: 'contentType', values: ['Course', 'Game'] }];
  expect(await service().getSupportedContentFilterConfig('course')).toEqual(['Course', 'Game']);
  // Once the form has entries, the built-in lists no longer count, so a name it lacks gives
  // undefined.
  expect(await service().getSupportedContentFilterConfig('downloads')).toBeUndefined();
});

it('finds the pages of a sign-in, or says that there are none', async () => {
  forms['config/login/get'] = [{ context: 'login', target: {} }];
  expect(await service().getWebviewSessionProviderConfig('login')).toMatchObject({ target: {} });
  expect(readForm).toHaveBeenCalledWith(expect.objectContaining({ from: 'server' }));
  await expect(service().getWebviewSessionProviderConfig('merge')).rejects.toEqual(
    new SignInError('SESSION_PROVIDER_CONFIG_NOT_FOUND'),
  );
});

// `parseInt` stops at the first dot, so 68.0.1 gives 68. No version, or no entry at all, parses as
// NaN and falls back to 54.
it.each([
  [[{ version: '68.0.1' }], 68],
  [[{}], 54],
  [[], 54],
])('reads the web view version of %j as %i', async (fields, version) => {
  forms['config/webview_version/get'] = fields;
  expect(await service().getWebviewConfig()).toBe(version);
});

it('demands no upgrade that the platform has taken back, whatever the phone remembers', async () => {
  const forced = {
    range: [{ minVersionCode: 1, maxVersionCode: 999, type: 'forced' }],
    upgradeTypes: [{ type: 'forced' }],
  };
  // Only a request with `from: 'server'` gets the empty form. Any other would be handed an upgrade
  // forced on versions 1 to 999, so reading a remembered copy would show up here.
  readForm.mockImplementationOnce(async ({ from }) => ({
    form: { data: { fields: from === 'server' ? [] : [{ language: 'en', ...forced }] } },
  }));
  expect(await service().checkNewAppVersion()).toBeUndefined();
});

describe("a signed-in user's categories", () => {
  const stored = {
    uid: 'user-1',
    profileType: 'teacher',
    source: 'server',
    board: ['old'],
    medium: ['old'],
    grade: ['old'],
    gradeValue: { old: 'Old' },
  };
  const terms: Record<string, object[]> = {
    board: [
      { code: 'b1', name: 'Board 1' },
      { code: 'b2', name: 'Board 2' },
    ],
    medium: [{ code: 'm1', name: 'Hindi', translations: '{"hi": "हिंदी"}' }],
    gradeLevel: [{ code: 'g1', name: 'Class 1' }],
  };
  const update = (framework?: ServerProfile['framework']) =>
    service().updateLoggedInUser({ id: 'user-1', framework }, stored as unknown as Profile);
  beforeEach(() => {
    // Runs after the outer `beforeEach`, whose `mockReset` would otherwise wipe this
    // implementation.
    readTerms.mockImplementation(async ({ currentCategoryCode }) => {
      if (!terms[currentCategoryCode]) throw new Error('no such category');
      return terms[currentCategoryCode];
    });
  });

  it('become codes, whichever language their names are in', async () => {
    const refreshed = vi.fn();
    TestBed.inject(Events).subscribe('refresh:loggedInProfile', refreshed);
    // Two boards go in, but one code is expected, `b1`. `हिंदी` is found through the translations
    // of `Hindi` and gives `m1`. `Class 99` has no term, so the grade is just `g1`.
    const framework = {
      id: ['F'],
      board: ['Board 1', 'Board 2'],
      medium: ['हिंदी'],
      gradeLevel: ['Class 1', 'Class 99'],
    };
    expect(await update(framework)).toEqual({ status: true });
    expect(updateProfile).toHaveBeenCalledExactlyOnceWith({
      uid: 'user-1',
      handle: 'user-1',
      profileType: 'teacher',
      source: 'server',
      syllabus: ['F'],
      board: ['b1'],
      medium: ['m1'],
      grade: ['g1'],
      gradeValue: { g1: 'Class 1' },
      subject: [],
    });
    expect(refreshed).toHaveBeenCalledOnce();
  });

  it('are missing when the framework does not know them', async () => {
    // The lookup works but has no `Class 99`: the grade becomes empty instead of staying `old`,
    // and the status is false.
    const { status, profile } = await update({ id: ['F'], medium: ['Hindi'], gradeLevel: ['Class 99'] });
    expect(status).toBe(false);
    expect(profile).toMatchObject({ grade: [], medium: ['m1'] });
  });

  it('stay as they were when they cannot be looked up', async () => {
    // Unlike an unknown name, a failed lookup says nothing about the categories, so the old ones
    // stay and the status is still true.
    readTerms.mockRejectedValue(new Error('offline'));
    expect(await update({ id: ['F'], board: ['Board 1'], medium: ['Hindi'], gradeLevel: ['Class 1'] })).toEqual({
      status: true,
    });
    expect(updateProfile.mock.lastCall![0]).toMatchObject({
      board: ['old'],
      medium: ['old'],
      grade: ['old'],
      gradeValue: { old: 'Old' },
    });
  });

  it('stay as they were when the platform names no framework', async () => {
    // An empty `id` list counts as no framework, even with a board named beside it.
    for (const framework of [undefined, {}, { id: [], board: ['Board 1'] }]) {
      expect(await update(framework)).toEqual({ status: false });
    }
    expect(updateProfile).not.toHaveBeenCalled();
  });
});
