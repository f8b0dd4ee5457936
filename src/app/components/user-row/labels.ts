import type { Profile } from '@sdk';

/** The classes of a user or a group by their names; by their codes when none has a name. */
export function getGradeNameFromCode({ grade = [], gradeValue }: Pick<Profile, 'grade' | 'gradeValue'>): string {
  const names = grade.map((code) => (gradeValue || {})[code]).filter(Boolean);
  return (names.length ? names : grade).join(',');
}
