/** An id of this installation, stable until the app's data is cleared. Known once `deviceReady` has resolved. */
export declare function deviceUuid(): string;
