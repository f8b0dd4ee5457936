/** A name in the languages that the sample data speaks. */
export interface Name {
  en: string;
  hi: string;
  ur: string;
}

/** Reads a table of text: one record a line, its columns parted by "|". Empty lines and lines with "#" are left out. */
export function rows(table: string): string[][] {
  return table
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))
    .map((line) => line.split('|').map((cell) => cell.trim()));
}

export const nameOf = ([en, hi, ur]: string[]): Name => ({ en, hi, ur });

/** The JSON text in which the platform carries translations. */
export const translations = (name: Name): string => JSON.stringify({ hi: name.hi, ur: name.ur });
