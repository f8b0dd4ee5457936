/*
 * Chooses what the title bar shows from the `HeaderConfig` that comes in, and passes taps back out
 * through `headerEvents`. The visible buttons are derived from that config and from
 * `showDownloadingIcon`, so they follow either one without being told. The constructor connects
 * the other sources: topics and a first read of the stored notifications feed the unread mark, and
 * the SDK's download requests joined with reported progress feed the download icon.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonIcon } from '@ionic/angular/ion-icon';
import { NotificationStatus } from '@sdk';
import { DOWNLOAD_SERVICE, NOTIFICATION_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { HeaderConfig, HeaderEvent } from '@src/services/app-header.service';
import { DownloadWatchService } from '@src/services/content/download-watch.service';
import { NetworkService } from '@src/services/network.service';
import type { TextKey } from '@src/texts';
import { onTopic } from '@src/util/on-topic';
import { addIcons } from 'ionicons';
import {
  arrowBack,
  ellipsisVertical,
  notificationsOutline,
  personOutline,
  settingsOutline,
  shareSocialOutline,
} from 'ionicons/icons';
import { combineLatest } from 'rxjs';
import { SideMenuComponent, type SideMenuItemEvent } from './side-menu/side-menu.component';

// The string names in `ACTION_BUTTONS` find their pictures through this registration:
// `settingsOutline` here serves 'settings-outline' there. A button with a new Ionic icon needs an
// entry in both places.
addIcons({ arrowBack, ellipsisVertical, notificationsOutline, personOutline, settingsOutline, shareSocialOutline });

/** A button at the end of the bar, with an icon of Ionic or a picture of ours. */
interface ActionButton {
  /**
   * What a screen lists in `HeaderConfig.actionButtons`; it has to match exactly, and a name that
   * isn't in `ACTION_BUTTONS` shows nothing.
   */
  name: string;
  /** What screens are told, if it isn't the name. */
  event?: string;
  label: TextKey;
  icon?: string;
  img?: string;
}

/** In the order in which they stand, whatever order a screen names them in. */
const ACTION_BUTTONS: ActionButton[] = [
  { name: 'download', label: 'DOWNLOADING_2' },
  { name: 'settings', icon: 'settings-outline', label: 'SETTINGS' },
  { name: 'notification', icon: 'notifications-outline', label: 'NOTIFICATIONS' },
  { name: 'search', img: 'assets/imgs/ic_search.png', label: 'HEADER_SEARCH' },
  { name: 'person', icon: 'person-outline', label: 'PROFILE_BNAV' },
  { name: 'filter', img: 'assets/imgs/ic_action_filter.svg', label: 'HEADER_FILTER' },
  {
    name: 'filter-applied',
    event: 'filter',
    img: 'assets/imgs/ic_action_filter_applied.png',
    label: 'HEADER_FILTER_APPLIED',
  },
  { name: 'share', icon: 'share-social-outline', label: 'SHARE' },
  { name: 'more', icon: 'ellipsis-vertical', label: 'MORE' },
];

/** The app's one title bar, with the side menu. Screens say what it shows through `AppHeaderService`. */
@Component({
  selector: 'app-application-header',
  imports: [IonIcon, SideMenuComponent, TranslatePipe],
  templateUrl: './application-header.component.html',
  styleUrl: './application-header.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ApplicationHeaderComponent {
  private readonly downloads = inject(DOWNLOAD_SERVICE);
  private readonly watch = inject(DownloadWatchService);
  private readonly notifications = inject(NOTIFICATION_SERVICE);
  private readonly network = inject(NetworkService);
  private readonly destroyRef = inject(DestroyRef);

  readonly headerConfig = input<HeaderConfig>();
  readonly headerEvents = output<HeaderEvent>();
  readonly sideMenuItemEvent = output<SideMenuItemEvent>();

  /**
   * Only half of the condition for the 'download' button: the screen has to name it as well.
   */
  readonly showDownloadingIcon = signal(false);
  readonly isUnreadNotifications = signal(false);
  protected readonly isShown = computed(() => !!this.headerConfig()?.showHeader);
  /** Lets popups that are part of a screen cover the bar. Once hidden, it comes back on top: for another screen. */
  readonly decreaseZindex = linkedSignal({ source: this.isShown, computation: () => false });
  /**
   * The latest progress by identifier. `progress$` reports one identifier at a time, while
   * `listenDownloads` asks about whichever request is left.
   */
  private readonly downloadProgressMap = new Map<string, number>();

  /**
   * Filters the constant rather than mapping the names, which fixes the order: ['more', 'search']
   * gives search, then more. Without a config the list is empty.
   */
  protected readonly actionButtons = computed(() => {
    const names = this.headerConfig()?.actionButtons ?? [];
    return ACTION_BUTTONS.filter(
      ({ name }) => names.includes(name) && (name !== 'download' || this.showDownloadingIcon()),
    );
  });

  constructor() {
    onTopic('notification-status:update', ({ isUnreadNotifications }) =>
      this.isUnreadNotifications.set(isUnreadNotifications),
    );
    onTopic('header:decreasezIndex', () => this.decreaseZindex.set(true));
    onTopic('header:setzIndexToNormal', () => this.decreaseZindex.set(false));
    this.readNotifications();
    this.listenDownloads();
  }

  /**
   * Offline, a tap on the filter ends here and the screen hears nothing. The check looks at the
   * name passed in, so 'filter-applied' is held back too when its `event`, 'filter', is passed.
   */
  emitEvent(event: Event, name: string): void {
    if (name === 'filter' && this.network.refusesOffline('NEED_INTERNET_TO_CHANGE')) return;
    this.headerEvents.emit({ name, event });
  }

  private readNotifications(): void {
    this.notifications.getAllNotifications({ notificationStatus: NotificationStatus.ALL }).subscribe({
      // An empty list counts as nothing unread. If the read fails, the mark stays as it was.
      next: (all) => this.isUnreadNotifications.set(all.some(({ isRead }) => !isRead)),
      error: (error) => console.error('The stored notifications were not read', error),
    });
  }

  /** Shows the icon as long as something is on its way, once the first progress has been reported. */
  private listenDownloads(): void {
    combineLatest([this.downloads.getActiveDownloadRequests(), this.watch.progress$])
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({
        next: ([requests, { identifier, progress }]) => {
          // Has to come before the check below, which reads the map. When only the requests have
          // changed, the same progress is simply written again.
          this.downloadProgressMap.set(identifier, progress);
          const [first] = requests;
          // A request can still be listed when its progress is 100. With one request at 100 the
          // icon goes; with two it stays, even if both are at 100. The length is tested first, so
          // `first` is there when it is read.
          const isLastOneDone = requests.length === 1 && this.downloadProgressMap.get(first!.identifier) === 100;
          this.showDownloadingIcon.set(requests.length > 0 && !isLastOneDone);
        },
        error: (error) => console.error('The header hears of no more downloads', error),
      });
  }
}
