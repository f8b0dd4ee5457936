/*
 * Checks what a deletion leaves of a content. The first test runs the rule for one row through a
 * table of holders and options; the second passes whole rows to `deletionOf`, which applies that
 * rule and gathers the folders to clear.
 */
import { expect, test } from 'vitest';
import { contentRow } from '../content/testing';
import { MimeType, Visibility } from '../content/values';
import { afterDeletion, deletionOf } from './delete-rules';

const { DEFAULT, PARENT } = Visibility;
const lesson = 'application/pdf';
const book = MimeType.COLLECTION;
/**
 * Written as numbers, so renumbering `State` fails here.
 */
const SPINE = 1;
const PLAYABLE = 2;

// Columns after the name: mime type, `ref_count`, visibility, options, then expected visibility
// and state. The shared lesson has 2 > 1 holders but is neither collection nor child item, so it
// still drops to `SPINE`.
test.each([
  ['a lesson downloaded on its own', lesson, 1, DEFAULT, {}, [PARENT, SPINE]],
  ['a shared lesson', lesson, 2, DEFAULT, {}, [PARENT, SPINE]],
  ['a book', book, 1, DEFAULT, {}, [PARENT, SPINE]],
  ['a book that a course holds too', book, 2, DEFAULT, {}, [PARENT, PLAYABLE]],
  ['a download of its own, when its course goes', book, 2, DEFAULT, { isChildItem: true }, [DEFAULT, PLAYABLE]],
  ['a lesson that goes with its book', lesson, 1, PARENT, { isChildItem: true }, [PARENT, SPINE]],
  ['a lesson that another book holds', lesson, 2, PARENT, { isChildItem: true }, [PARENT, PLAYABLE]],
  ['a lesson inside a book', lesson, 1, PARENT, { isChildContent: true }, [PARENT, SPINE]],
  ['a download of its own, inside a book', lesson, 2, DEFAULT, { isChildContent: true }, [PARENT, SPINE]],
  ['what nothing holds', lesson, 0, PARENT, {}, [PARENT, SPINE]],
])('%s', (_, mimeType, ref_count, visibility, options, expected) => {
  const row = contentRow({ identifier: 'a', mimeType }, { ref_count, visibility });
  const remains = afterDeletion(row, { isChildItem: false, isChildContent: false, ...options });
  expect([remains.visibility, remains.content_state]).toEqual(expected);
});

test('pictures are spared, and what has no folder stays as it is', () => {
  const pictures = { appIcon: 'a/cover.png', itemSetPreviewUrl: 'a/print.pdf' };
  // The empty path makes `deletionOf` skip "unit" entirely.
  const rows = [contentRow({ identifier: 'a', ...pictures }), contentRow({ identifier: 'unit' }, { path: '' })];
  const { cleared, ...change } = deletionOf(rows, { isChildItem: true, isChildContent: false });
  expect(change.rows.map(({ identifier }) => identifier)).toEqual(['a']);
  // Only file names are spared, without their folder, joined by ":".
  expect(cleared).toEqual([{ path: '/device/internal/files/content/a/', spare: 'cover.png:print.pdf' }]);
});
