import { inject, Injectable } from '@angular/core';
import { type PushMessage, pushMessaging } from '@platform/push';
import { type NotificationAction, NotificationStatus, QuorvelSdk } from '@sdk';
import { parseRecord } from '@sdk/util/parse-record';
import { InteractType, PreferenceKey } from '@src/app/constants';
import { NOTIFICATION_SERVICE, SDK_CONFIG, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { ActivePageService } from '@src/services/active-page.service';
import { Events } from '@src/services/events.service';
import { NotificationService } from '@src/services/notification.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { firstValueFrom } from 'rxjs';

/** Receives the messages that are pushed to this device. */
@Injectable({ providedIn: 'root' })
export class PushMessagesService {
  private readonly sdkConfig = inject(SDK_CONFIG);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly notifications = inject(NOTIFICATION_SERVICE);
  private readonly actions = inject(NotificationService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly activePage = inject(ActivePageService);
  private readonly events = inject(Events);

  /** Hands the device's token to the platform at each start, and each new one that the push service gives later. */
  async fcmTokenWatcher(): Promise<void> {
    const stored = await firstValueFrom(this.preferences.getString(PreferenceKey.FCM_TOKEN));
    if (stored) {
      pushMessaging.onTokenRefresh((token) => this.storeFCMToken(token));
      // Not told as a new one, or the device would register again at every start.
      this.sdkConfig.deviceRegisterConfig.fcmToken = stored;
      return;
    }
    this.storeFCMToken(await pushMessaging.getToken());
  }

  receiveNotification(): void {
    pushMessaging.onMessage((message) => {
      this.reportOpened(InteractType.FCM, { notification_id: message.id });
      this.store(message).catch((error) => console.error('A push message was dropped', error));
    });
  }

  /** The app was opened by a tap on its own reminder. */
  async reportLaunchByReminder(): Promise<void> {
    const { localNotifications } = await import('@platform/notifications');
    const launch = await localNotifications.launchDetails();
    if (launch?.action === 'click') this.reportOpened(InteractType.LOCAL);
  }

  private async store(message: PushMessage): Promise<void> {
    const actionData = parseRecord<NotificationAction>(message.actionData);
    if (!actionData) throw new Error('Its action is no JSON record');
    const notification = { ...message, actionData, isRead: message.wasTapped ? 1 : 0 };
    // One that has only arrived must not take the user anywhere.
    if (message.wasTapped) this.actions.setNotificationDetails(notification);
    await firstValueFrom(this.notifications.addNotification(notification));
    this.events.publish('notification:received');
    const all = await firstValueFrom(
      this.notifications.getAllNotifications({ notificationStatus: NotificationStatus.ALL }),
    );
    this.events.publish('notification-status:update', { isUnreadNotifications: all.some(({ isRead }) => !isRead) });
  }

  private storeFCMToken(fcmToken: string): void {
    this.preferences.putString(PreferenceKey.FCM_TOKEN, fcmToken).subscribe();
    QuorvelSdk.instance.updateDeviceRegisterConfig({ fcmToken });
  }

  private reportOpened(type: InteractType, values?: Record<string, unknown>): void {
    this.telemetry.generateNotificationClickedTelemetry(type, this.activePage.currentPageId(), values);
  }
}
