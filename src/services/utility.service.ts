import { Injectable } from '@angular/core';
import { files } from '@platform/files';
import { type DeviceSpec, qvutility } from '@platform/utility';
import { GenericAppConfig } from '@src/app/constants';

const APP_PACKAGE = 'org.quorvel.app';

/** The phone's small services, as screens use them. Each operation but `getAppVersionCode` rejects when the phone can't do it. */
@Injectable({ providedIn: 'root' })
export class UtilityService {
  getBuildConfigValue(property: string): Promise<string> {
    return logged(qvutility.getBuildConfigValue(APP_PACKAGE, property));
  }

  /** 0 when it can't be read. */
  getAppVersionCode(): Promise<number> {
    return this.getBuildConfigValue(GenericAppConfig.VERSION_CODE).then(Number, () => 0);
  }

  /** Empties a folder except for the entry to be skipped. */
  rm(directoryPath: string, directoryToBeSkipped: string): Promise<boolean> {
    return logged(qvutility.rm(directoryPath, directoryToBeSkipped));
  }

  async removeFile(filePath: string): Promise<boolean> {
    await files.remove(filePath);
    return true;
  }

  /** The file's size in bytes. */
  async getMetaData(filePath: string): Promise<number> {
    const metadata = await qvutility.getMetaData([{ path: filePath, identifier: 'vkar' }]);
    return metadata['vkar']!.size;
  }

  openPlayStore(appId: string): Promise<void> {
    return logged(qvutility.openPlayStore(appId));
  }

  /** "true" or "false". */
  checkAppAvailability(packageName: string): Promise<string> {
    return logged(qvutility.checkAppAvailability(packageName));
  }

  getDeviceAPILevel(): Promise<number> {
    return logged(qvutility.getDeviceAPILevel());
  }

  getDownloadDirectoryPath(): Promise<string> {
    return logged(qvutility.getDownloadDirectoryPath());
  }

  /** Answers the path of the copy; an empty destination is for sharing it. */
  exportApk(destination: string): Promise<string> {
    return logged(qvutility.exportApk(destination));
  }

  getApkSize(): Promise<number> {
    return qvutility.getApkSize();
  }

  getDeviceSpec(): Promise<DeviceSpec> {
    return logged(qvutility.getDeviceSpec());
  }

  /** The campaign that brought the user to install the app, if any. */
  getUtmInfo(): Promise<{ val: string } | undefined> {
    return qvutility.getUtmInfo();
  }

  clearUtmInfo(): Promise<void> {
    return qvutility.clearUtmInfo();
  }

  /** The text of a file that is shipped with the app. */
  readFileFromAssets(fileName: string): Promise<string> {
    return qvutility.readFromAssets(fileName);
  }
}

function logged<T>(answer: Promise<T>): Promise<T> {
  answer.catch((error) => console.error(error));
  return answer;
}
