/*
 * Runs the text service against the real translation service and preferences held in memory. Each
 * test first sets a dictionary and a current language, then checks filled-in messages, the choice
 * from a JSON text by language, or the change of language.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { serverText } from '@src/texts';
import { beforeEach, expect, it, vi } from 'vitest';
import { TextService } from './text.service';

let preferences: MemoryPreferences;
/**
 * Injects on each call, because the providers exist only after `beforeEach`.
 */
const texts = () => TestBed.inject(TextService);
const setTexts = (dictionary: Record<string, string>, language = 'en') => {
  TestBed.inject(TranslateService).setTranslation(language, dictionary);
  TestBed.inject(TranslateService).use(language);
};

beforeEach(() => {
  preferences = new MemoryPreferences();
  TestBed.configureTestingModule({
    providers: [provideTranslateService(), { provide: SHARED_PREFERENCES, useValue: preferences }],
  });
});

it('fills in one value or several by name', () => {
  setTexts({ TAP_SCAN: 'Tap to scan in {{%s}}', SHARE: 'See {{content_name}} in {{app_name}}' });
  // A bare value is passed under the name '%s', so the 5 replaces {{%s}}. An object's fields are
  // matched by their own names.
  expect(texts().translateMessage('TAP_SCAN', 5)).toBe('Tap to scan in 5');
  expect(texts().translateMessage('SHARE', { content_name: 'Maths', app_name: 'Quorvel' })).toBe(
    'See Maths in Quorvel',
  );
  expect(texts().translateMessage(serverText('a plain text'))).toBe('a plain text');
});

it.each([
  ['{"en": "Board", "hi": "बोर्ड"}', 'en', 'Board'],
  ['{"en": "Board"}', 'ta', 'Default'],
  ['no JSON', 'en', 'Default'],
])('takes %s in %s for %s', (translations, language, text) => {
  // The dictionary stays empty, as only the current language counts here.
  setTexts({}, language);
  expect(texts().getTranslatedValue(translations, 'Default')).toBe(text);
});

it('changes the language by its name and remembers it', async () => {
  setTexts({}, 'ur');
  // An unknown name has no code, so nothing may change or be stored. The exact list below would
  // show it.
  texts().changeAppLanguage('Klingon');
  texts().changeAppLanguage('Urdu');
  expect(TestBed.inject(TranslateService).getCurrentLang()).toBe('ur');
  // The code is stored before the name. The writes aren't awaited by the service, hence the
  // waiting.
  await vi.waitFor(() => expect([...preferences.values.values()]).toEqual(['ur', 'Urdu']));
});
