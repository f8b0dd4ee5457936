import { ChangeDetectionStrategy, Component, DestroyRef, inject, signal, viewChild } from '@angular/core';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonTabBar } from '@ionic/angular/ion-tab-bar';
import { IonTabButton } from '@ionic/angular/ion-tab-button';
import { IonTabs } from '@ionic/angular/ion-tabs';
import type { OAuthSession } from '@sdk';
import { EventTopics, PageId, PreferenceKey, RouterLinks } from '@src/app/constants';
import { WebViewService } from '@src/app/start-up/web-view.service';
import { PROFILE_SERVICE, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppGlobalService } from '@src/services/app-global.service';
import {
  ContainerService,
  GUEST_TEACHER_TABS,
  initTabs,
  LOGIN_TEACHER_TABS,
  type TabConfig,
} from '@src/services/container.service';
import { Events } from '@src/services/events.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { serverProfile } from '@src/util/active-profile';
import { onTopic } from '@src/util/on-topic';
import { firstValueFrom } from 'rxjs';
import { TabKeysDirective } from './tab-keys.directive';

/** The newest web view that draws the bar's upper edge in the wrong place. */
const OLD_WEB_VIEW = 68;

/** The app's home: the bar of tabs, and the tab that is chosen. */
@Component({
  selector: 'app-tabs',
  imports: [IonTabs, IonTabBar, IonTabButton, IonLabel, TabKeysDirective, TranslatePipe],
  templateUrl: './tabs.page.html',
  styleUrl: './tabs.page.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TabsPage {
  private readonly container = inject(ContainerService);
  private readonly events = inject(Events);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly webView = inject(WebViewService);
  private readonly lifetime = inject(DestroyRef);
  private readonly tabControl = viewChild.required(IonTabs);

  protected readonly tabs = signal(this.container.getAllTabs());
  protected readonly selectedTab = signal<string | undefined>(undefined);
  protected readonly olderWebView = signal(false);
  /** The tab's page that heard last that it was covered. */
  private covered?: HTMLElement;

  constructor() {
    void this.checkAndroidWebViewVersion();
    void this.chooseTabs();
    onTopic('UPDATE_TABS', () => this.readTabs());
    onTopic('return_course', () => setTimeout(() => this.tabControl().select(RouterLinks.COURSES), 300));
    // Here and not in a tab, so that it reaches the user whichever tab is open.
    onTopic('force_optional_upgrade', (upgrade) => this.appGlobal.openPopover(upgrade));
  }

  ionViewWillEnter(): void {
    this.readTabs();
    this.events.publish('update_header');
    this.tellUncovered('ionViewWillEnter');
  }
  ionViewDidEnter(): void {
    this.tellUncovered('ionViewDidEnter');
  }
  ionViewWillLeave(): void {
    this.covered = this.shownPage();
    tell(this.covered, 'ionViewWillLeave');
  }
  ionViewDidLeave(): void {
    tell(this.covered, 'ionViewDidLeave');
  }

  protected ionTabsDidChange(): void {
    const tab = this.tabControl().getSelected() ?? '';
    this.events.publish(EventTopics.TAB_CHANGE, tab);
    this.events.publish(EventTopics.TAB_CHANGE, tab === RouterLinks.RESOURCES ? PageId.LIBRARY : tab);
    this.selectedTab.set(tab);
  }

  protected openScannerOrExplain(tab: TabConfig, event: Event): void {
    if (tab.root && !tab.disabled) return;
    // The control would look for a tab without a name.
    event.stopPropagation();
    if (!tab.label) return this.events.publish(EventTopics.TAB_CHANGE, '');
    const text: string = tab.availableLater ? 'Will be available in later release' : 'AVAILABLE_FOR_TEACHERS';
    this.toasts.showToast(text, { cssClass: 'qv-toast available-later' });
  }

  private async chooseTabs(): Promise<void> {
    // When the session can't be read, show the guest's tabs.
    const session = await firstValueFrom(this.appGlobal.authService.getSession()).catch(() => undefined);
    initTabs(this.container, session ? LOGIN_TEACHER_TABS : GUEST_TEACHER_TABS);
    this.readTabs();
    if (session) await this.welcome(session).catch((error) => console.warn('The user was not greeted', error));
  }

  /** The user may have become another one while a page covered the tabs, or has signed in or out on one of them. */
  private readTabs(): void {
    this.tabs.set(this.container.getAllTabs());
  }

  /** Once after each sign-in. */
  private async welcome({ userToken }: OAuthSession): Promise<void> {
    const isDue = (await firstValueFrom(this.preferences.getString(PreferenceKey.SHOW_WELCOME_TOAST))) === 'true';
    // The tabs of a first sign-in are built twice.
    if (!isDue || this.lifetime.destroyed) return;
    this.preferences.putString(PreferenceKey.SHOW_WELCOME_TOAST, 'false').subscribe();
    const { firstName } = await serverProfile(this.profiles, userToken);
    if (firstName) this.toasts.showToast(this.texts.translateMessage('WELCOME_BACK', firstName));
  }

  private async checkAndroidWebViewVersion(): Promise<void> {
    const version = await this.webView.majorVersion().catch(() => undefined);
    this.olderWebView.set(!!version && version <= OLD_WEB_VIEW);
  }

  /** Ionic tells the page of a tab of changes between the tabs only. A tab that was just changed to knows already. */
  private tellUncovered(event: string): void {
    if (this.covered === this.shownPage()) tell(this.covered, event);
  }

  private shownPage(): HTMLElement | undefined {
    const { outlet } = this.tabControl();
    return outlet.getLastRouteView(outlet.getActiveStackId())?.element;
  }
}

const tell = (page: HTMLElement | undefined, event: string) => page?.dispatchEvent(new CustomEvent(event));
