export declare function appName(): Promise<string>;
export declare function versionCode(): Promise<string>;
