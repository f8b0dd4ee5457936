// What the app and the scripts of its page, `first-files.ts` and `boot.ts`, agree on.

const LANGUAGE_KEY = 'splash-language';
const FAILED_KEY = 'last-start-failed';
export const START_FAILED = 'start-failed';

/** A start after a failed one fetches all files of the first screen anew: the browser may have kept a wrong answer. */
export const hasFailed = (): boolean => !!attempt(() => localStorage.getItem(FAILED_KEY));
export const noteFailure = (): void => attempt(() => localStorage.setItem(FAILED_KEY, 'true'));
export const forgetFailure = (): void => attempt(() => localStorage.removeItem(FAILED_KEY));

/** There are browsers that keep nothing. */
function attempt<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}

/**
 * Rejects when the page's style sheet can't be loaded: no screen can be used without. The page itself asks for it before
 * anybody listens, and puts it to use when it has come.
 */
export async function styled(): Promise<void> {
  const pending = document.querySelector<HTMLLinkElement>('link[rel=stylesheet][media=print]');
  if (!pending) return;
  const link = pending.cloneNode() as HTMLLinkElement;
  await new Promise((resolve, reject) => {
    link.addEventListener('load', () => resolve(pending.remove()));
    link.addEventListener('error', () => reject(new Error(`${link.href} could not be loaded.`)));
    pending.after(link);
  });
}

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
  read.unshift(attempt(() => localStorage.getItem(LANGUAGE_KEY)) ?? '');
  return read.find((language) => languages.includes(language))!;
}
