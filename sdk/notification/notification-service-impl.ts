import { defer, type Observable } from 'rxjs';
import type { DbService, DbStatements } from '../db/types';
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
      this.keepDeploymentKey(notification);
      await this.db.transaction(async (tx) => {
        if (await update(tx, notification)) return;
        await tx.insert({ table: 'notifications', modelJson: toRow(notification) });
      });
      return true;
    });
  }

  updateNotification(notification: Notification): Observable<boolean> {
    return defer(() => update(this.db, notification));
  }

  deleteNotification(id?: string | number): Observable<boolean> {
    return defer(async () => {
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

const byId = (id: string | number) => ({ selection: 'message_id = ?', selectionArgs: [String(id)] });

async function update(db: DbStatements, notification: Notification): Promise<boolean> {
  return (await db.update({ table: 'notifications', ...byId(notification.id), modelJson: toRow(notification) })) > 0;
}

const toRow = (notification: Notification) => ({
  message_id: String(notification.id),
  expiry_time: notification.expiry ?? null,
  display_time: notification.displayTime ?? null,
  received_at: Date.now(),
  notification_json: JSON.stringify(notification),
  is_read: notification.isRead ?? 0,
});
