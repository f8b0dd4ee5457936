/** Unpacks a zip file into a folder, which may exist and hold files. Fails, naming the entry, before anything leaves `target`. */
export declare function unzip(sourceFile: string, options: { target: string; onProgress?: (bytes: number, total: number) => void }): Promise<void>;
/** Packs the content of a folder into the zip file `target`; entry names are relative to the folder. `stored` names extensions that gain nothing from compression. */
export declare function zip(
  sourceDirectory: string,
  options: { target: string; stored?: string[] },
  directoriesToSkip?: string[],
  filesToSkip?: string[],
): Promise<void>;
/** Reads one entry of a zip file, without unpacking the others; `undefined` when there is none. */
export declare function readZipEntry(sourceFile: string, name: string): Promise<Uint8Array | undefined>;
