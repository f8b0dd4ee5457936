import { beforeEach, expect, test } from 'vitest';
import { queueLaunchAction, splashScreen, takeLaunchLink } from './index';

const waiting = async () => JSON.parse(await splashScreen.getActions());
const link = (url: string) => ({ type: 'DEEPLINK' as const, payload: { url } });

beforeEach(() => splashScreen.clearPrefs());

test('actions wait in their order until what was handed out is done', async () => {
  queueLaunchAction(link('https://example.org/a'));
  queueLaunchAction({ type: 'IMPORT', payload: { filePath: '/device/internal/b.vkar' } });
  expect(await waiting()).toEqual([
    link('https://example.org/a'),
    { type: 'IMPORT', payload: { filePath: '/device/internal/b.vkar' } },
  ]);
  expect(await waiting()).toHaveLength(2);
  queueLaunchAction(link('https://example.org/c'));
  await splashScreen.markImportDone();
  expect(await waiting()).toEqual([link('https://example.org/c')]);
});

test.each([
  ['/play/content/do_1?channel=x', true],
  ['/tabs/courses', false],
  ['/?utm_source=x', false],
])('the first address %s is a link into the app: %s', async (path, isLink) => {
  const before = location.href;
  history.replaceState(null, '', path);
  const address = location.href;
  takeLaunchLink((screen) => screen.startsWith('/tabs/'));
  const { pathname } = location;
  history.replaceState(null, '', before);
  expect(await waiting()).toEqual(isLink ? [link(address)] : []);
  expect(pathname).toBe(isLink ? '/' : path.split('?')[0]);
});
