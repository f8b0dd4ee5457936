/** What is passed on to another app. Each member may be empty. */
export interface Shared {
  message?: string;
  subject?: string;
  /** Path of a file of the device, with or without "file://". */
  file?: string | string[];
  /** Text like the message, often a whole sentence with an address in it. */
  link?: string;
}

/** The words of the sheet, in the user's language. */
export interface SheetTexts {
  title: string;
  close: string;
  /** Leads to the system's own list of apps. */
  otherApps: string;
  copy: string;
  save: string;
}

/** What the user did on the sheet. */
export type ShareOutcome = 'shared' | 'copied' | 'saved' | 'cancelled';
