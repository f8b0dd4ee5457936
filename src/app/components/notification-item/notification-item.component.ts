import { ChangeDetectionStrategy, Component, computed, inject, input, output, signal } from '@angular/core';
import type { Notification } from '@sdk';
import { ActionType, InteractSubtype } from '@src/app/constants';
import { NOTIFICATION_SERVICE } from '@src/config/sdk-tokens';
import { OutsideLinksDirective } from '@src/directives/outside-links.directive';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { ToastService } from '@src/services/toast.service';
import { weekdayAndTime } from '@src/util/dates';
import type { ValueMap } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';

/** A tap, for the telemetry of the list. */
export interface NotificationEvent {
  valuesMap: ValueMap;
  interactSubType: InteractSubtype;
}

/** One push message. A tap marks it read: on its button when it has one, else anywhere. */
@Component({
  selector: 'app-notification-item',
  imports: [OutsideLinksDirective, TranslatePipe],
  templateUrl: './notification-item.component.html',
  styleUrl: './notification-item.component.scss',
  host: { '(click)': 'ctaText() || handleDeepLink()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NotificationItemComponent {
  private readonly store = inject(NOTIFICATION_SERVICE);
  private readonly toasts = inject(ToastService);

  readonly itemData = input.required<Notification>();
  /** A message that was unread has been stored as read: the list replaces its record. */
  readonly notificationClick = output();
  readonly generateNotification = output<NotificationEvent>();

  protected readonly isExpanded = signal(false);
  /** The dot goes at the tap, before the store has answered. */
  private readonly isMarking = signal(false);
  protected readonly isRead = computed(() => this.isMarking() || !!this.itemData().isRead);
  protected readonly isUpdate = computed(() => this.textOf('actionType') === ActionType.UPDATE_APP);
  protected readonly title = computed(() => this.textOf('title'));
  protected readonly richText = computed(() => this.textOf('richText'));
  protected readonly ctaText = computed(() => this.textOf('ctaText'));
  protected readonly date = computed(() => {
    const { displayTime } = this.itemData();
    return displayTime && typeof displayTime !== 'object' ? weekdayAndTime(displayTime * 1000) : '';
  });

  protected toggleExpand(): void {
    this.isExpanded.update((isExpanded) => !isExpanded);
    this.generateNotification.emit({
      valuesMap: { expandNotification: this.isExpanded() },
      interactSubType: InteractSubtype.NOTIFICATION_DESCRIPTION_TOGGLE_EXPAND,
    });
  }

  protected async handleDeepLink(): Promise<void> {
    const item = this.itemData();
    const deepLink = this.textOf('deepLink');
    this.generateNotification.emit({
      valuesMap: { notificationBody: item.actionData, ...(deepLink && { notificationDeepLink: deepLink }) },
      interactSubType: InteractSubtype.NOTIFICATION_READ,
    });

    this.isMarking.set(true);
    try {
      await firstValueFrom(this.store.updateNotification({ ...item, isRead: 1 }));
      if (!item.isRead) this.notificationClick.emit();
    } catch (error) {
      console.error('A message was not marked read', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
    this.isMarking.set(false);
  }

  /** A sender may put anything into a message: what is no text isn't shown. */
  private textOf(field: string): string {
    const value = this.itemData().actionData?.[field];
    return typeof value === 'string' ? value : '';
  }
}
