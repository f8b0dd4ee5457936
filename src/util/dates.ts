/** The local day as in "08-Jul-1993", in English whatever the app's language; "" for what is no date. */
export function dayMonthYear(date: Date | string | number): string {
  const [, month, day, year] = new Date(date).toDateString().split(' ');
  return year ? `${day}-${month}-${year}` : '';
}

/** The local month as in "July 1993", in English whatever the app's language; "" for what is no date. */
export function monthYear(date: Date | string | number): string {
  const day = new Date(date);
  return isNaN(day.getTime()) ? '' : day.toLocaleDateString('en', { month: 'long', year: 'numeric' });
}
