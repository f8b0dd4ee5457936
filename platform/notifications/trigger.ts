/** When a notification is due. With no member: once, and at once. */
export interface Trigger {
  /** Each time the calendar shows these values: "hour", "minute", and one of "day", "weekday" (Sunday is 7) or "month". */
  match?: Record<string, number>;
  /** The first time, in milliseconds since the epoch. */
  firstAt?: number;
  /** After which it comes again: "day", "week", "month", "quarter" or "year". */
  unit?: string;
  /** How often it comes in all; for ever when absent. */
  count?: number;
}

const FIELDS: Record<string, (date: Date) => number> = {
  day: (date) => date.getDate(),
  weekday: (date) => date.getDay() || 7,
  month: (date) => date.getMonth() + 1,
};
const DAYS: Record<string, number> = { day: 1, week: 7 };
const MONTHS: Record<string, number> = { month: 1, quarter: 3, year: 12 };

/** The first time after `now`; nothing when there is none, or the trigger names no time. */
export function nextTime({ match, firstAt, unit, count }: Trigger, now: number): number | undefined {
  if (match) return nextMatch(match, now);
  return firstAt ? nextRepeat(firstAt, now, unit, count) : undefined;
}

function nextMatch({ hour = 0, minute = 0, ...fields }: Record<string, number>, now: number): number | undefined {
  const next = new Date(now);
  for (let days = 0; days <= 366; days++) {
    const time = next.setHours(hour, minute, 0, 0);
    if (time > now && Object.entries(fields).every(([name, value]) => FIELDS[name]?.(next) === value)) return time;
    next.setDate(next.getDate() + 1);
  }
  return undefined;
}

function nextRepeat(firstAt: number, now: number, unit = '', count = Infinity): number | undefined {
  const [days, months] = [DAYS[unit] ?? 0, MONTHS[unit] ?? 0];
  const times = days || months ? count : 1;
  for (let i = 0; i < times; i++) {
    const next = new Date(firstAt);
    const day = next.getDate();
    next.setMonth(next.getMonth() + i * months, 1);
    // A shorter month has it on its last day.
    const time = next.setDate(Math.min(day, daysIn(next)) + i * days);
    if (time > now) return time;
  }
  return undefined;
}

/** The length of the date's month. */
const daysIn = (date: Date): number => new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate();
