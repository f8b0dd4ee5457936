import type { Observable } from 'rxjs';

export enum NotificationStatus {
  READ = 'read',
  UNREAD = 'unread',
  ALL = 'all',
}

/** What a message says, and what a tap on it does. */
export interface NotificationAction {
  actionType?: string;
  /** Of the content to open. */
  identifier?: string;
  deepLink?: string;
  title?: string;
  /** Plain text; markup where it announces an update of the app. */
  richText?: string;
  /** Label of the button, if there is one. */
  ctaText?: string;
  deploymentKey?: string;
  [field: string]: unknown;
}

/** A message as it was pushed. It is kept whole, with any further member. */
export interface Notification {
  id: string | number;
  /** Seconds. */
  displayTime?: number;
  expiry?: number;
  /** 1 when it has been read, else 0. */
  isRead?: number;
  /** Whether it opened the app. */
  wasTapped?: boolean;
  actionData?: NotificationAction;
  [field: string]: unknown;
}

export interface NotificationFilterCriteria {
  notificationStatus: NotificationStatus;
}

/** Keeps the messages that were pushed to this device. */
export interface SdkNotificationService {
  /** Replaces a message of the same id. */
  addNotification(notification: Notification): Observable<boolean>;
  /** Emits false, and writes nothing, when there is no message of this id. */
  updateNotification(notification: Notification): Observable<boolean>;
  /** Without an id: all messages. */
  deleteNotification(id?: string | number): Observable<boolean>;
  /** Every message, newest first, whatever status is asked for. */
  getAllNotifications(criteria: NotificationFilterCriteria): Observable<Notification[]>;
}
