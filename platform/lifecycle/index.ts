/**
 * Resolves when the phone can be used: this page is the only one that holds the app's data, and device id, build values
 * and preferences are read. Shows a notice and never resolves while the app is open in another tab.
 */
export declare function deviceReady(): Promise<void>;
export declare function onPause(listener: () => void): () => void;
export declare function onResume(listener: () => void): () => void;
/** Closes the app one turn later, so that what was just said can still be stored. */
export declare function exitApp(): void;
