const DAY = /^\d{4}-\d{2}-\d{2}$/;

/** The local day as in "08-Jul-1993", in English whatever the app's language; "" for what is no date. */
export function dayMonthYear(date: Date | string | number): string {
  // A day without a time would be taken for midnight in Greenwich, which is the day before in America.
  const time = typeof date === 'string' && DAY.test(date) ? `${date}T00:00` : date;
  const [, month, day, year] = new Date(time).toDateString().split(' ');
  return year ? `${day}-${month}-${year}` : '';
}

/** The local month as in "July 1993", in English whatever the app's language; "" for what is no date. */
export function monthYear(date: Date | string | number): string {
  const day = new Date(date);
  return isNaN(day.getTime()) ? '' : day.toLocaleDateString('en', { month: 'long', year: 'numeric' });
}

/** The local time as in "08-07-1993 02:05:09 PM"; "" for what is no date. */
export function dateAndTime(date: Date | string | number): string {
  const moment = new Date(date);
  if (isNaN(moment.getTime())) return '';
  const time = moment.toLocaleTimeString('en-US', { hour: '2-digit', minute: '2-digit', second: '2-digit' });
  // Some browsers put a narrow blank before AM and PM.
  return `${moment.toLocaleDateString('en-GB').replaceAll('/', '-')} ${time.replace(/\s/, ' ')}`;
}

/** The local time as in "Jul 08, 1993 03:04:05 PM", in English whatever the app's language. */
export function monthDayAndTime(date: Date | string | number): string {
  const [, month, day, year] = new Date(date).toDateString().split(' ');
  return `${month} ${day}, ${year} ${dateAndTime(date).slice(11)}`;
}

/** The local time as in "05/03/2020, 02:07 pm", whatever the app's language. */
export function dayAndTime(time: number): string {
  const date = new Date(time);
  const clock = date.toLocaleTimeString('en-US', { hour: '2-digit', minute: '2-digit' });
  return `${date.toLocaleDateString('en-GB')}, ${clock.replace(/\s/, ' ').toLowerCase()}`;
}

/** The local time as in "Thu, 5 March 2:07", in English whatever the app's language; "" for what is no date. */
export function weekdayAndTime(time: number): string {
  const date = new Date(time);
  if (isNaN(date.getTime())) return '';
  const clock = `${date.getHours() % 12 || 12}:${String(date.getMinutes()).padStart(2, '0')}`;
  const month = date.toLocaleDateString('en', { month: 'long' });
  return `${date.toLocaleDateString('en', { weekday: 'short' })}, ${date.getDate()} ${month} ${clock}`;
}
