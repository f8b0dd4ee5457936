export interface LocalNotification {
  id: number;
  title: string;
  text: string;
  /** Milliseconds since the epoch. */
  at: number;
  /** Repeats after this many milliseconds. */
  every?: number;
  data?: Record<string, unknown>;
}

export interface LocalNotifications {
  /** {action "click"} when a tap on a notification opened the app. */
  launchDetails(): Promise<{ action: string } | undefined>;
  schedule(notifications: LocalNotification[]): Promise<void>;
  cancelAll(): Promise<void>;
}
export declare const localNotifications: LocalNotifications;
