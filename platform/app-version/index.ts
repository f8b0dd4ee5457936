import { qvutility } from '../utility';

const PACKAGE = 'org.quorvel.app';

export const appName = (): Promise<string> => Promise.resolve('Quorvel');

export const versionCode = (): Promise<string> => qvutility.getBuildConfigValue(PACKAGE, 'VERSION_CODE');

export const packageName = (): Promise<string> => qvutility.getBuildConfigValue(PACKAGE, 'APPLICATION_ID');
