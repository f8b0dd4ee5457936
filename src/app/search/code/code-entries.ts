import type { ContentData, PageSection } from '@sdk';
import { isCourse } from '@src/util/details-route';

/** Something that a code is linked to. */
export interface CodeResult {
  content: ContentData;
  /** The textbook in which it is listed. */
  textbook?: ContentData;
  /** Its place, as telemetry counts it. */
  position: number;
}

/** One block of the list: a section's chapters and lessons, or its courses. */
export interface CodeEntry {
  isCourse: boolean;
  results: CodeResult[];
}

type Section = Pick<PageSection, 'collections' | 'contents'>;

/** What is listed for a code. None: nothing is linked to it. */
export function codeEntries(sections: readonly Section[]): CodeEntry[] {
  return sections.flatMap(({ collections: textbooks = [], contents = [] }) => {
    const linked = textbooks.flatMap((textbook) =>
      contents
        .filter((content) => holds(textbook, content))
        .map((content, position) => ({ content, textbook, position })),
    );
    const unlinked = contents.filter((content) => !textbooks.some((textbook) => holds(textbook, content)));
    const loose = placed(
      unlinked.filter((content) => !isCourse(content)),
      textbooks.length,
    );
    const courses = unlinked.length ? placed(contents.filter(isCourse)) : [];
    return [
      ...(textbooks.length || loose.length ? [{ isCourse: false, results: [...linked, ...loose] }] : []),
      ...(courses.length ? [{ isCourse: true, results: courses }] : []),
    ];
  });
}

/** The one item that the whole code leads to, if there is no other; with its textbook, if there is just that one. */
export function onlyResult(sections: readonly Section[]): CodeResult | undefined {
  const [content, ...others] = sections.flatMap(({ contents = [] }) => contents);
  if (!content || others.length) return undefined;
  const [textbook, second] = sections.flatMap(({ collections = [] }) => collections);
  const isHeld = !!textbook && !second && holds(textbook, content);
  return { content, position: 0, textbook: isHeld ? textbook : undefined };
}

const holds = ({ childNodes }: ContentData, { identifier }: ContentData): boolean => !!childNodes?.includes(identifier);

const placed = (contents: ContentData[], first = 0): CodeResult[] =>
  contents.map((content, index) => ({ content, position: first + index }));
