export interface BrowserWindow {
  /** Reports the address of each page that begins to load, as far as the window may tell it. */
  onLoadStart(listener: (url: string) => void): () => void;
  onExit(listener: () => void): () => void;
  navigate(url: string): void;
  close(): void;
}

/** Opens an http(s) address in a window of the app ("_blank"), or any web, mail or telephone address outside it ("_system"). Refuses other addresses. */
export declare function openBrowser(url: string, target: '_blank' | '_system', options?: string): BrowserWindow;

/** Sign-in in a browser tab: both operations answer the query text of the address that ended the flow. */
export interface CustomTabs {
  isAvailable(): Promise<boolean>;
  launch(url: string): Promise<string>;
  launchInBrowser(url: string): Promise<string>;
}
export declare const customTabs: CustomTabs;
