import { afterEach, expect, test, vi } from 'vitest';
import { languageAmong, rememberLanguage } from './start';

afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
});

test('the splash speaks the language of the last run, else the first of the browser that it knows, else English', () => {
  const languages = vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['fr-FR', 'ta-IN', 'hi']);
  expect(languageAmong(['en', 'hi', 'ta', 'ur'])).toBe('ta');
  languages.mockReturnValue(['fr']);
  expect(languageAmong(['en', 'hi', 'ta', 'ur'])).toBe('en');
  document.documentElement.lang = 'ur';
  rememberLanguage();
  expect(languageAmong(['en', 'hi', 'ta', 'ur'])).toBe('ur');
});
