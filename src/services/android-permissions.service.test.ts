/*
 * Checks the record that `checkPermissions` builds, with one entry for each permission asked
 * about.
 */
import { firstValueFrom } from 'rxjs';
import { expect, it } from 'vitest';
import { AndroidPermission, AndroidPermissionsService } from './android-permissions.service';

it('tells what is granted, and what the phone will not ask for again', async () => {
  const { WRITE_EXTERNAL_STORAGE } = AndroidPermission;
  // Not one of the listed permissions, hence the cast. It comes back as always denied, though
  // nobody was asked for it.
  const unknown = 'android.permission.CALL_PHONE' as AndroidPermission;
  const service = new AndroidPermissionsService();
  expect(await firstValueFrom(service.checkPermissions([WRITE_EXTERNAL_STORAGE, unknown]))).toEqual({
    [WRITE_EXTERNAL_STORAGE]: { hasPermission: true, isPermissionAlwaysDenied: false },
    [unknown]: { hasPermission: false, isPermissionAlwaysDenied: true },
  });
  // No names give an empty record, and the stream still emits.
  expect(await firstValueFrom(service.checkPermissions([]))).toEqual({});
});
