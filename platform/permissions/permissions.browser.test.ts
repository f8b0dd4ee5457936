/*
 * Plays a browser whose permission state and camera answer are mocked, and checks how these two,
 * together with the kept note of an earlier request, become a status. The mocks are undone after
 * each test, but the note is not: the first test expects "not requested", so no request for the
 * camera may come before it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { checkPermission, permissionStatus, requestPermissions } from './index';

const CAMERA = 'android.permission.CAMERA';
const STORAGE = 'android.permission.WRITE_EXTERNAL_STORAGE';
const browserSays = (state: string) =>
  vi.spyOn(navigator.permissions, 'query').mockResolvedValue({ state } as PermissionStatus);
const user = (answer: 'allows' | 'refuses') => {
  const media = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  if (answer === 'allows') return media.mockResolvedValue(new MediaStream());
  return media.mockRejectedValue(new DOMException('Permission denied', 'NotAllowedError'));
};

afterEach(() => vi.restoreAllMocks());

test('a permission that was waved away may be asked for again', async () => {
  browserSays('prompt');
  user('refuses');
  expect(await permissionStatus('CAMERA')).toBe('not requested');
  // Storage is granted without the browser, but one refusal makes the whole answer false.
  expect(await requestPermissions([STORAGE, CAMERA])).toEqual({ hasPermission: false });
  // The browser still says "prompt"; only the note that `request` made before asking tells the
  // difference.
  expect(await permissionStatus('CAMERA')).toBe('denied once');
  user('allows');
  expect(await requestPermissions([CAMERA, STORAGE])).toEqual({ hasPermission: true });
});

test('a camera that is in use is granted all the same', async () => {
  browserSays('prompt');
  // The state changes while the camera is being opened, so the second query, after the failure,
  // finds it granted.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(() => {
    browserSays('granted');
    return Promise.reject(new DOMException('Could not start video source', 'NotReadableError'));
  });
  expect(await requestPermissions([CAMERA])).toEqual({ hasPermission: true });
});

// In none of these cases is the user asked: the status is settled beforehand. For storage and for
// an unknown name, what the browser says doesn't count.
test.each([
  [CAMERA, 'granted', true, 'granted'],
  [CAMERA, 'denied', false, 'denied always'],
  [STORAGE, 'denied', true, 'granted'],
  ['android.permission.SEND_SMS', 'granted', false, 'denied always'],
])('%s, which the browser calls %s', async (name, state, hasPermission, status) => {
  browserSays(state);
  const media = user('allows');
  expect(await checkPermission(name)).toEqual({ hasPermission });
  expect(await requestPermissions([name])).toEqual({ hasPermission });
  expect(await permissionStatus(name.split('.')[2]!)).toBe(status);
  expect(media).not.toHaveBeenCalled();
});
