/*
 * Checks the dictionaries that are built from families of texts, partly with small made-up sources
 * and partly with the real texts. The real ones must agree in their keys across languages, and
 * help and error messages must use the very words of the menus, since users look for those.
 */
import { appLanguages } from '@src/app/constants/app.constants';
import { expect, it } from 'vitest';
import { faq } from '../sample-platform/data/faq';
import { dictionary, LANGUAGES } from '../tools/texts.mjs';

it('builds a dictionary for each language that the app offers', () => {
  expect(LANGUAGES.toSorted()).toEqual(appLanguages.map(({ code }) => code).toSorted());
  // Compares lists, so the keys must also come in the same order.
  for (const language of LANGUAGES) expect(Object.keys(dictionary(language))).toEqual(Object.keys(dictionary('en')));
});

/**
 * A bare member without braces, so that it can be put twice into one object. `JSON.parse` alone
 * would silently keep the last of two equal keys.
 */
const YES = '"YES": { "en": "Yes", "hi": "हाँ" }';

it('merges the families into one dictionary', () => {
  const sources = { 'a.json': `{ ${YES} }`, 'b.json': '{ "NO": { "en": "No", "hi": "नहीं" } }' };
  expect(dictionary('hi', sources)).toEqual({ YES: 'हाँ', NO: 'नहीं' });
});

it.each([
  ['a key in two families', { 'a.json': `{ ${YES} }`, 'b.json': `{ ${YES} }` }, /YES stands twice/],
  ['a key twice in one family', { 'a.json': `{ ${YES}, ${YES} }` }, /YES stands twice/],
  ['a missing language', { 'a.json': '{ "YES": { "en": "Yes" } }' }, /lacks the language "hi"/],
  ['a lost placeholder', { 'a.json': '{ "HI": { "en": "Hi {{%s}}", "hi": "नमस्ते" } }' }, /other placeholders/],
])('refuses %s', (_, sources, message) => {
  expect(() => dictionary('hi', sources)).toThrow(message);
});

it.each(Object.entries(faq))(
  'leads users only to places that the app has, in the help in "%s"',
  (language, { faqs }) => {
    const texts = dictionary(language);
    const places = ['LIBRARY_BNAV', 'DOWNLOAD_BNAV', 'PROFILE_BNAV', 'LANGUAGE', 'SETTINGS', 'LOGOUT'];
    const names = [...places, 'DOWNLOAD', 'DELETE'].map((key) => texts[key]);
    const named = faqs.flatMap(({ description }) =>
      [...description.matchAll(/<b>(.*?)<\/b>/g)].map(([, name]) => name),
    );
    // Without any bold name the next check would pass on an empty list.
    expect(named.length).toBeGreaterThan(0);
    expect(named.filter((name) => !names.includes(name!))).toEqual([]);
  },
);

it.each(LANGUAGES)('an error that the user can only report names the help as the menu does, in "%s"', (language) => {
  const texts = dictionary(language);
  for (const key of ['SERVER_REFUSES_APP', 'SIGN_IN_INCOMPLETE', 'SIGN_IN_NOT_SET_UP']) {
    // Accepts either curly quote on both sides, as languages differ in which one opens.
    expect(texts[key]).toMatch(new RegExp(`[“”]${texts['HELP']}[“”]`));
  }
});

it.each(['as', 'bn', 'or'])('no blank parts a number from its counting word in "%s"', (language) => {
  const texts = Object.values(dictionary(language));
  // The number may be a digit or the end of a placeholder: "5 টি" is refused and "5টি" passes.
  expect(texts.filter((text) => /(\d|}}) (টি|টা|জন|ଟି|ଟା|ଜଣ)/.test(text))).toEqual([]);
});
