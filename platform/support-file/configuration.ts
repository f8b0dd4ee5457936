import { appName, versionCode } from '../app-version';
import { files } from '../files';
import { hasCode } from '../files/opfs';

const NAME = 'quorvel-configuration.txt';
const MB = 1e6;

/**
 * Writes anew what the support has to know of this installation, and answers the file's path without "file://". It holds
 * no names and no tokens. `deviceId` is the id by which the platform knows the device.
 */
export async function shareQuorvelConfigurations(users: number, contents: number, deviceId: string): Promise<string> {
  const facts = {
    App: await appName(),
    Version: await versionCode(),
    Device: deviceId,
    Browser: navigator.userAgent,
    Users: users,
    Contents: contents,
    'Free space': `${Math.round((await files.freeSpace()) / MB)} MB`,
    Time: new Date().toISOString(),
  };
  const lines = Object.entries(facts).map(([name, value]) => `${name}: ${value}\n`);
  const path = files.externalCacheDirectory + NAME;
  await files.write(path, lines.join(''));
  return path.replace('file://', '');
}

/** Removes that file; succeeds when there is none. */
export async function removeFile(): Promise<void> {
  try {
    await files.remove(files.externalCacheDirectory + NAME);
  } catch (error) {
    if (!hasCode(error, 'NOT_FOUND')) throw error;
  }
}
