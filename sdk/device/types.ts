import type { DeviceSpec, StorageVolumeInfo } from '@platform/utility';
import type { Observable } from 'rxjs';
import type { StorageDestination } from '../storage/types';

export type { DeviceSpec, StorageVolumeInfo };

export interface StorageVolume {
  storageDestination: StorageDestination;
  info: StorageVolumeInfo;
}

export interface DeviceInfo {
  /** The id by which the servers know this device: it stays the same across starts. */
  getDeviceID(): string;
  getDeviceSpec(): Observable<DeviceSpec>;
  /** Free bytes of the internal storage. */
  getAvailableInternalMemorySize(): Observable<number>;
  getStorageVolumes(): Observable<StorageVolume[]>;
  /** Emits at every change, nothing before the first one. */
  isKeyboardShown(): Observable<boolean>;
}

export interface AppInfo {
  init(): Promise<void>;
  /** Known once `init` has completed. */
  getVersionName(): string;
  /** Known once `init` has completed. */
  getAppName(): string;
  getBuildConfigValue(packageName: string, key: string): Promise<string>;
  /** Milliseconds as decimal text. */
  getFirstAccessTimestamp(): Observable<string | undefined>;
}

export enum NetworkStatus {
  ONLINE = 'ONLINE',
  OFFLINE = 'OFFLINE',
}

export interface NetworkInfoService {
  /** Emits the present status to each new subscriber and then every report, also one that repeats it. Never completes. */
  readonly networkStatus$: Observable<NetworkStatus>;
}

export interface ZipService {
  /** Unpacks a zip file into the folder `target`. */
  unzip(sourceFile: string, options: { target: string }): Promise<void>;
  /** Packs the content of a folder into the zip file `target`, without the directories and files of the given names. */
  zip(
    sourceDirectory: string,
    options: { target: string; stored?: string[] },
    directoriesToSkip?: string[],
    filesToSkip?: string[],
  ): Promise<void>;
}
