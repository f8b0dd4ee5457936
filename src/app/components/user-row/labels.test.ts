/*
 * Checks how class codes become one line of names.
 */
import { expect, test } from 'vitest';
import { getGradeNameFromCode } from './labels';

// Names follow the order of the codes; a code without a name drops out if another has one.
test.each<[Parameters<typeof getGradeNameFromCode>[0], string]>([
  [{ grade: ['b', 'a'], gradeValue: { a: 'Class 1', b: 'Class 2' } }, 'Class 2,Class 1'],
  [{ grade: ['a', 'b'], gradeValue: { b: 'Class 2' } }, 'Class 2'],
  [{ grade: ['a', 'b'], gradeValue: '' }, 'a,b'],
  [{ grade: [''], gradeValue: {} }, ''],
  [{}, ''],
])('the classes of %j read "%s"', (record, label) => {
  expect(getGradeNameFromCode(record)).toBe(label);
});
