/*
 * Runs both services against a fake server, a fake asset folder and an in-memory cache. The tests
 * steer them through `answer` and `connection` and read `asked` to see which requests went out.
 * Since `beforeEach` builds everything anew, nothing cached in one test is found by the next.
 */
import type { ConnectionType } from '@platform/network';
import { defer, firstValueFrom } from 'rxjs';
import { beforeEach, expect, test } from 'vitest';
import { type ApiService, NetworkError, type Request } from '../api/types';
import type { FileService } from '../file/types';
import { memoryCache } from '../framework/testing/memory-cache';
import { CachedItemRequestSourceFrom } from '../store/types';
import { FaqServiceImpl } from './faq-service-impl';
import { FormServiceImpl } from './form-service-impl';

/** What the server answers; nothing: no connection. */
let answer: unknown;
let asked: Request[];
let connection: ConnectionType;
let forms: FormServiceImpl;
let faqs: FaqServiceImpl;

beforeEach(() => {
  answer = undefined;
  asked = [];
  connection = 'wifi';
  const cachedItems = memoryCache(1_000_000);
  const api = {
    fetch: (request: Request) =>
      defer(async () => {
        // Recorded before the failure is thrown, so requests that fail count as well.
        asked.push(request);
        if (answer === undefined) throw new NetworkError('offline');
        return { body: answer };
      }),
  } as unknown as ApiService;
  const files = {
    readFileFromAssets: async (path: string) => {
      // The English questions are the only shipped file; forms and other languages have to come
      // from the server or the cache.
      if (path.endsWith('/assets/data/faq/faq-en.json')) return '{"faqs":["shipped"]}';
      throw new Error('There is no such file');
    },
  } as FileService;
  const config = { apiPath: '/form', formConfigDirPath: '/data/form' };
  // The connection is passed as a function, so a test can change it after the service was built.
  forms = new FormServiceImpl(config, api, files, cachedItems, () => connection);
  faqs = new FaqServiceImpl({ faqConfigDirPath: '/data/faq' }, api, files, cachedItems);
});

test('a form comes from the server, then from the cache, one for each organisation', async () => {
  const login = { type: 'config', subType: 'login', action: 'get' };
  const read = (more = {}) => firstValueFrom(forms.getForm({ ...login, ...more }));
  // With nothing cached or shipped, the server's error comes out, not the one about the missing
  // file.
  await expect(read()).rejects.toThrow(NetworkError);

  answer = { result: { form: 'for all' } };
  expect(await read()).toEqual({ form: 'for all' });
  expect(asked.at(-1)).toMatchObject({ path: '/form/read', body: { request: login }, withApiToken: true });
  answer = { result: { form: 'for one' } };
  expect(await read({ rootOrgId: 'org' })).toEqual({ form: 'for one' });
  answer = { result: { data: 'alone' } };
  // The answer has no `form` member, so the service wraps it in one.
  expect(await read({ rootOrgId: 'other' })).toEqual({ form: { data: 'alone' } });

  // Neither a failed request nor a login page may replace the kept form, even when the server is
  // asked for explicitly.
  for (const noAnswer of [undefined, '<html>Log in to this network</html>']) {
    answer = noAnswer;
    expect(await read({ from: CachedItemRequestSourceFrom.SERVER })).toEqual({ form: 'for all' });
  }
  // `answer` is still the login page here, so this form can only come from the cache.
  expect(await read({ rootOrgId: 'org' })).toEqual({ form: 'for one' });
});

test('a phone that is offline asks no server, and answers what it has kept', async () => {
  answer = { result: { form: 'kept' } };
  const read = (action: string) => firstValueFrom(forms.getForm({ type: 'app', subType: 'install', action }));
  await read('upgrade');
  connection = 'none';
  expect(await read('upgrade')).toEqual({ form: 'kept' });
  // This action was never read, so there is no kept form to fall back on.
  await expect(read('filter')).rejects.toThrow(NetworkError);
  expect(asked).toHaveLength(1);
});

test('questions and answers are shipped in one language and come from the web folder in the others', async () => {
  const read = (language: string, faqUrl = 'https://help') => firstValueFrom(faqs.getFaqDetails({ language, faqUrl }));
  expect(await read('en')).toEqual({ faqs: ['shipped'] });
  expect(asked).toEqual([]);

  answer = '<html>Log in to this network</html>';
  // With no document kept or shipped for Hindi, the page itself comes through as text.
  expect(await read('hi')).toBe(answer);
  answer = ' {"faqs":["served"]}\n';
  // The page wasn't kept as the document, so the server is asked again; the spaces around the JSON
  // do no harm.
  expect(await read('hi')).toEqual({ faqs: ['served'] });
  expect(asked.at(-1)).toMatchObject({ host: 'https://help', path: '/faq-hi.json', withApiToken: false });
  // The cache goes by language alone, so another address still finds the kept document.
  expect(await read('hi', 'https://elsewhere')).toEqual({ faqs: ['served'] });
  // One request brought the page and one the document; the third read needed none.
  expect(asked).toHaveLength(2);
});
