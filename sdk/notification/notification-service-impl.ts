/*
 * Stores pushed messages in the `notifications` table: the whole message as JSON, beside columns
 * for lookup, order and the read mark. `toUpdate` builds that row for adding and updating alike,
 * and `byId` selects it, also for deletion. Work starts on subscription and runs again for each
 * one.
 */
import { defer, type Observable } from 'rxjs';
import { put } from '../db/put';
import type { DbService } from '../db/types';
import { CodePushKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { Notification, SdkNotificationService } from './types';

export class NotificationServiceImpl implements SdkNotificationService {
  constructor(
    private readonly db: DbService,
    private readonly preferences: SharedPreferences,
  ) {}

  addNotification(notification: Notification): Observable<boolean> {
    return defer(async () => {
      // Not waited for: a key that cannot be kept is logged, and the message is stored all the
      // same.
      this.keepDeploymentKey(notification);
      return this.db.transaction((tx) => put(tx, toUpdate(notification)));
    });
  }

  /**
   * Rewrites the whole row, so members left out of `notification` are gone and a missing `isRead`
   * becomes 0.
   */
  updateNotification(notification: Notification): Observable<boolean> {
    return defer(async () => (await this.db.update(toUpdate(notification))) > 0);
  }

  deleteNotification(id?: string | number): Observable<boolean> {
    return defer(async () => {
      // Compared with undefined, so that an id of 0 still means one message and not the whole
      // table.
      if (id === undefined) await this.db.execute('DELETE FROM notifications');
      else await this.db.delete({ table: 'notifications', ...byId(id) });
      return true;
    });
  }

  getAllNotifications(): Observable<Notification[]> {
    return defer(async () => {
      const rows = await this.db.read<{ notification_json: string; is_read: number }>({
        table: 'notifications',
        orderBy: 'received_at DESC',
      });
      // The column comes last and wins over an `isRead` within the JSON.
      return rows.map((row) => ({ ...JSON.parse(row.notification_json), isRead: row.is_read }));
    });
  }

  /** The next check for an update of the app looks there. */
  private keepDeploymentKey({ actionData }: Notification): void {
    if (actionData?.actionType !== 'codePush' || !actionData.deploymentKey) return;
    this.preferences.putString(CodePushKeys.DEPLOYMENT_KEY, actionData.deploymentKey).subscribe({
      error: (error) => console.error('The deployment key was not kept', error),
    });
  }
}

/**
 * As text, 7 and '7' name the same message.
 */
const byId = (id: string | number) => ({ selection: 'message_id = ?', selectionArgs: [String(id)] });

/**
 * `received_at` is the time of this write, so an update also moves a message to the top of the
 * list.
 */
const toUpdate = (notification: Notification) => ({
  table: 'notifications',
  ...byId(notification.id),
  modelJson: {
    message_id: String(notification.id),
    expiry_time: notification.expiry ?? null,
    display_time: notification.displayTime ?? null,
    received_at: Date.now(),
    notification_json: JSON.stringify(notification),
    is_read: notification.isRead ?? 0,
  },
});
