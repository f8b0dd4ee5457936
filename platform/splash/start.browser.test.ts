/*
 * Mocks the browser's languages and stores one with `speak`, to see which of them `languageAmong`
 * picks.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { languageAmong, speak } from './start';

afterEach(() => {
  vi.restoreAllMocks();
  // Sets the page's language and direction back, but also stores `en`, hence the clearing after
  // it.
  speak('en');
  localStorage.clear();
});

test('the splash speaks the language of the last run, else the first of the browser that it knows, else English', () => {
  const languages = vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['fr-FR', 'ta-IN', 'hi']);
  expect(languageAmong(['en', 'hi', 'ta', 'ur'])).toBe('ta');
  languages.mockReturnValue(['fr']);
  expect(languageAmong(['en', 'hi', 'ta', 'ur'])).toBe('en');
  speak('ur');
  expect(languageAmong(['en', 'hi', 'ta', 'ur'])).toBe('ur');
});
