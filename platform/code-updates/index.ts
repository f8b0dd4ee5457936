export interface InstalledPackage {
  deploymentKey: string;
  appVersion: string;
}

export interface CodeUpdates {
  readonly isPresent: boolean;
  getCurrentPackage(): Promise<InstalledPackage | undefined>;
  sync(
    options: { deploymentKey: string },
    onStatus: (status: number) => void,
    onProgress: (received: number, total: number) => void,
  ): Promise<void>;
}
export declare const codeUpdates: CodeUpdates;
