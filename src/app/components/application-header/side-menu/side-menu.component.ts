/*
 * Keeps what the drawer displays, such as language, sign-in state, logo, app name and version, and
 * turns a tap on an entry into a `sideMenuItemEvent`. The constructor starts the first reads and
 * subscribes to the changes of user, profile, network and language that repeat them. `toggleMenu`
 * both opens and closes: on opening it stores how to give the focus back, and `onClosed` uses that
 * once.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input, output, signal } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { IonMenu } from '@ionic/angular/ion-menu';
import { MenuController } from '@ionic/angular/menu-controller';
import { TranslateService } from '@ngx-translate/core';
import { appName } from '@platform/app-version';
import {
  appLanguages,
  Environment,
  EventTopics,
  GenericAppConfig,
  InteractSubtype,
  InteractType,
  PreferenceKey,
} from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { ActivePageService } from '@src/services/active-page.service';
import { AppGlobalService } from '@src/services/app-global.service';
import { Events } from '@src/services/events.service';
import { NetworkService } from '@src/services/network.service';
import { NotificationService } from '@src/services/notification.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { UtilityService } from '@src/services/utility.service';
import { rememberFocus } from '@src/util/hold-focus';
import { onTopic } from '@src/util/on-topic';
import { oneAtATime } from '@src/util/one-at-a-time';
import { firstValueFrom, map } from 'rxjs';

export interface SideMenuItemEvent {
  menuItem: 'LANGUAGE' | 'ABOUT_US' | 'SETTINGS' | 'HELP' | 'LOGOUT';
}

/**
 * Stands in until a logo has been read, and again whenever there is none to show or no network to
 * load it.
 */
const LAUNCHER = 'assets/imgs/ic_launcher.png';
/**
 * `as const` keeps each `menuItem` a literal type, so that an entry's value fits
 * `SideMenuItemEvent`; as a plain string it wouldn't.
 */
const ENTRIES = [
  { menuItem: 'LANGUAGE', img: 'assets/imgs/Language.png', alt: 'language' },
  { menuItem: 'ABOUT_US', img: 'assets/imgs/info.png', alt: 'about' },
  { menuItem: 'SETTINGS', img: 'assets/imgs/Settings.png', alt: 'app settings' },
  { menuItem: 'HELP', img: 'assets/imgs/Help.png', alt: 'help' },
  { menuItem: 'LOGOUT', img: 'assets/imgs/Sign_out.png', alt: 'logout' },
] as const;

/** The drawer that the menu button opens. */
@Component({
  selector: 'app-side-menu',
  imports: [IonMenu, NgTemplateOutlet, TranslatePipe],
  templateUrl: './side-menu.component.html',
  styleUrl: './side-menu.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SideMenuComponent {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly menu = inject(MenuController);
  private readonly translate = inject(TranslateService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly utility = inject(UtilityService);
  private readonly notifications = inject(NotificationService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private readonly activePage = inject(ActivePageService);
  private readonly events = inject(Events);

  readonly swipeGesture = input(false);
  readonly sideMenuItemEvent = output<SideMenuItemEvent>();

  /**
   * `onLangChange` tells only of later changes, hence the initial value from the current language.
   * Only 'ur' counts as right to left, so another such language has to be added in both places.
   */
  readonly isRtl = toSignal(this.translate.onLangChange.pipe(map(({ lang }) => lang === 'ur')), {
    initialValue: this.translate.getCurrentLang() === 'ur',
  });
  readonly isLoggedIn = signal(false);
  readonly appLogo = signal(LAUNCHER);
  readonly appName = signal('');
  /** By its own name. What is stored may be its English one, or nothing yet. */
  readonly selectedLanguage = computed(
    () => appLanguages.find(({ code }) => code === this.translate.currentLang())?.label ?? '',
  );
  readonly versionName = signal('');
  readonly versionCode = signal('');

  protected readonly entries = ENTRIES;
  /**
   * Set only between an opening through `toggleMenu` and the next close.
   */
  private giveFocusBack?: () => void;

  constructor() {
    this.setUpReminder();
    onTopic('onAfterLanguageChange:update', (change) => {
      if (change?.selectedLanguage) this.setUpReminder();
    });

    // The error is caught here, once for all callers, because none of them waits for the promise.
    const refresh = () => this.setAppLogo().catch((error) => console.error("The app's name was not read", error));
    void refresh();
    onTopic(AppGlobalService.USER_INFO_UPDATED, refresh);
    onTopic(AppGlobalService.PROFILE_OBJ_CHANGED, refresh);
    // The network matters because `setAppLogo` shows a stored logo only while online.
    // `takeUntilDestroyed()` without an argument works only in an injection context, so this has
    // to stay in the constructor.
    this.network.networkAvailability$.pipe(takeUntilDestroyed()).subscribe(refresh);

    void this.setAppVersion();
  }

  async toggleMenu(): Promise<void> {
    // Taken before the toggle, as an opening drawer may move the focus.
    const giveFocusBack = rememberFocus();
    const toggled = this.menu.toggle();
    // Published without waiting for the drawer to finish moving, and for closing as well as
    // opening.
    this.events.publish(EventTopics.HAMBURGER_MENU_CLICKED);
    await toggled;
    // Not open after the toggle means that this call has closed it: there is no focus to remember
    // and no opening to record.
    if (!(await this.menu.isOpen())) return;
    this.giveFocusBack = giveFocusBack;
    this.telemetry.generateInteractTelemetry(
      InteractType.TOUCH,
      InteractSubtype.MENU_CLICKED,
      Environment.HOME,
      this.activePage.currentPageId(),
    );
  }

  /** A second tap while the drawer closes would open the screen twice. */
  readonly emitSideMenuItemEvent = oneAtATime(async (menuItem: SideMenuItemEvent['menuItem']) => {
    // An entry is tapped in an open drawer, so the toggle closes it. The event follows only after
    // that.
    await this.toggleMenu();
    this.sideMenuItemEvent.emit({ menuItem });
  });

  /** Ionic also calls a drawer closed that wasn't open. */
  protected onClosed(): void {
    // Cleared after use, so that a further close doesn't pull the focus back a second time.
    this.giveFocusBack?.();
    this.giveFocusBack = undefined;
  }

  private setUpReminder(): void {
    this.preferences
      .getString(PreferenceKey.SELECTED_LANGUAGE_CODE)
      .subscribe((code) => this.notifications.setupLocalNotification(code));
  }

  /** A signed-in user sees the logo and the name of the own state, if it has any; the logo comes from its server. */
  private async setAppLogo(): Promise<void> {
    const isLoggedIn = this.appGlobal.isUserLoggedIn();
    // Set before the reads below, because the signal also tells a slower, earlier run that the
    // state has changed.
    this.isLoggedIn.set(isLoggedIn);
    const [logo, name] = isLoggedIn
      ? await Promise.all([this.stored(PreferenceKey.APP_LOGO), this.stored(PreferenceKey.APP_NAME)])
      : ['', await appName()];
    // Say a run starts signed in and the user signs out while it reads. The next run sets the
    // signal to false, so here true meets false and the old run leaves without overwriting the
    // logo and name.
    const isOutdated = isLoggedIn !== this.isLoggedIn();
    if (isOutdated) return;
    // Offline, or with an empty or absent logo as for a signed-out user, this falls back to the
    // launcher picture.
    this.appLogo.set((this.network.networkInfo().isNetworkAvailable && logo) || LAUNCHER);
    this.appName.set(name ?? '');
  }

  private async setAppVersion(): Promise<void> {
    // Tells the log which of the two reads has failed. If the second one does, the version name
    // already set remains.
    let part = 'name';
    try {
      this.versionName.set(await this.utility.getBuildConfigValue(GenericAppConfig.VERSION_NAME));
      part = 'code';
      this.versionCode.set(await this.utility.getBuildConfigValue(GenericAppConfig.VERSION_CODE));
    } catch (error) {
      console.error(`Error in getting app version ${part}`, error);
    }
  }

  private stored(key: string): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(key));
  }
}
