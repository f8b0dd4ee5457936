import { inject, Injectable } from '@angular/core';
import { MenuController } from '@ionic/angular/menu-controller';
import { Subject } from 'rxjs';

/** What the header bar shows. */
export interface HeaderConfig {
  showHeader: boolean;
  /** The menu button; without it the bar shows a back arrow. */
  showBurgerMenu: boolean;
  /** Translated already; without it the bar shows no title. */
  pageTitle?: string;
  /** Names of the buttons; the header knows their order. */
  actionButtons: string[];
}

/** A tap on a button of the header. */
export interface HeaderEvent {
  name: string;
  event?: Event;
}

/** Where screens say what the one header shows, and hear of its buttons. Nothing is replayed: each screen speaks whenever it is shown. */
@Injectable({ providedIn: 'root' })
export class AppHeaderService {
  private readonly menu = inject(MenuController);
  private readonly headerConfig = new Subject<HeaderConfig>();
  private readonly headerEvent = new Subject<HeaderEvent>();

  private arrowClaims = 0;

  readonly headerConfigEmitted$ = this.headerConfig.asObservable();
  readonly headerEventEmitted$ = this.headerEvent.asObservable();

  getDefaultPageConfig(): HeaderConfig {
    return { showHeader: true, showBurgerMenu: true, pageTitle: '', actionButtons: ['search'] };
  }

  updatePageConfig(config: HeaderConfig): void {
    this.headerConfig.next(config);
  }

  hideHeader(): void {
    this.show({ ...this.getDefaultPageConfig(), showHeader: false, showBurgerMenu: false });
  }

  showHeaderWithBackButton(iconList: string[] = [], pageTitle?: string): void {
    this.show({ showHeader: true, showBurgerMenu: false, pageTitle, actionButtons: iconList });
  }

  showHeaderWithHomeButton(iconList: string[] = [], pageTitle?: string): void {
    this.show({ showHeader: true, showBurgerMenu: true, pageTitle, actionButtons: iconList });
  }

  /** True while the screen in front answers the back arrow itself. */
  get isArrowClaimed(): boolean {
    return this.arrowClaims > 0;
  }

  /** Answers what gives the arrow back to the app. Screens use `onBack`. */
  claimArrow(): () => void {
    this.arrowClaims++;
    return () => this.arrowClaims--;
  }

  /** Passes a tap on the header on to the screen that is shown. */
  sidebarEvent(event: HeaderEvent): void {
    this.headerEvent.next(event);
  }

  private show(config: HeaderConfig): void {
    this.updatePageConfig(config);
    void this.menu.enable(config.showBurgerMenu);
  }
}
