import { inject, Injectable } from '@angular/core';
import { packageName } from '@platform/app-version';
import type { NotificationAction } from '@sdk';
import { ActionType } from '@src/app/constants';
import { openUrlInBrowser } from '@src/util/open-address';
import { FirstStartService } from '../first-start.service';
import { LinksService } from '../quorvel-splashscreen/links.service';
import { ToastService } from '../toast.service';
import { UtilityService } from '../utility.service';

/** What push messages ask for, until it is carried out. Of each kind only the latest counts. */
@Injectable({ providedIn: 'root' })
export class PushActionsService {
  private readonly firstStart = inject(FirstStartService);
  private readonly toasts = inject(ToastService);
  private readonly links = inject(LinksService);
  private readonly utility = inject(UtilityService);

  private identifier?: string;
  private appId?: string;
  private externalUrl?: string;

  /** It waits until the library was entered. From then on it opens above whatever is in front. */
  async take(action?: NotificationAction): Promise<void> {
    await this.remember(action);
    if (this.firstStart.isLibraryEntered()) await this.carryOut();
  }

  /** One action for each call: a content comes before the store, and that before an address. A failure is told. */
  async carryOut(): Promise<void> {
    const { identifier, appId, externalUrl } = this;
    try {
      if (identifier) {
        this.identifier = undefined;
        void this.links.navigateContent(identifier);
      } else if (appId) {
        await this.utility.openPlayStore(appId);
        this.appId = undefined;
      } else if (externalUrl) {
        this.externalUrl = undefined;
        openUrlInBrowser(externalUrl);
      }
    } catch (error) {
      console.error('What a message leads to was not opened', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
  }

  private async remember({ actionType, identifier, deepLink }: NotificationAction = {}): Promise<void> {
    switch (actionType) {
      case ActionType.COURSE_UPDATE:
      case ActionType.CONTENT_UPDATE:
      case ActionType.BOOK_UPDATE:
        this.identifier = identifier;
        break;
      case ActionType.UPDATE_APP:
        this.appId = await packageName();
        break;
      case ActionType.EXT_URL:
        this.externalUrl = deepLink;
    }
  }
}
