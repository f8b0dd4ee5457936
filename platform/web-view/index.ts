/** The web view that draws the app; `versionName` begins with its major version. */
export declare function getCurrentWebViewPackageInfo(): Promise<{ versionName: string }>;
export declare function openWebViewStorePage(): Promise<void>;
