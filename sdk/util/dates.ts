const twoDigits = (value: number) => String(value).padStart(2, '0');

const localDay = (date: Date) => [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())];

const localTime = (date: Date) =>
  `${localDay(date).join('-')}T${[date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':')}`;

/** Local time to the second with its offset: 2020-01-31T17:05:09+05:30. For UTC with milliseconds use `toISOString`. */
export function toLocalIso(date = new Date()): string {
  const offset = -date.getTimezoneOffset();
  const [hours, minutes] = [Math.floor(Math.abs(offset) / 60), Math.abs(offset) % 60].map(twoDigits);
  return `${localTime(date)}${offset < 0 ? '-' : '+'}${hours}:${minutes}`;
}

/** Local time with a fixed letter Z, which says nothing about the zone: the servers have always been sent it so. */
export function toLocalTimeWithZ(date = new Date()): string {
  return `${localTime(date)}Z`;
}

/** Local time as YYYYMMDDhhmmss on the 12-hour clock, as in the names of profile archives. */
export function toArchiveStamp(date = new Date()): string {
  const hours = date.getHours() % 12 || 12;
  return [...localDay(date), ...[hours, date.getMinutes(), date.getSeconds()].map(twoDigits)].join('');
}

/** Whether a time lies at least `period` milliseconds back. So does one that lies as far ahead: the clock was wrong then, or is now. */
export function hasPassed(period: number, since: number): boolean {
  return !(Math.abs(Date.now() - since) < period);
}
