export declare function setStatusBarStyle(style: 'default' | 'black-translucent'): Promise<void>;
export declare function lockOrientation(orientation: 'portrait' | 'landscape'): Promise<void>;
export declare function unlockOrientation(): void;
