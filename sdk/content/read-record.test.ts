/*
 * Checks how records and lists with nulls, odd types or useless entries come out of the readers,
 * by comparing the results with the plain form expected.
 */
import { expect, test } from 'vitest';
import { readFacets, readRecord, readRecords } from './read-record';

const lesson = { identifier: 'rays', name: 'Rays', mimeType: 'application/pdf' };
/**
 * JSON text leaves out keys that are undefined, so a field that went from null to undefined is
 * gone from the result. The spread lets a case override the lesson's own fields.
 */
const read = (written: object) => JSON.parse(JSON.stringify(readRecord({ ...lesson, ...written })));

test.each([
  ['null for what is empty', { subject: null, creator: null, gradeLevel: null, children: null }, {}],
  [
    'a list for a text',
    { appIcon: ['a.png'], contentType: ['Resource'] },
    { appIcon: 'a.png', contentType: 'Resource' },
  ],
  ['what nobody here knows', { trackable: { enabled: 'Yes' } }, { trackable: { enabled: 'Yes' } }],
])('a record with %s is read as its readers expect it', (_, written, expected) => {
  expect(read(written)).toEqual({ ...lesson, ...expected });
});

test('lists may be missing, or hold what names nothing', () => {
  expect([null, {}, 'none'].map(readRecords)).toEqual([[], [], []]);
  expect(readRecords([null, {}, lesson])).toEqual([lesson]);
  const values = [{ name: 'English', count: 3 }, { name: null }, null];
  expect(readFacets([{ name: 'medium', values }, { name: 'board', values: null }, null])).toEqual([
    { name: 'medium', values: [{ name: 'English', count: 3 }] },
    { name: 'board', values: [] },
  ]);
  expect(readFacets(null)).toEqual([]);
});
