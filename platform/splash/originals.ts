/** A file that the user has opened with the installed app. */
export interface Original extends FileSystemFileHandle {
  requestPermission(options: { mode: 'readwrite' }): Promise<PermissionState>;
  remove(): Promise<void>;
}

/** By the path of the device's copy. A restart forgets them. */
const originals = new Map<string, Original>();

export const noteOriginal = (copy: string, original: Original): unknown => originals.set(copy, original);
export const forgetOriginal = (copy: string): unknown => originals.delete(copy);

/** The file itself, for one that was opened with the installed app; for all others there is no more than the copy. */
export const originalOf = (copy: string): Original | undefined => originals.get(copy);
