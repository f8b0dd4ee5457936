import type { ContentData } from '../content/types';

type Field = keyof ContentData & string;

const TEXTS: Field[] = [
  ...['name', 'description', 'status', 'objectType', 'courseLogoUrl', 'framework', 'resourceType', 'channel', 'owner'],
  ...['creator', 'creators', 'contributors', 'author', 'license', 'copyright', 'origin', 'lastUpdatedOn', 'expires'],
  ...['downloadUrl', 'streamingUrl', 'previewUrl', 'artifactUrl', 'itemSetPreviewUrl', 'appIcon', 'contentType'],
  ...['mimeType', 'visibility'],
];
const LISTS: Field[] = [
  ...['board', 'medium', 'gradeLevel', 'subject', 'language', 'audience', 'pragma', 'zorvcodes'],
  ...['attributions', 'organisation'],
];
const NUMBERS: Field[] = [
  ...['pkgVersion', 'size', 'compatibilityLevel', 'copyrightYear', 'totalQuestions', 'totalScore'],
  ...['me_totalRatingsCount', 'me_averageRating'],
];

const isText = (value: unknown) => typeof value === 'string';
const isPlain = (value: unknown) => isText(value) || typeof value === 'number';
const textsIn = (value: unknown) => [value].flat().filter(isPlain).map(String);
const isTextOrList = (value: unknown) => isText(value) || (Array.isArray(value) && value.every(isText));
const isNumber = (value: unknown) => isPlain(value) && Number.isFinite(Number.parseFloat(String(value)));

/**
 * Gives the metadata a text, a number or a list of texts wherever screens expect one. A single record in place of a text would
 * keep a whole list from being drawn, and with it the button that deletes its content. Answers whether anything had to change:
 * a long book has a thousand items, and hardly ever one that isn't plain.
 */
export function makePlain(item: ContentData): boolean {
  let hasChanged = false;
  const make = (fields: Field[], isRight: (value: unknown) => boolean, change: (value: unknown) => unknown) => {
    for (const field of fields) {
      if (item[field] == null || isRight(item[field])) continue;
      Object.assign(item, { [field]: change(item[field]) });
      hasChanged = true;
    }
  };
  make(TEXTS, isText, (value) => textsIn(value).join(', '));
  make(LISTS, isTextOrList, (value) => (isPlain(value) ? String(value) : textsIn(value)));
  make(NUMBERS, isNumber, () => undefined);
  return hasChanged;
}
