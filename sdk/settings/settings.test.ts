/*
 * Tests where a system setting is taken from and how long the key of an update experiment holds.
 * The first part gives the service small objects with just the methods it calls, and records the
 * requests and cache keys. The second runs two services over the same preferences, the later one
 * acting as the app after a restart.
 */
import { firstValueFrom, of, type Observable } from 'rxjs';
import { describe, expect, it } from 'vitest';
import { MemoryPreferences } from '../api/testing/memory-preferences';
import type { ApiService, Request } from '../api/types';
import type { SdkConfig } from '../config';
import type { FileService } from '../file/types';
import type { CachedItemStore } from '../store/types';
import { CodePUshExperimentServiceImpl } from './code-push-experiment-service-impl';
import { SystemSettingsServiceImpl } from './system-settings-service-impl';

describe('a system setting', () => {
  const file = 'file:///android_asset/www/assets/data/system/system-setting-faqURL.json';
  const fromFile = { result: { response: { value: 'file' } } };
  const fromServer = { result: { response: { value: 'server' } } };

  // Each row holds a name, the files by path, the server's reply and the expected outcome. The
  // file `{}` can be read but has no response, which must count as a failure for the server to be
  // asked.
  it.each<[string, Record<string, string>, unknown, unknown]>([
    ['the shipped file', { [file]: JSON.stringify(fromFile) }, fromServer, { value: 'file' }],
    ['the server, without a file', {}, fromServer, { value: 'server' }],
    ['the server, with a file that says nothing', { [file]: '{}' }, fromServer, { value: 'server' }],
    ['nobody', {}, { result: {} }, new Error('There is no system setting "faqURL"')],
  ])('comes from %s', async (_, files, reply, outcome) => {
    const sent: Request[] = [];
    const keys: string[] = [];
    const api = {
      fetch: (request: Request) => {
        sent.push(request);
        return of({ responseCode: 200, errorMesg: '', body: reply });
      },
    } as ApiService;
    const fileService = {
      readFileFromAssets: async (path: string) => {
        if (!(path in files)) throw new Error('There is no such file');
        return files[path];
      },
    } as FileService;
    const store = {
      // Keeps nothing: it tries the file and turns to the server when that fails, so each row
      // shows the service's own two sources.
      getCached: ({ id, itemKey, fromFile, fromServer }) => {
        keys.push(`${itemKey}-${id}`);
        return fromFile!().catch(() => fromServer() as Promise<never>);
      },
    } as CachedItemStore;
    const config = {
      systemSettingsConfig: { systemSettingsApiPath: '/api/data/v1', systemSettingsDirPath: '/data/system' },
    } as SdkConfig;

    const service = new SystemSettingsServiceImpl(config, api, fileService, store);
    // A failure becomes a plain value here, so one comparison serves for settings and errors
    // alike.
    expect(await firstValueFrom(service.getSystemSettings({ id: 'faqURL' })).catch((error) => error)).toEqual(outcome);
    // There are two hyphens because the service's item key ends in one and the store adds another.
    expect(keys).toEqual(['system-settings--faqURL']);
    // In the first row the file answers and no request is sent, so there is nothing to compare.
    for (const request of sent) {
      expect(request).toMatchObject({ path: '/api/data/v1/system/settings/get/faqURL', withApiToken: true });
    }
  });
});

describe('the key of an update experiment', () => {
  it('is held from its first value on, while later ones are stored', async () => {
    const preferences = new MemoryPreferences();
    const service = new CodePUshExperimentServiceImpl(preferences);
    // The empty key is stored but doesn't hold, so 'first' is the one that stays in memory.
    for (const key of ['', 'first', 'second']) await firstValueFrom(service.setExperimentKey(key));
    expect(service.getExperimentKey()).toBe('first');

    const restarted = new CodePUshExperimentServiceImpl(preferences);
    expect(await firstValueFrom(restarted.getExperimentKey() as Observable<string>)).toBe('second');
    // The stream above has filled the field, so the key now comes back as a plain string.
    expect(restarted.getExperimentKey()).toBe('second');
  });
});
