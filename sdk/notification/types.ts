import type { Observable } from 'rxjs';

export enum NotificationStatus {
  READ = 'read',
  UNREAD = 'unread',
  ALL = 'all',
}

/** A message as it was pushed. It is kept whole, with any further member. */
export interface Notification {
  id: string | number;
  displayTime?: number;
  expiry?: number;
  /** 1 when it has been read, else 0. */
  isRead?: number;
  actionData?: { actionType?: string; deploymentKey?: string; [field: string]: unknown };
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
