import { inject, Injectable } from '@angular/core';
import { appName } from '@platform/app-version';
import { localNotifications } from '@platform/notifications';
import { serialQueue } from '@sdk/util/concurrency';
import { nextReminder, type ReminderSchedule } from '@src/util/reminder-time';
import { UtilityService } from './utility.service';

interface ReminderConfig {
  id: number;
  data: ReminderSchedule;
  /** By language code, and "default". "{{%s}}" stands for the app's name. */
  translations: Record<string, { title: string; msg: string }>;
}

const CONFIG = 'www/assets/data/local_notofocation_config.json';

/** Reminds the user of the app, in the user's language. */
@Injectable({ providedIn: 'root' })
export class NotificationService {
  private readonly utility = inject(UtilityService);
  private language = 'default';
  /** A start asks twice, and the second must see what the first has planned. */
  private readonly inTurn = serialQueue();

  /** Plans the reminder unless it is planned already; with a language code, anew in that language. */
  setupLocalNotification(language?: string): void {
    this.inTurn(() => this.plan(language)).catch((error) => console.error('The reminder was not planned', error));
  }

  private async plan(language?: string): Promise<void> {
    if (language) {
      this.language = language;
      await localNotifications.cancelAll();
    }
    const { id, data, translations }: ReminderConfig = JSON.parse(await this.utility.readFileFromAssets(CONFIG));
    if ((await localNotifications.scheduledIds()).at(-1) === id) return;
    const text = translations[this.language] ?? translations['default'];
    const at = nextReminder(data);
    if (!text || !at) return;
    const name = await appName();
    const named = (words: string) => words.replace('{{%s}}', () => name);
    await localNotifications.schedule([{ id, title: named(text.title), text: named(text.msg), at: at.getTime() }]);
  }
}
