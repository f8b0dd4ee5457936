import { qvutility } from '../utility';

const PACKAGE = 'org.quorvel.app';

/** The values on the phone may be those of a former version, which knew no names. */
const nameOr = (usual: string, key: string) =>
  qvutility.getBuildConfigValue(PACKAGE, key).then(
    (name) => name || usual,
    () => usual,
  );

export const appName = (): Promise<string> => nameOr('Quorvel', 'APP_NAME');

/** The state whose edition of the app this is. */
export const stateName = (): Promise<string> => nameOr('Tevrani', 'STATE_NAME');

export const versionCode = (): Promise<string> => qvutility.getBuildConfigValue(PACKAGE, 'VERSION_CODE');

/** As the user and the support read it, such as "1.0.0.10". */
export async function fullVersion(): Promise<string> {
  return `${await qvutility.getBuildConfigValue(PACKAGE, 'REAL_VERSION_NAME')}.${await versionCode()}`;
}

export const packageName = (): Promise<string> => qvutility.getBuildConfigValue(PACKAGE, 'APPLICATION_ID');
