import type { PreferenceFile, WebStorage } from './types';

export * from './types';
export declare function openPreferences(name: string): PreferenceFile;
export declare const webStorage: WebStorage;
