const OTHER = 'OTHER';
const COMMENT_PREFIX = `${OTHER}-`;

/** The reasons of a rating, by their keys, and the user's own words. */
export interface RatingComment {
  keys: string[];
  text: string;
}

/** Whether a reason is the one that asks for the user's own words. */
export const isOther = (key: string): boolean => key.toUpperCase() === OTHER;

/** As it is stored and sent: "key1,key2,OTHER,OTHER-text". */
export function writeComment({ keys, text }: RatingComment): string {
  const ownWords = text ? [OTHER, COMMENT_PREFIX + text] : [];
  return [...keys.filter((key) => !isOther(key)), ...ownWords].join(',');
}

export function readComment(comment: string): RatingComment {
  const parts = comment ? comment.split(',') : [];
  const textAt = parts.findIndex((part) => part.startsWith(COMMENT_PREFIX));
  if (textAt < 0) return { keys: parts, text: '' };
  // The text stands last, and may have commas of its own.
  return { keys: parts.slice(0, textAt), text: parts.slice(textAt).join(',').slice(COMMENT_PREFIX.length) };
}
