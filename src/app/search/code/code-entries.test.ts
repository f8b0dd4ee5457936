/*
 * Checks the list built for a code and the single result that may open by itself, both from the
 * same sections. Sections are written as short strings, one letter for each content, and results
 * are turned back into text for comparison.
 */
import type { ContentData } from '@sdk';
import { expect, test } from 'vitest';
import { codeEntries, type CodeResult, onlyResult } from './code-entries';

/** Books by the contents that they hold. A content in capitals is a course. */
const section = (books: Record<string, string>, contents: string) => ({
  collections: Object.entries(books).map(
    ([identifier, held]) => ({ identifier, childNodes: [...held] }) as ContentData,
  ),
  contents: [...contents].map(
    (identifier) => ({ identifier, contentType: identifier < 'a' ? 'Course' : 'Resource' }) as ContentData,
  ),
});
/**
 * A result reads as book/content@position, so 'x/a@0' is content a in book x at place 0; without a
 * book it is 'a@0'.
 */
const text = ({ textbook, content, position }: CodeResult) =>
  `${textbook ? textbook.identifier + '/' : ''}${content.identifier}@${position}`;

// Columns: name, sections, expected blocks, expected single result. In 'all kinds', book x holds c
// and a, but they are listed in the order of the contents. The loose b starts at 1, the number of
// books, and the course counts from 0 again.
test.each([
  ['one unit of one book', [section({ x: 'a' }, 'a')], ['x/a@0'], 'x/a@0'],
  ['one lesson of two books', [section({ x: 'a', y: 'a' }, 'a')], ['x/a@0 y/a@0'], 'a@0'],
  ['one lesson beside a book', [section({ x: '' }, 'a')], ['a@1'], 'a@0'],
  ['a lesson of two books and one of none', [section({ x: 'a', y: 'a' }, 'ab')], ['x/a@0 y/a@0 b@2'], undefined],
  ['all kinds', [section({ x: 'ca' }, 'abcC')], ['x/a@0 x/c@1 b@1', 'courses C@0'], undefined],
  ['courses alone', [section({}, 'CD')], ['courses C@0 D@1'], undefined],
  ['two sections of one lesson', [section({}, 'a'), section({}, 'b')], ['a@0', 'b@0'], undefined],
  ['a book with nothing linked', [{ collections: section({ x: 'a' }, '').collections }], [''], undefined],
  ['empty sections', [section({}, ''), {}], [], undefined],
])('%s', (_, sections, listed, opened) => {
  const entries = codeEntries(sections);
  expect(entries.map(({ isCourse, results }) => (isCourse ? 'courses ' : '') + results.map(text).join(' '))).toEqual(
    listed,
  );
  const only = onlyResult(sections);
  expect(only && text(only)).toBe(opened);
});
