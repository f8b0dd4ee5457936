export type PermissionStatus = 'not requested' | 'denied always' | 'denied once' | 'granted';

/** Takes full names such as "android.permission.CAMERA". */
export declare function checkPermission(name: string): Promise<{ hasPermission: boolean }>;
export declare function requestPermissions(names: string[]): Promise<{ hasPermission: boolean }>;
/** Takes short names such as "CAMERA". */
export declare function permissionStatus(shortName: string): Promise<PermissionStatus>;
