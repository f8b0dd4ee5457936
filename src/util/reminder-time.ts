/** When a reminder is due, as the app's configuration says it. */
export interface ReminderSchedule {
  /** "3 09:30" for a time that comes again, "12/25/2026 18:00" for a first day. */
  start: string;
  /** With a first day: after which unit it comes again. Else the day of the month, or the name of what the number counts. */
  interval?: string | number;
  /** How often it comes after a first day; for ever when absent. */
  occurance?: number;
}

/** What a calendar counts. */
const COUNTED: Record<string, (date: Date) => number> = {
  day: (date) => date.getDate(),
  weekday: (date) => date.getDay() || 7,
  month: (date) => date.getMonth() + 1,
};
const DAYS: Record<string, number> = { day: 1, week: 7 };
const MONTHS: Record<string, number> = { month: 1, quarter: 3, year: 12 };

/** The next time after `now`, if there is one. */
export function nextReminder({ start, interval, occurance }: ReminderSchedule, now = new Date()): Date | undefined {
  const [date = '', time = ''] = start.split(' ');
  const [hours = NaN, minutes = NaN] = time.split(':').map(Number);
  const parts = date.split('/').map(Number);

  if (parts.length === 3) {
    const [month = NaN, day = NaN, year = NaN] = parts;
    const days = DAYS[String(interval)] ?? 0;
    const months = MONTHS[String(interval)] ?? 0;
    const times = days || months ? occurance || Infinity : 1;
    for (let i = 0; i < times; i++) {
      const next = new Date(year, month - 1 + i * months, day + i * days, hours, minutes);
      if (!(next <= now)) return valid(next);
    }
    return undefined;
  }

  if (parts.length !== 1) return undefined;
  const isDayOfMonth = interval !== undefined && !Number.isNaN(Number(interval));
  const count = COUNTED[isDayOfMonth ? 'day' : String(interval)];
  const wanted = isDayOfMonth ? Number(interval) : parts[0];
  for (let i = 0; i <= 366; i++) {
    const next = new Date(now.getFullYear(), now.getMonth(), now.getDate() + i, hours, minutes);
    if (next > now && (!interval || count?.(next) === wanted)) return next;
  }
  return undefined;
}

const valid = (date: Date): Date | undefined => (Number.isNaN(date.getTime()) ? undefined : date);
