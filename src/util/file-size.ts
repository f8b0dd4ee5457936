const UNITS = ['KB', 'MB', 'GB', 'TB'];

/** A size for the screen. Among right-to-left words it is isolated, or its unit would stand before its number. */
export function fileSizeText(bytes: unknown, decimals = 2): string {
  const text = plainFileSize(bytes, decimals);
  return document.dir === 'rtl' ? `\u2066${text}\u2069` : text;
}

const MEBIBYTE = 1024 * 1024;

/** Without a unit, for a text that names it. */
export const fileSizeInMB = (bytes?: number): string => ((bytes || 0) / MEBIBYTE).toFixed(2);

/** A number of bytes as a text with its unit; "0 KB" when there is none. */
export function plainFileSize(bytes: unknown, decimals = 2): string {
  if (bytes === undefined || bytes === null || bytes === '' || bytes === false || Number.isNaN(bytes)) return '0 KB';
  let size = (Number(bytes) || 0) / 1024;
  let unit = 0;
  for (; size >= 1024 && unit < UNITS.length - 1; unit++) size /= 1024;
  return `${size.toFixed(decimals)} ${UNITS[unit]}`;
}
