import { Injectable } from '@angular/core';
import { checkPermission, permissionStatus, requestPermissions } from '@platform/permissions';
import { defer, type Observable } from 'rxjs';

export const AndroidPermission = {
  CAMERA: 'android.permission.CAMERA',
  WRITE_EXTERNAL_STORAGE: 'android.permission.WRITE_EXTERNAL_STORAGE',
  ACCESS_FINE_LOCATION: 'android.permission.ACCESS_FINE_LOCATION',
  RECORD_AUDIO: 'android.permission.RECORD_AUDIO',
} as const;
export type AndroidPermission = (typeof AndroidPermission)[keyof typeof AndroidPermission];

/** Keys of the stored record of what the user was asked for. */
export const PermissionAskedEnum = {
  isCameraAsked: 'isCameraAsked',
  isStorageAsked: 'isStorageAsked',
  isRecordAudioAsked: 'isRecordAudioAsked',
} as const;
export type PermissionAskedEnum = keyof typeof PermissionAskedEnum;

export interface AndroidPermissionsStatus {
  hasPermission: boolean;
  /** Also true for what was never asked for; `PermissionsAskedService` tells the two apart. */
  isPermissionAlwaysDenied?: boolean;
}

/** What the phone lets the app do. Each stream does its work when subscribed, emits once and completes. */
@Injectable({ providedIn: 'root' })
export class AndroidPermissionsService {
  checkPermissions(permissions: AndroidPermission[]): Observable<Record<string, AndroidPermissionsStatus>> {
    return defer(async () => {
      const statuses = permissions.map(async (name) => [name, await this.complete(name, checkPermission(name))]);
      return Object.fromEntries(await Promise.all(statuses));
    });
  }

  /** Asks the user, where the phone still allows asking. */
  requestPermission(permission: AndroidPermission): Observable<AndroidPermissionsStatus> {
    return defer(() => this.complete(permission, requestPermissions([permission])));
  }

  /** `hasPermission` says whether all of them are granted. */
  requestPermissions(permissions: AndroidPermission[]): Observable<AndroidPermissionsStatus> {
    return defer(() => requestPermissions(permissions));
  }

  async getAlwaysDeniedStatus(permission: AndroidPermission): Promise<boolean> {
    const status = await permissionStatus(permission.split('.')[2]!);
    return status === 'not requested' || status === 'denied always';
  }

  private async complete(permission: AndroidPermission, status: Promise<AndroidPermissionsStatus>) {
    return { ...(await status), isPermissionAlwaysDenied: await this.getAlwaysDeniedStatus(permission) };
  }
}
