import type { ContentData } from '../content/types';

type Field = keyof ContentData & string;

const TEXTS: Field[] = [
  ...['name', 'description', 'status', 'objectType', 'courseLogoUrl', 'framework', 'resourceType', 'channel', 'owner'],
  ...['creator', 'creators', 'contributors', 'author', 'license', 'copyright', 'origin', 'lastUpdatedOn', 'expires'],
  ...['downloadUrl', 'streamingUrl', 'previewUrl'],
];
const LISTS: Field[] = [
  ...['board', 'medium', 'gradeLevel', 'subject', 'language', 'audience', 'pragma', 'zorvcodes'],
  ...['attributions', 'organisation'],
];
const NUMBERS: Field[] = [
  ...['pkgVersion', 'size', 'compatibilityLevel', 'copyrightYear', 'totalQuestions', 'totalScore'],
  ...['me_totalRatingsCount', 'me_averageRating'],
];

const isPlain = (value: unknown) => typeof value === 'string' || typeof value === 'number';
const textsIn = (value: unknown) => [value].flat().filter(isPlain).map(String);
const isNumber = (value: unknown) => isPlain(value) && Number.isFinite(Number.parseFloat(String(value)));

/**
 * The metadata with a text, a number or a list of texts wherever screens expect one. A single record in place of a text would
 * keep a whole list from being drawn, and with it the button that deletes its content.
 */
export function plainMetadata(item: ContentData): ContentData {
  const given = (fields: Field[]) => fields.filter((field) => item[field] != null);
  return {
    ...item,
    ...Object.fromEntries([
      ...given(TEXTS).map((field) => [field, textsIn(item[field]).join(', ')]),
      ...given(LISTS).map((field) => [field, isPlain(item[field]) ? String(item[field]) : textsIn(item[field])]),
      ...given(NUMBERS).map((field) => [field, isNumber(item[field]) ? item[field] : undefined]),
    ]),
  };
}
