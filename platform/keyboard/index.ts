/** Reports "show" and "hide" of the on-screen keyboard; answers how to stop. */
export declare function onKeyboard(listener: (shown: boolean) => void): () => void;
export declare function hideKeyboard(): void;
