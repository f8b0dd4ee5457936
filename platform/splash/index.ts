/** What waits to be done since the app was opened by a link, a file or a campaign. */
export interface SplashScreen {
  /** JSON text of a list of {`type`: "TELEMETRY" | "IMPORT" | "DEEPLINK", `payload`}. */
  getActions(): Promise<string>;
  markImportDone(): Promise<void>;
  hide(): Promise<void>;
  clearPrefs(): Promise<void>;
}
export declare const splashScreen: SplashScreen;
