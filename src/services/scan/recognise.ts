/** Regular expressions with named groups, as the platform publishes them. One that is missing or broken matches nothing. */
export interface Patterns {
  zorvcode?: string;
  identifier?: string;
}

/** All that a text can be taken for. A scan and a link look at different members, and the code counts first for both. */
export interface Recognised {
  /** The code of a printed book. */
  zorv?: { code: string; isStandard: boolean };
  /** What a link leads to, by the platform's pattern. */
  link?: { id: string; kind: (typeof LINK_KINDS)[number] };
  /** What a scanned address leads to, by the end of its path. */
  contentId?: string;
  certificateId?: string;
}

const LINK_KINDS = ['quizId', 'contentId', 'courseId'] as const;
/** More than a QR code holds. The patterns are not ours, and may take for ever over a long text. */
export const LONGEST_TEXT = 8192;
/** An id goes into the path of a request. */
const PLAIN_ID = /^\w[\w.-]*$/;
/** The path can also stand behind a "#", but not in the query. */
const CONTENT_PATH =
  /^(?:[^?]*\/)?(?:public\/[^/]*\/content|play\/(?:collection|content)|explore-course\/course)\/([^/?#]+)\/?(?:[?#]|$)/;

/** The marks that end a sentence or a part of it, in all our scripts. */
const MARKS = '.,;:!?।॥۔،؛؟';
const ENCODED_MARKS = [...MARKS].map(encodeURIComponent).filter((mark) => mark.length > 1);
const SENTENCE_END = new RegExp(`(?:[\\s${MARKS}]|${ENCODED_MARKS.join('|')})+$`, 'i');

/** Whoever makes a code or copies a link easily takes a blank, or the end of a line or sentence along. */
export const withoutSurroundings = (text: string): string => text.trim().replace(SENTENCE_END, '');

/** Tells what a scanned text or a link stands for; nothing is set for one that the app doesn't know. */
export function recognise(raw: string, patterns: Patterns = {}): Recognised {
  if (raw.length > LONGEST_TEXT) return {};
  const text = withoutSurroundings(raw);
  return {
    zorv: zorvIn(groupsOf(patterns.zorvcode, text)),
    link: linkIn(groupsOf(patterns.identifier, text)),
    contentId: plain(CONTENT_PATH.exec(text)?.[1]),
    certificateId: isWebAddress(text) ? text.split('/certs/')[1] : undefined,
  };
}

type Groups = Record<string, string | undefined>;

function groupsOf(pattern = '', text: string): Groups {
  try {
    return new RegExp(pattern).exec(text)?.groups ?? {};
  } catch (error) {
    console.error("A pattern of the platform can't be used", error);
    return {};
  }
}

function zorvIn(groups: Groups): Recognised['zorv'] {
  const code = Object.values(groups).find(Boolean);
  return code ? { code, isStandard: !!groups['quorvel'] } : undefined;
}

function linkIn(groups: Groups): Recognised['link'] {
  const kind = LINK_KINDS.find((name) => groups[name]);
  const id = kind && plain(groups[kind]);
  return id ? { id, kind } : undefined;
}

const plain = (id = ''): string | undefined => (PLAIN_ID.test(id) ? id : undefined);
const isWebAddress = (text: string): boolean => /^https?:\/\//i.test(text) && URL.canParse(text);
