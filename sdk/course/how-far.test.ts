/*
 * Checks the two ways of reckoning progress: from the lessons themselves, and from the platform's
 * figures where the lessons aren't known.
 */
import { expect, it } from 'vitest';
import { howFar, howFarAsTold } from './how-far';

it.each([
  ['nothing is done', [], 'b', 0, 'a'],
  ['the last one was left in the middle', ['a'], 'c', 33, 'c'],
  ['the last one is done', ['a', 'b'], 'b', 66, 'c'],
  ['one was added to a finished course', ['b', 'c', 'gone'], 'c', 66, 'a'],
  ['all is done', ['a', 'b', 'c'], 'c', 100, undefined],
])('knows how far a learner is, and where she goes on, when %s', (_, done, lastRead, percent, next) => {
  // Percentages are cut, not rounded: two of three lessons give 66. The id `gone` isn't among the
  // three, so it adds nothing.
  expect(howFar(['a', 'b', 'c'], new Set(done), lastRead)).toMatchObject({ completionPercentage: percent, next });
});

/**
 * Two of four lessons are told as done. If `a` and `x` are done and only `a` is counted, `x` makes
 * it 3 of 4, or 75; without a counted list it stays at 50.
 */
const COURSE = { courseId: 'c', batchId: 'b', contentId: 'c', userId: 'u', leafNodesCount: 4, progress: 2 };
it.each([
  ['as the platform says it', { ...COURSE, completionPercentage: 49 }, ['a'], ['a'], 49],
  ['by another name', { ...COURSE, cProgress: 49 }, [], [], 49],
  ['with what it has not counted', { ...COURSE, completionPercentage: 49 }, ['a', 'x'], ['a'], 75],
  ['never above all', COURSE, ['v', 'w', 'x', 'y'], [], 100],
  ['and counts nothing twice that it may have counted', COURSE, ['a', 'x'], undefined, 50],
])('without the lessons, the progress is %s', (_, course, done, counted, percent) => {
  const told = howFarAsTold(course, new Set(done), counted && new Set(counted));
  expect(told.completionPercentage).toBe(percent);
});
