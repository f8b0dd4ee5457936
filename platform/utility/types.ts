export interface DeviceSpec {
  os: string;
  make: string;
  id: string;
  cpu: string;
  mem: number;
  idisk: number;
  edisk: number;
  scrn: number;
  sims: number;
  cap: string[];
}

export interface StorageVolumeInfo {
  isRemovable: boolean;
  /** Bytes. */
  availableSize: number;
  /** Ready to be shown: "58.20 GB". */
  totalSize: string;
  /** Folder for content on this volume; ends in "/". */
  contentStoragePath: string;
}

/** Small services of the phone. Each operation rejects with an `Error` that says what failed. */
export interface Utility {
  /** All build values of the app as one JSON text. */
  getBuildConfigValues(packageName: string): Promise<string>;
  /** Rejects for a key that isn't there. */
  getBuildConfigValue(packageName: string, key: string): Promise<string>;
  getDeviceSpec(): Promise<DeviceSpec>;
  getDeviceAPILevel(): Promise<number>;
  getAvailableInternalMemorySize(): Promise<number>;
  getStorageVolumes(): Promise<StorageVolumeInfo[]>;
  /** Text of a file shipped with the app: "file:///android_asset/www/assets/…" or "www/assets/…". */
  readFromAssets(path: string): Promise<string>;
  /**
   * Removes a folder; with names to spare (joined by ":") the folder and, at any depth, files of these names stay.
   * Answers false when there is no such folder.
   */
  rm(directory: string, spare?: string): Promise<boolean>;
  getMetaData(items: { path: string; identifier: string }[]): Promise<Record<string, { size: number }>>;
  /** Copies the file at `relativePath` from one folder to the same place in another. */
  copyFile(sourceDirectory: string, targetDirectory: string, relativePath: string): Promise<void>;
  createDirectories(parent: string, names: string[]): Promise<Record<string, { path: string }>>;
  writeFile(files: { path: string; fileName: string; data: string }[]): Promise<void>;
  canWrite(directory: string): Promise<void>;
  getFreeUsableSpace(directory: string): Promise<number>;
  copyDirectory(source: string, target: string): Promise<void>;
  /** Renames a folder below `parent` to its name and "_temp". */
  renameDirectory(parent: string, name: string): Promise<void>;
  /**
   * Opens the app's page in the store that the build value APP_STORE_URL names; where that is the app's own site, it starts the
   * newest version. Call it on a tap.
   */
  openPlayStore(appId: string): Promise<void>;
  /** "true" or "false". */
  checkAppAvailability(packageId: string): Promise<string>;
  getDownloadDirectoryPath(): Promise<string>;
  /** Fetches the app's own package into a folder ("": the outbox) and answers its path, without "file://". */
  exportApk(directory: string): Promise<string>;
  /** In bytes; 0 when the server doesn't tell. */
  getApkSize(): Promise<number>;
  getUtmInfo(): Promise<{ val: string } | undefined>;
  clearUtmInfo(): Promise<void>;
}
