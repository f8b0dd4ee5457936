import { qvutility } from '../utility';

const PACKAGE = 'org.quorvel.app';

export const appName = (): Promise<string> => Promise.resolve('Quorvel');

export const versionCode = (): Promise<string> => qvutility.getBuildConfigValue(PACKAGE, 'VERSION_CODE');

/** As the user and the support read it, such as "1.0.0.10". */
export async function fullVersion(): Promise<string> {
  return `${await qvutility.getBuildConfigValue(PACKAGE, 'REAL_VERSION_NAME')}.${await versionCode()}`;
}

export const packageName = (): Promise<string> => qvutility.getBuildConfigValue(PACKAGE, 'APPLICATION_ID');
