export interface InstalledPackage {
  deploymentKey: string;
  appVersion: string;
}

export interface CodeUpdates {
  readonly isPresent: boolean;
  /** Nothing while the app runs with the code that it was installed with. */
  getCurrentPackage(): Promise<InstalledPackage | undefined>;
  sync(
    options: { deploymentKey: string },
    onStatus: (status: number) => void,
    onProgress: (received: number, total: number) => void,
  ): Promise<void>;
}

/** A browser brings the app's new code by itself, so there is no such service here. */
export const codeUpdates: CodeUpdates = {
  isPresent: false,
  getCurrentPackage: () => Promise.resolve(undefined),
  sync: () => Promise.reject(new Error('This device has no service for code updates.')),
};
