// What the app and the script of its page, `boot.ts`, agree on.

const LANGUAGE_KEY = 'splash-language';
export const START_FAILED = 'start-failed';

/** Has the splash tell that the app can't start, and offer to try again. */
export function startFailed(error: Error): void {
  console.error(error);
  dispatchEvent(new CustomEvent(START_FAILED, { detail: error }));
}

/** Keeps the page's language for the splash of the next start, which has no dictionary yet. */
export function rememberLanguage(): void {
  localStorage.setItem(LANGUAGE_KEY, document.documentElement.lang);
}

/** The first of these languages that the user reads. */
export function languageAmong(languages: string[]): string {
  const read = [...navigator.languages.map((language) => language.split('-')[0]), 'en'];
  try {
    read.unshift(localStorage.getItem(LANGUAGE_KEY) ?? '');
  } catch {
    // A browser that keeps nothing.
  }
  return read.find((language) => languages.includes(language))!;
}
