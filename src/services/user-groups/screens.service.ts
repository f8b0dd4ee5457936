import { Location } from '@angular/common';
import { ApplicationRef, DOCUMENT, inject, Injectable, signal } from '@angular/core';
import { MenuController } from '@ionic/angular/menu-controller';
import { scanner } from '@platform/scanner';
import { closeOverlays } from '@src/app/close-overlays';
import { RouterLinks } from '@src/app/constants';
import { AppGlobalService } from '../app-global.service';
import { Events } from '../events.service';
import { NavigationService } from '../navigation.service';
import type { TabAfterSignIn } from '../topics';

/** All screens at once. They belong to one user: when the phone changes hands they close, and new ones are built. */
@Injectable({ providedIn: 'root' })
export class ScreensService {
  private readonly app = inject(ApplicationRef);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly document = inject(DOCUMENT);
  private readonly events = inject(Events);
  private readonly location = inject(Location);
  private readonly menu = inject(MenuController);
  private readonly navigation = inject(NavigationService);

  /** While it is false there is no screen at all. */
  readonly toggleRouterOutlet = signal(true);

  /**
   * Before a change of hands that nobody in front of the phone has asked for, such as the end of a session: it would break
   * off a play, and a quiz would lose its answers.
   */
  async playEnded(): Promise<void> {
    // The first screen of a start must not open over the tabs.
    await this.navigation.settled();
    await this.navigation.outOf(RouterLinks.PLAYER);
  }

  /** Opens the tabs for the new user. Nothing of the former one is left on the phone's screen, below it or in its history. */
  async openForNewUser(tab: TabAfterSignIn | typeof RouterLinks.TABS = RouterLinks.TABS): Promise<void> {
    scanner.stop();
    await Promise.all([closeOverlays(this.document, 'gone'), this.menu.close()]);
    this.appGlobal.setEnrolledCourseList([]);
    this.appGlobal.setSelectedUser(undefined);
    // A new entry takes with it the pages that lie ahead.
    this.location.go(this.location.path());
    await this.navigation.open(tab, undefined, { replace: true });
    this.buildAnew();
    this.events.publish('UPDATE_TABS');
  }

  /** On the page in front, which stays open. */
  buildAnew(): void {
    this.navigation.countBuild();
    this.toggleRouterOutlet.set(false);
    // The old screens must be gone before there are new ones.
    this.app.tick();
    this.events.publish(AppGlobalService.USER_INFO_UPDATED);
    this.toggleRouterOutlet.set(true);
  }
}
