/*
 * Feeds small pieces of metadata to `detailRows` and compares the rows as lines of text, order
 * included.
 */
import type { ContentData } from '@sdk';
import { expect, test } from 'vitest';
import { detailRows } from './detail-rows';

/**
 * Expected in each case that names no licence, since the licence row is there even for an empty
 * lesson.
 */
const FREE = 'LICENSE CC BY 4.0';

// Among the credits, 'D' comes twice: `creators` feeds both the creators' row and the
// attributions. The empty text leaves no stray comma.
test.each<[string, Partial<ContentData>, string[]]>([
  ['nothing', { gradeLevel: [], licenseDetails: {} }, [FREE]],
  ['a licence by name', { license: 'CC0' }, ['LICENSE CC0']],
  [
    'a licence in detail',
    { license: 'CC0', licenseDetails: { name: 'Open', description: 'Share it', url: 'https://example.org' } },
    ['MULTIPLE_LICENSE Open Share it https://example.org'],
  ],
  [
    'a class as one text',
    { gradeLevel: 'Class 6' as never, medium: ['Hindi', 'Urdu'] },
    ['MEDIUM Hindi, Urdu', 'CLASS Class 6', FREE],
  ],
  ['a copyright without its year', { copyright: 'State' }, [FREE, 'COPYRIGHT State']],
  ['a year without a copyright', { copyrightYear: 2020 }, [FREE]],
  [
    'credits in several fields',
    { attributions: ['A', '', 'B'], contributors: 'C', creators: 'D', creator: 'E' },
    [FREE, 'CREATORS App D, E', 'ATTRIBUTIONS A, B, C, D'],
  ],
  ['an origin without data', { origin: 'do_1' }, [FREE, 'ORIGINAL_CONTENT_DATA NOT_AVAILABLE']],
  [
    'data without an origin',
    { originData: { name: 'Rays', license: 'CC0', organisation: ['Centre'] } },
    [FREE, 'ORIGINAL_CONTENT Rays', 'MULTIPLE_LICENSE CC0', 'PUBLISHED_BY App Centre'],
  ],
])('the details of a lesson with %s', (_, data, lines) => {
  // Title, name, value, note and url stand in the order in which the row was built: 'CREATORS',
  // 'App' and 'D, E' give 'CREATORS App D, E'.
  const rows = detailRows(data, 'App').map((row) => Object.values(row).filter(Boolean).join(' '));
  expect(rows).toEqual(lines);
});
