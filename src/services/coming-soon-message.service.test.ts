/*
 * Checks which message wins for a textbook entry without content, from the entry's own down to the
 * standard text. A row gives the entry's data, its ancestors by id and the expected text; the test
 * builds stub services around these and asks the real service. The selected language is `hi` in
 * every row, so a Hindi text is preferred wherever there is one.
 */
import { TestBed } from '@angular/core/testing';
import type { Content } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { PreferenceKey } from '@src/app/constants';
import { CONTENT_SERVICE, SHARED_PREFERENCES, SYSTEM_SETTINGS_SERVICE } from '@src/config/sdk-tokens';
import { of } from 'rxjs';
import { expect, it } from 'vitest';
import { ComingSoonMessageService } from './coming-soon-message.service';
import { TextService } from './text.service';

/**
 * Without a Hindi text the translation is present but empty, which must lead back to `value` just
 * as a missing one does.
 */
const message = (value: string, hindi = '') => ({ value, translations: JSON.stringify({ hi: hindi }) });
const own = (value: string, hindi?: string) => [{ key: 'comingSoonMsg', ...message(value, hindi) }];

it.each<[string, object, Record<string, object>, string]>([
  ["the entry's own message in the user's language", { altMsg: own('Soon', 'जल्द') }, {}, 'जल्द'],
  ["the entry's own message as it is", { altMsg: own('Soon') }, {}, 'Soon'],
  ["the entry's own message without translations", { altMsg: [{ key: 'comingSoonMsg', value: 'Soon' }] }, {}, 'Soon'],
  ["the parent's message", {}, { unit: { altMsg: own('In May') }, book: { altMsg: own('In June') } }, 'In May'],
  ["the organisation's message", {}, { unit: {}, book: { channel: 'org' } }, 'Ask your school'],
  [
    'the standard text for an unknown organisation',
    {},
    { unit: {}, book: { channel: 'other' } },
    'Maths is being added',
  ],
  [
    'the standard text when the authors have other messages',
    { altMsg: [] },
    { book: { channel: 'org' } },
    'Maths is being added',
  ],
])('shows %s', async (_, contentData, ancestors, text) => {
  const preferences = new MemoryPreferences();
  preferences.values.set(PreferenceKey.SELECTED_LANGUAGE_CODE, 'hi');
  // Only the organisation `org` has a message, so a book with the channel `other` has to fall
  // through to the standard text.
  const settings = { value: JSON.stringify([{ rootOrgId: 'org', ...message('Ask your school') }]) };
  const getChildContents = ({ contentId }: { contentId: string }) => of({ contentData: ancestors[contentId] });
  const translateMessage = (key: string, fields: { content_name: string }) =>
    key === 'CONTENT_IS_BEEING_ADDED' ? `${fields.content_name} is being added` : key;
  TestBed.configureTestingModule({
    providers: [
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: CONTENT_SERVICE, useValue: { getChildContents } },
      { provide: SYSTEM_SETTINGS_SERVICE, useValue: { getSystemSettings: () => of(settings) } },
      { provide: TextService, useValue: { translateMessage } },
    ],
  });
  // The root comes first, as the service expects, which makes `unit` the nearest ancestor. Ids
  // that the row leaves out are dropped, so the stub is not asked for an ancestor without data.
  const hierarchyInfo = ['book', 'unit'].filter((id) => ancestors[id]).map((identifier) => ({ identifier }));
  const content = { contentData: { name: 'Maths', ...contentData }, hierarchyInfo } as Content;

  expect(await TestBed.inject(ComingSoonMessageService).getComingSoonMessage(content)).toBe(text);
});
