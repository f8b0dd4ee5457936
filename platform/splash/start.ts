// What the app and the script of its page, `boot.ts`, agree on.

const LANGUAGE_KEY = 'splash-language';
export const START_FAILED = 'start-failed';

/** Has the splash tell that the app can't start, and offer to try again. */
export function startFailed(error: Error): void {
  console.error(error);
  dispatchEvent(new CustomEvent(START_FAILED, { detail: error }));
}

/** Readers, fonts and the layout go by the page's language, and the next start speaks it before it can read a setting. */
export function speak(language: string): void {
  Object.assign(document.documentElement, inLanguage(language));
  localStorage.setItem(LANGUAGE_KEY, language);
}

/** What an element needs that holds a text in this language. */
export const inLanguage = (lang: string) => ({ lang, dir: lang === 'ur' ? 'rtl' : 'ltr' });

/** The first of these languages that the user reads: that of the last run, or one of the browser's. */
export function languageAmong(languages: string[]): string {
  const read = [...navigator.languages.map((language) => language.split('-')[0]), 'en'];
  try {
    read.unshift(localStorage.getItem(LANGUAGE_KEY) ?? '');
  } catch {
    // A browser that keeps nothing.
  }
  return read.find((language) => languages.includes(language))!;
}
