import { inject, Injectable, Injector } from '@angular/core';
import { untilSilent } from '@platform/http/silence';
import type { Notification } from '@sdk';
import { serialQueue } from '@sdk/util/concurrency';
import type { PushActionsService } from './notifications/push-actions.service';
import { UtilityService } from './utility.service';

const CONFIG = 'www/assets/data/local_notofocation_config.json';

/** Plans the app's reminder, and carries out what push messages ask for. Both are loaded on demand: no first screen needs them. */
@Injectable({ providedIn: 'root' })
export class NotificationService {
  private readonly injector = inject(Injector);
  private readonly utility = inject(UtilityService);
  /** Each step must see what the one before has planned or remembered. */
  private readonly inTurn = serialQueue();

  private selectedLanguage?: string;
  private isSetupWaiting = false;
  private hasMessages = false;

  /** Plans the reminder unless it is planned already; with a language code, anew in that language. The last one wins. */
  setupLocalNotification(language?: string): void {
    this.selectedLanguage = language || this.selectedLanguage;
    if (this.isSetupWaiting) return;
    this.isSetupWaiting = true;
    this.inTurn(async () => {
      this.isSetupWaiting = false;
      const { planReminder } = await untilSilent(import('./notifications/reminder'));
      await planReminder(JSON.parse(await this.utility.readFileFromAssets(CONFIG)), this.selectedLanguage);
    }).catch((error) => console.error('The reminder was not planned', error));
  }

  /** Opens what a tapped message asks for; before the library was entered it keeps that for `handleNotification`. */
  setNotificationDetails({ actionData }: Notification): void {
    this.hasMessages = true;
    void this.withActions((actions) => actions.take(actionData));
  }

  /** Opens what one waiting message leads to, if there is one. Never rejects. */
  async handleNotification(): Promise<void> {
    if (this.hasMessages) await this.withActions((actions) => actions.carryOut());
  }

  private withActions(work: (actions: PushActionsService) => Promise<void>): Promise<void> {
    return this.inTurn(async () => {
      const { PushActionsService } = await untilSilent(import('./notifications/push-actions.service'));
      await work(this.injector.get(PushActionsService));
    }).catch((error) => console.error('The action of a message was lost', error));
  }
}
