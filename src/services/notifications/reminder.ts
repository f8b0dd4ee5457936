import { appName } from '@platform/app-version';
import { localNotifications, type Trigger } from '@platform/notifications';

export interface ReminderSchedule {
  /** "3 09:30" for a time that comes again, "12/25/2026 18:00" for a first day. */
  start: string;
  /** With a first day: after which unit it comes again. Else the day of the month, or the name of what the number counts. */
  interval?: string | number;
  /** How often it comes from a first day on; for ever when absent or 0. */
  occurance?: number;
}

export interface LocalNotificationConfig {
  id: number;
  data: ReminderSchedule & {
    /** By language code, and "default". "{{%s}}" stands for the app's name. */
    translations: Record<string, { title: string; msg: string }>;
  };
}

/** Plans the reminder unless it is planned already; with a language code, anew in that language. */
export async function planReminder({ id, data }: LocalNotificationConfig, language?: string): Promise<void> {
  if (language) await localNotifications.cancelAll();
  if ((await localNotifications.scheduledIds()).at(-1) === id) return;

  const texts = data.translations[language ?? 'default'] ?? data.translations['default'];
  const trigger = triggerConfig(data);
  if (!texts || !trigger) return;
  const name = await appName();
  const named = (text: string) => text.replaceAll('{{%s}}', () => name);
  await localNotifications.schedule([
    { id, title: named(texts.title), text: named(texts.msg), icon: 'res://icon', smallIcon: 'res://n_icon', trigger },
  ]);
}

/** Nothing when the start names no time of day. */
export function triggerConfig({ start, interval, occurance }: ReminderSchedule): Trigger | undefined {
  const [date = '', time] = start.split(' ');
  if (!time) return undefined;
  const [hour = 0, minute = 0] = time.split(':').map(Number);
  const numbers = date.split('/').map(Number);

  if (numbers.length === 3) {
    const [month = 0, day = 0, year = 0] = numbers;
    const firstAt = new Date(year, month - 1, day, hour, minute).getTime();
    return { firstAt, unit: interval?.toString(), count: occurance || undefined };
  }
  if (numbers.length !== 1) return {};
  if (!interval) return { match: { hour, minute } };
  const day = Number(interval);
  return { match: { hour, minute, ...(Number.isNaN(day) ? { [interval]: Number(date) } : { day }) } };
}
