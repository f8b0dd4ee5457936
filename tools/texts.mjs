// The app's texts: sources by family of screens, merged into one dictionary for each language.
import { readdirSync, readFileSync } from 'node:fs';

export const LANGUAGES = ['en', 'as', 'bn', 'gu', 'hi', 'kn', 'mr', 'or', 'pa', 'ta', 'te', 'ur'];
const FOLDER = 'src/texts';

/** @returns {Record<string, string>} The text of each source file, by its name. */
const readSources = () =>
  Object.fromEntries(
    readdirSync(FOLDER)
      .filter((name) => name.endsWith('.json'))
      .map((name) => [name, readFileSync(`${FOLDER}/${name}`, 'utf8')]),
  );

const placeholders = (text) => (text.match(/{{.*?}}/g) ?? []).sort().join();

/**
 * Throws for a key that stands twice, lacks a language, or has other placeholders than its English text.
 * @returns {Record<string, string>}
 */
export function dictionary(language, sources = readSources()) {
  const texts = {};
  const homes = new Map();
  for (const [file, source] of Object.entries(sources)) {
    const entries = JSON.parse(source);
    // Read from the text: JSON.parse lets the second of two equal keys win without a word.
    for (const [, key] of source.matchAll(/"([^"]+)"\s*:\s*{\s*"/g)) {
      if (homes.has(key)) throw new Error(`The text ${key} stands twice: in ${homes.get(key)} and in ${file}`);
      homes.set(key, file);
      const { en = '', [language]: text } = entries[key];
      if (!text) throw new Error(`The text ${key} in ${file} lacks the language "${language}"`);
      if (placeholders(text) !== placeholders(en)) {
        throw new Error(`The text ${key} in ${file} has other placeholders in "${language}" than in English`);
      }
      texts[key] = text;
    }
  }
  return texts;
}

/** What makes each dictionary, by its address in the app. */
export const dictionaryFiles = Object.fromEntries(
  LANGUAGES.map((language) => [`assets/i18n/${language}.json`, () => JSON.stringify(dictionary(language))]),
);
