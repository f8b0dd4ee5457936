/*
 * Lists the received push messages, lets the user delete one or all, and keeps the count of unread
 * ones. The store is the source: the list is read from it when the page is shown and again when a
 * message arrives. Reading or deleting a message changes the page's own list through show(), which
 * also tells the header when nothing unread is left. A deletion reaches the list only after the
 * store has confirmed it.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemOption } from '@ionic/angular/ion-item-option';
import { IonItemOptions } from '@ionic/angular/ion-item-options';
import { IonItemSliding } from '@ionic/angular/ion-item-sliding';
import { type Notification, NotificationStatus } from '@sdk';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { NOTIFICATION_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { Events } from '@src/services/events.service';
import { ToastService } from '@src/services/toast.service';
import { backWithTelemetry } from '@src/util/back-with-telemetry';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';
import {
  type NotificationEvent,
  NotificationItemComponent,
} from '../components/notification-item/notification-item.component';

/** The push messages that the device has received, newest first. */
@Component({
  selector: 'app-notification',
  imports: [
    IonContent,
    IonItem,
    IonItemOption,
    IonItemOptions,
    IonItemSliding,
    NotificationItemComponent,
    TranslatePipe,
  ],
  templateUrl: './notification.page.html',
  styleUrl: './notification.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NotificationPage {
  private readonly store = inject(NOTIFICATION_SERVICE);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly header = inject(AppHeaderService);
  private readonly telemetry = screenTelemetry(PageId.NOTIFICATION, Environment.NOTIFICATION);

  /**
   * The word for telemetry follows from the bin's side, not from a measured gesture: the bin at
   * 'end' is reported as 'right'.
   */
  protected readonly BINS = [
    { side: 'start', swipeDirection: 'left' },
    { side: 'end', swipeDirection: 'right' },
  ] as const;
  /** Absent until it has been read. */
  protected readonly notificationList = signal<readonly Notification[] | undefined>(undefined);
  /**
   * Also 0 before the first read, so only notificationList tells whether the page is still
   * waiting.
   */
  protected readonly newNotificationCount = computed(
    () => this.notificationList()?.filter(({ isRead }) => !isRead).length ?? 0,
  );

  constructor() {
    backWithTelemetry(this.telemetry);
    whileShown((visit) => {
      this.header.showHeaderWithBackButton();
      visit.onTopic('notification:received', () => this.getNotifications());
      void this.getNotifications();
    });
    this.telemetry.viewed();
  }

  protected async clearAllNotifications(): Promise<void> {
    // Reports the tap, not its result, so it is sent even when the deletion fails.
    this.telemetry.touched(InteractSubtype.CLEAR_NOTIFICATIONS_CLICKED, { values: { clearAllNotifications: true } });
    if (await this.delete()) this.show([]);
  }

  protected async removeNotification({ id }: Notification, swipeDirection: string): Promise<void> {
    const values = { deleteNotificationId: id, swipeDirection };
    this.telemetry.touched(InteractSubtype.CLEAR_NOTIFICATIONS_CLICKED, { values });
    // Filters the list as it stands after the await, so that a message that has arrived meanwhile
    // stays.
    if (await this.delete(id)) this.show(this.notificationList()?.filter((each) => each.id !== id));
  }

  protected markRead({ id }: Notification): void {
    // A new object instead of a changed one: the signal and OnPush components notice a new
    // reference only.
    this.show(this.notificationList()?.map((each) => (each.id === id ? { ...each, isRead: 1 } : each)));
  }

  protected handleTelemetry({ interactSubType, valuesMap }: NotificationEvent): void {
    this.telemetry.touched(interactSubType, { values: valuesMap });
  }

  private async getNotifications(): Promise<void> {
    try {
      const all = this.store.getAllNotifications({ notificationStatus: NotificationStatus.ALL });
      // Set only after a successful read; after a failure the former list, if there is one, stays
      // under the toast.
      this.notificationList.set(await firstValueFrom(all));
    } catch (error) {
      console.error('The stored messages were not read', error);
      this.toasts.showToast('ERROR_FETCHING_DATA');
    }
  }

  /** Without an id: all of them. Answers whether it has worked. */
  private delete(id?: Notification['id']): Promise<boolean> {
    // A failure becomes false here, so the callers need no catch of their own and leave the list
    // alone.
    return firstValueFrom(this.store.deleteNotification(id)).catch((error) => {
      console.error('A message was not deleted', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
      return false;
    });
  }

  /** Shows what a tap has left of the list, and tells the header when nothing in it is unread. */
  private show(list: readonly Notification[] = []): void {
    // Must come before the count is asked, which is computed from this list. With two unread
    // messages, reading the first publishes nothing, reading the second does.
    this.notificationList.set(list);
    if (!this.newNotificationCount())
      this.events.publish('notification-status:update', { isUnreadNotifications: false });
  }
}
