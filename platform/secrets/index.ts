/** Encrypts a text with a key of this device that can't be exported. */
export declare function encrypt(text: string): Promise<string>;
/** Answers the text that `encrypt` was given; a text that it never made (an older plain value) comes back unchanged. */
export declare function decrypt(text: string): Promise<string>;
