import { inject, Injectable } from '@angular/core';
import { RouterLinks } from '@src/app/constants';
import { Events } from '@src/services/events.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';

/** The first screen is left alone for this long before an upgrade is offered. */
const DELAY = 5000;

/** Looks for a newer version of the app. */
@Injectable({ providedIn: 'root' })
export class UpgradeCheckService {
  private readonly forms = inject(FormAndFrameworkUtilService);
  private readonly navigation = inject(NavigationService);
  private readonly network = inject(NetworkService);
  private readonly events = inject(Events);

  async checkForUpgrade(): Promise<void> {
    // The screens of the first start don't answer the offer.
    const atHome = this.navigation.atHome();
    const upgrade = await this.forms.checkNewAppVersion();
    if (!upgrade) return;
    await new Promise((resolve) => setTimeout(resolve, DELAY));
    await atHome;
    // Nobody gets past a mandatory one: a quiz would lose its answers, and right after it comes the question for a rating.
    if (this.navigation.isOpen(RouterLinks.PLAYER)) await this.navigation.atHome();
    // Without a connection nobody can have it, and a mandatory one would keep the user from all that is on the phone.
    if (!this.network.networkInfo().isNetworkAvailable) return;
    this.events.publish('force_optional_upgrade', upgrade);
  }
}
