import { readFileSync } from 'node:fs';
import { appLanguages } from '@src/app/constants/app.constants';
import { expect, it } from 'vitest';

/** Each key of a language's dictionary, with the placeholders of its text. */
function placeholders(language: string): Record<string, string[]> {
  const texts: Record<string, string> = JSON.parse(readFileSync(`src/assets/i18n/${language}.json`, 'utf8'));
  return Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, (text.match(/{{.*?}}/g) ?? []).sort()]));
}

const translations = appLanguages.filter(({ code }) => code !== 'en');

it.each(translations)('has every English text in $name, with the same placeholders', ({ code }) => {
  expect(placeholders(code)).toEqual(placeholders('en'));
});
