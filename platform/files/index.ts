import type { Files } from './types';

export * from './types';
export declare const files: Files;
/** The address under which frames, images and videos load a file of the device: "/_app_file_" and its path. */
export declare function fileAddress(path: string): string;
