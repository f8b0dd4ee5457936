import { appName, fullVersion } from '../app-version';
import { files, ifThere } from '../files';

const NAME = 'quorvel-configuration.txt';
const MB = 1e6;

/**
 * What the support has to know of this installation, without names and tokens. `deviceId` is the id by which the platform
 * knows the device.
 */
export async function describeInstallation(users: number, contents: number, deviceId: string): Promise<string> {
  const facts = {
    App: await appName(),
    Version: await fullVersion(),
    Device: deviceId,
    Browser: navigator.userAgent,
    Users: users,
    Contents: contents,
    'Free space': `${Math.round((await files.freeSpace()) / MB)} MB`,
    Time: new Date().toISOString(),
  };
  const lines = Object.entries(facts).map(([name, value]) => `${name}: ${value}\n`);
  return lines.join('');
}

/** Writes that anew into a file, and answers its path without "file://". */
export async function shareQuorvelConfigurations(users: number, contents: number, deviceId: string): Promise<string> {
  const path = files.externalCacheDirectory + NAME;
  await files.write(path, await describeInstallation(users, contents, deviceId));
  return path.replace('file://', '');
}

/** Removes that file; succeeds when there is none. */
export const removeFile = (): Promise<void> => ifThere(files.remove(files.externalCacheDirectory + NAME));
